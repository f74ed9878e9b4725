/**
 * What the index holds of an application, as far as its model alone tells: a row for each component,
 * the scripts whose references and findings are read later, and how components point at each other.
 */
import { hash } from "node:crypto";
import type { ComponentKind, ComponentRef } from "@torvel/contracts/creator/component-ref";
import { qnameOf, SYSTEM_FIELDS } from "../components/qualified-names.ts";
import type { ScriptKind } from "../deluge/lint/diagnostic.ts";
import { definedOnly } from "../ds/records.ts";
import type {
  AppModel,
  DsField,
  DsForm,
  DsFunction,
  DsGenericWorkflow,
  DsPage,
  DsRange,
  DsReport,
  DsWorkflowAction,
} from "../model/app-model.ts";
import type { ComponentLink } from "./reachability.ts";
import { isScratchName } from "./scratch-names.ts";
import { StableJson } from "./stable-json.ts";

export { isScratchName } from "./scratch-names.ts";

/**
 * Turns an application model into component rows, pieces of code to be examined later, and edges
 * between qualified names. One `Extraction` serves one model: `read` visits the components in a
 * fixed order, and each of them passes through `add`, which gives it a place and refuses a name
 * that is already taken. Code and edges are recorded with the qualified name that `add` returns,
 * so a refused component contributes neither. Two hashes go with the rows, one for noticing any
 * change and one for comparing content, and the second can be taken over from an earlier write
 * when the first is unchanged.
 */
export type ComponentFlag = "opaque" | "scratch" | "legacy" | "lossy" | "inactive" | "has_secrets";

export interface ComponentRow {
  qname: string;
  kind: ComponentKind;
  name: string;
  namespace: string | null;
  parentQname: string | null;
  displayName: string | null;
  /**
   * The line on which the component's range starts, or null when the model gives no range.
   */
  dsLine: number | null;
  signature: string | null;
  returnType: string | null;
  paramsJson: string | null;
  dataType: string | null;
  attrsJson: string;
  /**
   * For workflows and their like only the lines of scripts count, giving 0 when there are none;
   * null for kinds that aren't measured.
   */
  loc: number | null;
  tokensEst: number | null;
  /** Equal for equal code, whatever its layout; null for kinds without code. */
  contentHash: string | null;
  /** Changes with everything the export says of the component. */
  rawHash: string;
  /**
   * Extraction sets all of these but `has_secrets`.
   */
  flags: Set<ComponentFlag>;
  /**
   * Set for the system fields that a form has without declaring them.
   */
  hidden: boolean;
  /** Position in the application. */
  ord: number;
}

/** A script, or an expression that reads like one. */
export interface CodeUnit {
  /**
   * The component that holds the code. Several units may share it, such as the actions of one
   * workflow.
   */
  qname: string;
  code: string;
  context: ScriptKind;
  /** The form whose record `input` holds. */
  boundForm?: string;
  /** Parameters that hold a record, with its form. */
  recordParams?: Record<string, string>;
  /**
   * False for criteria, page scripts, actions that aren't scripts and functions that are opaque.
   * These are still handed on as units.
   */
  linted: boolean;
}

/**
 * The target is built from the name as the source states it and isn't checked, so an edge may
 * point at a component that has no row.
 */
export interface ModelEdge {
  src: string;
  dst: string;
  kind: "lookup_to" | "report_of" | "report_action" | "page_embeds_report" | "opens";
}

export interface ModelRows {
  rows: ComponentRow[];
  units: CodeUnit[];
  edges: ModelEdge[];
  warnings: string[];
}

/**
 * `canonicalHash` may throw for code it can't handle; extraction then uses a hash of the exact
 * text and counts the failure for a warning.
 */
export interface ExtractOptions {
  canonicalHash(code: string): string;
  extractLinks(code: string): ComponentLink[];
  /** Hashes from an earlier write: hashing the tokens of code that is the same takes long. */
  known?: ReadonlyMap<string, { rawHash: string | null; contentHash: string | null }>;
}

