/** Reads scripts for what they refer to and what the linter finds in them. */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { LintDiagnostic, LintSchema } from "../deluge/lint/diagnostic.ts";
import type { FormAccess } from "../deluge/references.ts";
import type { CoreDeps } from "../jobs/core-deps.ts";
import type { LiveComponent } from "./live-components.ts";
import type { CodeUnit, ModelEdge } from "./model-rows.ts";

/**
 * The three calls into the script engine that this class needs, so a test or another caller can
 * hand over just these.
 */
export type CodeDeps = Pick<CoreDeps, "extractRefs" | "extractLinks" | "lintDeluge">;

export interface CodeEdge {
  dst: string;
  kind: string;
  line: number | null;
  argCount: number | null;
}

/**
 * Typed by the access mode, so a mode added to `FormAccess` fails to compile until it has an edge
 * kind here.
 */
const ACCESS_KIND: Readonly<Record<FormAccess["mode"], string>> = {
  read: "reads_form",
  insert: "inserts_form",
  update: "updates_form",
  delete: "deletes_form",
};

/** What starts functions rather than calling them. */
const TRIGGERS: ReadonlySet<ComponentKind> = new Set([
  "workflow",
  "schedule",
  "action",
  "approval",
  "blueprint",
  "batch",
]);

/** Creator's own areas of `thisapp`. */
const NO_FUNCTION = /^(?:permissions|portal|variables)\./i;

export class CodeReader {
  refsFailed = 0;
  lintFailed = 0;
  /** Components whose references are not all known. */
  readonly gaps = new Set<string>();

  private readonly deps: CodeDeps;
  private readonly schema: LintSchema;
  /**
   * Form names in their own spelling, for the reference extractor; the maps beside it have
   * lower-case keys instead.
   */
  private readonly formNames = new Set<string>();
  /** Live components by what code may call them, in lower case. */
  private readonly functions = new Map<string, string>();
  /**
   * Keyed by the bare form name, while the three other maps are keyed by the whole qualified name,
   * prefix included.
   */
  private readonly forms = new Map<string, string>();
  private readonly fields = new Map<string, string>();
  private readonly links = new Map<string, string>();

  /**
   * The lookups are filled once, here, so a changed set of live components needs a new reader. The
   * failure counts and `gaps` add up over the reader's whole life.
   */
  constructor(deps: CodeDeps, schema: LintSchema, live: readonly LiveComponent[]) {
    this.deps = deps;
    this.schema = schema;
    // Of names that differ only in case the first wins: with `Orders` before `ORDERS`, a script's
    // `orders` leads to `Orders`.
    const first = (map: Map<string, string>, key: string, value: string) => {
      if (!map.has(key)) map.set(key, value);
    };
    for (const { qname, kind, name } of live) {
      const folded = qname.toLowerCase();
      if (kind === "function") first(this.functions, folded, qname);
      else if (kind === "field") first(this.fields, folded, qname);
      else if (kind === "form" || kind === "report" || kind === "page") {
        first(this.links, folded, qname);
        if (kind !== "form") continue;
        first(this.forms, name.toLowerCase(), name);
        this.formNames.add(name);
      }
    }
  }

  /**
   * References and links are read in separate `try` blocks, so a failure of one leaves the edges
   * of the other. Nothing is merged here: two calls of one function give two edges with their own
   * lines. `kind` is that of the component owning the script and decides between `triggers` and
   * `calls`.
   */
  edgesOf(unit: CodeUnit, kind: ComponentKind): CodeEdge[] {
    const { qname, code, boundForm, recordParams } = unit;
    const edges: CodeEdge[] = [];
    const add = (dst: string, edge: string, line: number | null = null, argCount?: number) => {
      edges.push({ dst, kind: edge, line, argCount: argCount ?? null });
    };
    try {
      const refs = this.deps.extractRefs(code, {
        forms: this.formNames,
        ...(boundForm !== undefined && { boundForm }),
        ...(recordParams && { recordParams }),
      });
      for (const { target, line, argCount, crossApp } of refs.calls) {
        const name = target.replace(/^thisapp\./i, "");
        if (crossApp !== undefined || NO_FUNCTION.test(name)) continue;
        // `thisapp.audit.log` is looked up as `fn:audit.log` and may yield `fn:Audit.Log`. A
        // function that isn't live keeps its written name, so the edge still shows what the script
        // asks for.
        const dst = this.functions.get(`fn:${name.toLowerCase()}`) ?? `fn:${name}`;
        add(dst, TRIGGERS.has(kind) ? "triggers" : "calls", line, argCount);
      }
      for (const { form: written, mode, line, fields } of refs.formAccess) {
        const form = this.forms.get(written.toLowerCase()) ?? written;
        add(`form:${form}`, ACCESS_KIND[mode], line);
        // This `mode` hides the form's own: a field read during an update gives `reads_field`
        // beside the form's `updates_form`.
        for (const { name, mode } of fields) {
          const field = `field:${form}.${name}`;
          const dst = this.fields.get(field.toLowerCase()) ?? field;
          add(dst, mode === "read" ? "reads_field" : "writes_field", line);
        }
      }
      for (const name of refs.connections) add(`conn:${name}`, "uses_connection");
    } catch {
      // Edges added before the error stay in the result; `gaps` tells that the list may be
      // incomplete.
      this.refsFailed++;
      this.gaps.add(qname);
    }
    try {
      for (const { kind: target, linkName, line } of this.deps.extractLinks(code)) {
        const dst = this.linkTarget(`${target}:${linkName}`);
        // Unlike a call, a link to an unknown target gives no edge, and neither does a component's
        // link to itself.
        if (dst !== undefined && dst !== qname) add(dst, "opens", line);
      }
    } catch {
      this.gaps.add(qname);
    }
    return edges;
  }

  /** An edge that the model alone gives, unless it leads nowhere. */
  modelEdge({ dst, kind }: ModelEdge): CodeEdge | null {
    // Only `opens` is checked against the live components and put into their spelling; other kinds
    // keep the target the model gave.
    const target = kind === "opens" ? this.linkTarget(dst) : dst;
    return target === undefined ? null : { dst: target, kind, line: null, argCount: null };
  }

  private linkTarget(qname: string): string | undefined {
    return this.links.get(qname.toLowerCase());
  }

  /**
   * An empty list can mean no findings, a script not meant for linting, or a linter that threw;
   * `lintFailed` rises in the last case alone.
   */
  findingsIn({ code, context, boundForm, linted }: CodeUnit): LintDiagnostic[] {
    if (!linted) return [];
    try {
      return this.deps.lintDeluge(code, {
        context,
        schema: this.schema,
        saved: true,
        ...(boundForm !== undefined && { boundForm }),
      });
    } catch {
      this.lintFailed++;
      return [];
    }
  }
}