/**
 * A new `Extraction` for each call, because the names seen and the failures counted belong to one
 * model.
 */
export function extractModel(model: AppModel, options: ExtractOptions): ModelRows {
  return new Extraction(options).read(model);
}

/** The model's tokens for the language model: a rough count that needs no tokenizer. */
export function estimateTokens(text: string): number {
  // A text of 100 characters gives 28, as 27.8 is rounded up; an empty one gives 0.
  return Math.ceil(text.length / 3.6);
}

/**
 * What a caller of `add` must say of a component: `rawHash` is required, and whatever else is left
 * out gets a default there.
 */
type Described = Partial<Omit<ComponentRow, "kind" | "name" | "flags" | "ord" | "contentHash">> & {
  rawHash: string;
  attrs?: object;
  /** Worked out only when the name is still free. */
  contentHash?: string | (() => string | null);
  /**
   * `false` is allowed so that a flag can be written in place as a condition followed by `&&`;
   * `add` filters it out.
   */
  flags?: (ComponentFlag | false)[];
  range?: DsRange | undefined;
};

class Extraction {
  private readonly options: ExtractOptions;
  private readonly json = new StableJson();
  private readonly result: ModelRows = { rows: [], units: [], edges: [], warnings: [] };
  private readonly seen = new Set<string>();
  private failedHashes = 0;

  constructor(options: ExtractOptions) {
    this.options = options;
  }

  /**
   * The order of these loops decides `ord`, and with it the order in which the index lists
   * components. Moving a loop changes the position of everything after it.
   */
  read(model: AppModel): ModelRows {
    for (const fn of model.functions) this.addFunction(fn);
    for (const form of model.forms) this.addForm(form);
    for (const report of model.reports) this.addReport(report);
    for (const page of model.pages) this.addPage(page);
    for (const workflow of model.workflows) {
      const { linkName: name, form, events, extra } = workflow;
      const actions = events.flatMap((event) => event.actions);
      // The attribute keeps the status as written, while the flag ignores surrounding spaces and
      // letter case, so ` Inactive ` is flagged as well.
      this.addScripted({ kind: "workflow", name }, workflow, actions, "workflow", {
        attrs: {
          type: workflow.type,
          form,
          recordEvent: workflow.recordEvent,
          button: workflow.button,
          status: extra?.["status"],
          events: events.map((event) => ({
            event: event.event,
            field: event.field,
            actions: event.actions.map(({ kind }) => kind),
          })),
        },
        flags: [extra?.["status"]?.trim().toLowerCase() === "inactive" && "inactive"],
      });
    }
    for (const schedule of model.schedules) {
      const { linkName: name, form, criteria, actions } = schedule;
      const qname = this.addScripted({ kind: "schedule", name }, schedule, actions, "schedule", {
        attrs: {
          form,
          criteria,
          start: schedule.start,
          end: schedule.end,
          frequency: schedule.frequency,
          timeZone: schedule.timeZone,
          status: schedule.status,
          actions: actions.map(({ kind }) => kind),
        },
        flags: [schedule.status === "inactive" && "inactive"],
      });
      // The criteria are an expression and not a script, so they are recorded without linting, and
      // only when the schedule itself got a row.
      if (qname && criteria) this.addUnit(qname, criteria, "schedule", form, false);
    }
    for (const action of model.actions) {
      const { linkName: name, form, executionType } = action;
      this.addScripted({ kind: "action", name }, action, action.actions, "action", {
        attrs: { form, executionType },
      });
    }
    for (const process of model.approvals) this.addProcess("approval", process);
    for (const process of model.blueprints) this.addProcess("blueprint", process);
    for (const process of model.batchWorkflows) this.addProcess("batch", process);
    for (const connection of model.connections) {
      this.add(
        { kind: "connection", name: connection.linkName },
        {
          displayName: connection.displayName ?? null,
          attrs: {
            connector: connection.connector ?? null,
            customConnector: connection.customConnector ?? null,
            permissions: connection.permissions,
          },
          rawHash: this.hashOf(connection),
        },
      );
    }
    for (const { name, valueLiteral } of model.variables) {
      // `Order.total` gives the namespace `Order`. A name that begins with a dot gets none,
      // because its dot is at 0. The value enters the row only as a hash.
      const dot = name.indexOf(".");
      this.add(
        { kind: "variable", name },
        {
          namespace: dot > 0 ? name.slice(0, dot) : null,
          rawHash: hash("sha1", valueLiteral),
        },
      );
    }
    // Failures are gathered into one warning at the end rather than one for each piece of code.
    if (this.failedHashes > 0) {
      this.result.warnings.push(
        `canonical hash failed for ${this.failedHashes} code units (exact-text hash used)`,
      );
    }
    return this.result;
  }

  private addFunction(fn: DsFunction): void {
    const { namespace, code, opaque } = fn;
    // The full name of the function goes into the reference and so into its qualified name, while
    // the row's own name is the short `fn.name` passed as the last argument.
    const ref: ComponentRef = { kind: "function", name: fn.qname };
    const rawHash = hash("sha1", code);
    const qname = this.add(
      ref,
      {
        namespace,
        range: fn.range,
        signature: fn.signature,
        returnType: fn.returnType,
        paramsJson: JSON.stringify(fn.params),
        ...sizeOf(code),
        attrs: { opaque },
        // The name is worked out anew because `add` calls this before it returns: the constant
        // `qname` has no value yet, and reading it would throw.
        contentHash: () => this.contentHash(qnameOf(ref), rawHash, code),
        rawHash,
        flags: [
          opaque && "opaque",
          isScratchName(namespace, fn.name) && "scratch",
          fn.qname.toLowerCase().includes("legacy") && "legacy",
        ],
      },
      fn.name,
    );
    if (!qname) return;
    // For a parameter that holds a record, its type is the name of the form. It maps the parameter
    // to that form.
    const records = fn.params.filter(({ isFormType }) => isFormType);
    this.result.units.push({
      qname,
      code,
      context: "function",
      ...(records.length > 0 && {
        recordParams: Object.fromEntries(records.map(({ name, type }) => [name, type])),
      }),
      linted: !opaque,
    });
  }

  private addForm(form: DsForm): void {
    const { linkName, fields } = form;
    // Each field's text stands in the form's too.
    let count = 0;
    // Goes down into subfields and inline subforms, and handles inner fields before the one around
    // them. The count covers all levels: two fields of which one has 3 subfields make 5, and the
    // estimate below becomes 8 + 9 × 5 = 53.
    const keep = (list: readonly DsField[]) => {
      for (const field of list) {
        count++;
        if (field.subfields) keep(field.subfields);
        if (field.subform?.inline) keep(field.subform.fields);
        this.json.keep(field);
      }
    };
    keep(fields);
    const attrs = {
      stateless: form.stateless,
      successMessage: form.successMessage ?? null,
      buttons: form.actions,
      extra: form.extra,
      fieldCount: count,
    };
    const rawHash = this.hashOf(form);
    // `attrsJson` is spliced together to reuse the text of the fields: the closing brace of
    // `attrs` is cut off, the fields are appended and the brace is put back. The comma is right
    // only while `attrs` is never empty, which `fieldCount` ensures.
    this.add(
      { kind: "form", name: linkName },
      {
        displayName: form.displayName,
        range: form.range,
        tokensEst: 8 + 9 * count,
        attrsJson: `${JSON.stringify(attrs).slice(0, -1)},"fields":${this.json.of(fields)}}`,
        contentHash: rawHash,
        rawHash,
      },
    );
    this.addFields(linkName, fields, "");
    // Names are compared without letter case, so a field that the form declares itself takes the
    // place of the system field of that name.
    const declared = new Set(fields.map((field) => field.linkName.toLowerCase()));
    for (const name of SYSTEM_FIELDS) {
      if (!declared.has(name.toLowerCase())) this.addSystemField(linkName, name);
    }
  }

  /**
   * Calls itself with a longer prefix for each level: inside `Address` the prefix is `Address.`,
   * so `City` gets the path `Address.City`. The path makes the qualified name unique within the
   * form, and the row's name stays `City`.
   */
  private addFields(form: string, fields: readonly DsField[], prefix: string): void {
    for (const field of fields) {
      const path = prefix + field.linkName;
      const rawHash = hash("sha1", this.json.of(field));
      // The parent is the form even for a nested field, so only `path` in the attributes tells
      // that it lies inside another.
      const qname = this.add(
        { kind: "field", name: path, parent: form },
        {
          parentQname: `form:${form}`,
          displayName: field.displayName ?? null,
          range: field.range,
          dataType: field.dataType,
          attrs: { ...fieldAttributes(field), path, form },
          contentHash: rawHash,
          rawHash,
        },
        field.linkName,
      );
      if (qname && field.lookup) {
        const { form: target, criteria } = field.lookup;
        this.result.edges.push({ src: qname, dst: `form:${target}`, kind: "lookup_to" });
        if (criteria) this.addUnit(qname, criteria, "workflow", form, false);
      }
      if (field.subfields) this.addFields(form, field.subfields, `${path}.`);
      // Only an inline subform has its fields listed under this form; for any other, the
      // attributes just name the form it refers to.
      if (field.subform?.inline) this.addFields(form, field.subform.fields, `${path}.`);
    }
  }

  /**
   * The types follow from the name: `ID` is a number, names that end in `Time` are dates with a
   * time, and the rest are text. The hash depends on the name alone, so it is the same in every
   * form and never signals a change.
   */
  private addSystemField(form: string, name: (typeof SYSTEM_FIELDS)[number]): void {
    const isTime = name.endsWith("Time");
    this.add(
      { kind: "field", name, parent: form },
      {
        parentQname: `form:${form}`,
        dataType: name === "ID" ? "bigint" : isTime ? "datetime" : "string",
        attrs: {
          type: name === "ID" ? "autonumber" : isTime ? "datetime" : "text",
          system: true,
          mandatory: false,
          unique: name === "ID",
          path: name,
          form,
        },
        rawHash: hash("sha1", `system:${name}`),
        hidden: true,
      },
    );
  }

  private addReport(report: DsReport): void {
    const { linkName, form, criteria, customActions } = report;
    // Made from the report's raw text, so any edit to that text, even of its layout, changes both
    // hashes.
    const rawHash = hash("sha1", report.raw);
    const qname = this.add(
      { kind: "report", name: linkName },
      {
        parentQname: form ? `form:${form}` : null,
        displayName: report.displayName ?? null,
        range: report.range,
        attrs: {
          reportKind: report.kind,
          isDefault: report.isDefault,
          form: form ?? null,
          criteria: criteria ?? null,
          columns: report.columns.map(({ field }) => field),
          customActions: customActions.map(({ label, workflow }) => ({ label, workflow })),
          lossy: report.lossy,
        },
        contentHash: rawHash,
        rawHash,
        flags: [report.lossy && "lossy"],
      },
    );
    if (!qname) return;
    if (criteria) this.addUnit(qname, criteria, "workflow", form, false);
    if (form) this.result.edges.push({ src: qname, dst: `form:${form}`, kind: "report_of" });
    // The set gives one edge for a workflow that several custom actions start; an action that
    // names no workflow gives none.
    for (const action of new Set(customActions.map(({ workflow }) => workflow))) {
      if (action === "") continue;
      this.result.edges.push({ src: qname, dst: `action:${action}`, kind: "report_action" });
    }
  }

  private addPage(page: DsPage): void {
    const { linkName, zml, script, snippets, embeddedReports } = page;
    const ref: ComponentRef = { kind: "page", name: linkName };
    const rawHash = this.hashOf(page);
    const qname = this.add(ref, {
      displayName: page.displayName ?? null,
      range: page.range,
      ...sizeOf(zml),
      attrs: { params: page.params, embeddedReports, snippets: snippets.map(({ id }) => id) },
      // The content hash covers only the page's markup, whereas `rawHash` covers the whole page. A
      // change in a snippet therefore has the markup hashed again, with the same result.
      contentHash: () => this.contentHash(qnameOf(ref), rawHash, zml),
      rawHash,
    });
    if (!qname) return;
    // A script of nothing but white space yields no unit.
    if (script !== undefined && script.trim() !== "") {
      this.addUnit(qname, script, "page_script", undefined, false);
    }
    for (const report of embeddedReports) {
      this.result.edges.push({ src: qname, dst: `report:${report}`, kind: "page_embeds_report" });
    }
    // Links found in snippets are credited to the page as well, and the set leaves one edge for
    // each target however often it is linked.
    const links = new Set(
      [zml, ...snippets.map(({ code }) => code)]
        .flatMap((code) => this.options.extractLinks(code))
        .map((link) => `${link.kind}:${link.linkName}`),
    );
    for (const dst of links) this.result.edges.push({ src: qname, dst, kind: "opens" });
    for (const { id, kind, code } of snippets) {
      // The parent page is part of the reference, which lets two pages each have a snippet with
      // the same id.
      const snippet: ComponentRef = { kind: "page_snippet", name: id, parent: linkName };
      const rawHash = hash("sha1", code);
      const added = this.add(snippet, {
        parentQname: qname,
        ...sizeOf(code),
        attrs: { snippetKind: kind },
        contentHash: () => this.contentHash(qnameOf(snippet), rawHash, code),
        rawHash,
      });
      if (added) this.addUnit(added, code, "page_snippet", undefined, true);
    }
  }

  /**
   * The estimate and the hash come from the raw text here, so a change outside the scripts is
   * noticed too. Both take precedence over what `addScripted` would work out.
   */
  private addProcess(kind: "approval" | "blueprint" | "batch", process: DsGenericWorkflow): void {
    const { linkName: name, form, criteria, status, raw } = process;
    this.addScripted({ kind, name }, process, process.scripts, "workflow", {
      tokensEst: estimateTokens(raw),
      attrs: { form: form ?? null, criteria: criteria ?? null, status: status ?? null },
      rawHash: hash("sha1", raw),
      flags: [status === "inactive" && "inactive"],
    });
  }

  /** What runs by itself or on a click: a list of actions, of which some are scripts. */
  private addScripted(
    ref: ComponentRef,
    item: { displayName?: string; form?: string; range?: DsRange },
    actions: readonly DsWorkflowAction[],
    context: ScriptKind,
    described: Partial<Described>,
  ): string | null {
    const { form } = item;
    const script = scriptText(actions);
    const rawHash = described.rawHash ?? this.hashOf(item);
    // `described` is spread after the defaults, so a caller can replace any of them, and `rawHash`
    // comes last since it already respects the caller's. Lines are counted over scripts only, but
    // the token estimate takes in the code of all actions.
    const qname = this.add(ref, {
      parentQname: form ? `form:${form}` : null,
      displayName: item.displayName ?? null,
      range: item.range,
      loc: script === null ? 0 : lineCount(script),
      tokensEst: estimateTokens(actions.map(({ code }) => code).join("\n")),
      contentHash: () => (script === null ? null : this.contentHash(qnameOf(ref), rawHash, script)),
      ...described,
      rawHash,
    });
    if (!qname) return null;
    // Each action becomes a unit of its own under the shared name, and only those of kind `script`
    // are linted.
    for (const { kind, code } of actions) {
      this.addUnit(qname, code, context, form, kind === "script");
    }
    return qname;
  }

  private addUnit(
    qname: string,
    code: string,
    context: ScriptKind,
    boundForm: string | undefined,
    linted: boolean,
  ): void {
    this.result.units.push({ qname, code, context, ...(boundForm && { boundForm }), linted });
  }

  /** Null for a name that is taken: of two components the first is the one it means. */
  private add(ref: ComponentRef, described: Described, name = ref.name): string | null {
    const qname = qnameOf(ref);
    if (this.seen.has(qname)) {
      this.result.warnings.push(`duplicate component ${qname} ignored`);
      return null;
    }
    this.seen.add(qname);
    // `attrs`, `flags`, `range` and `contentHash` need converting and are taken out, so that
    // `columns` holds only what can be copied into the row as it is.
    const { attrs = {}, flags = [], range, contentHash = null, ...columns } = described;
    // Defaults come first and `columns` overrides them. `ord` is the number of rows before this
    // one, and as refused components never get here, positions run from 0 without gaps.
    this.result.rows.push({
      qname,
      kind: ref.kind,
      name,
      namespace: null,
      parentQname: null,
      displayName: null,
      dsLine: range?.startLine ?? null,
      signature: null,
      returnType: null,
      paramsJson: null,
      dataType: null,
      attrsJson: columns.attrsJson ?? JSON.stringify(attrs),
      loc: null,
      tokensEst: null,
      hidden: false,
      ord: this.result.rows.length,
      ...columns,
      contentHash: typeof contentHash === "function" ? contentHash() : contentHash,
      flags: new Set(flags.filter((flag) => flag !== false)),
    });
    return qname;
  }

  private hashOf(record: object): string {
    return hash("sha1", this.json.of(record));
  }

  private contentHash(qname: string, rawHash: string, code: string): string {
    const known = this.options.known?.get(qname);
    // Both conditions matter: an earlier hash is reused only if there is one and the raw hash
    // hasn't changed. A fallback hash from before is also reused, without another attempt and
    // without being counted as a failure.
    if (known?.contentHash && known.rawHash === rawHash) return known.contentHash;
    try {
      return this.options.canonicalHash(code);
    } catch {
      this.failedHashes++;
      // The prefix keeps a hash of the exact text apart from a canonical one. Unlike a canonical
      // hash, it changes with layout.
      return `raw-${hash("sha1", code)}`;
    }
  }
}

/**
 * These attributes are what `readLiveComponents` later reads back for fields. Inner fields are
 * reduced to names or a count, and empty flags are dropped, which is why readers supply their own
 * default.
 */
function fieldAttributes(field: DsField): object {
  const { subform, subfields, flags } = field;
  return definedOnly({
    type: field.type,
    mandatory: field.mandatory,
    unique: field.unique,
    displayName: field.displayName,
    choices: field.choices,
    lookup: field.lookup,
    formula: field.formula,
    initialValue: field.initialValue,
    description: field.description,
    subform: subform && {
      inline: subform.inline,
      form: subform.form ?? null,
      fieldCount: subform.fields.length,
    },
    subfields: subfields?.length ? subfields.map(({ linkName }) => linkName) : undefined,
    flags: Object.keys(flags).length > 0 ? flags : undefined,
  });
}

function sizeOf(code: string): { loc: number; tokensEst: number } {
  return { loc: lineCount(code), tokensEst: estimateTokens(code) };
}

function lineCount(code: string): number {
  if (code === "") return 0;
  let lines = 1;
  // Counts line breaks and adds one, so `a\nb` has 2 lines, and so has `a\n`; only the empty text
  // has 0.
  for (let at = code.indexOf("\n"); at >= 0; at = code.indexOf("\n", at + 1)) lines++;
  return lines;
}

/**
 * Null means that there is no script at all and hence no content hash. A script that is present
 * but empty gives an empty string, which is hashed.
 */
function scriptText(actions: readonly DsWorkflowAction[]): string | null {
  const scripts = actions.filter(({ kind }) => kind === "script");
  return scripts.length > 0 ? scripts.map(({ code }) => code).join("\n") : null;
}
