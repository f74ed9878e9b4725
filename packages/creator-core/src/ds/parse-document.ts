/**
 * Reads a whole `.ds` export. Text that no parser knows stays in the model as text, and every problem
 * is named; only a strict parse refuses. Credentials in settings never reach the model.
 */
import { toLf } from "../deluge/line-feeds.ts";
import { sha256Hex } from "../hashes/digests.ts";
import { type AppModel, type AppRef, type DsRawSection, emptyModel } from "../model/app-model.ts";
import {
  type DsDiagnostic,
  DsParseError,
  type DsParseResult,
  type DsStrippedSecret,
} from "../model/parse-result.ts";
import {
  isSecretRawKey,
  redactSecrets,
  structuralPlaceholder,
  stripsUnquotedSecrets,
  stripSecretAssignments,
} from "../secrets/placeholders.ts";
import { inferFormulaTypesAcrossForms } from "./formula-types.ts";
import { type DsItem, type DsSource, groupInner, itemText, readGroup, readItems } from "./items.ts";
import { type DsContext, lineAt, rangeOf, takeSecret, takeSecretsIn } from "./parse-context.ts";
import { parseFormsSection } from "./parse-forms.ts";
import {
  locateDelugeRegion,
  markFormTypedParams,
  splitDelugeFunctionsDetailed,
} from "./parse-functions.ts";
import { parsePages } from "./parse-pages.ts";
import { parseReportsSection } from "./parse-reports.ts";
import {
  literalWithoutSecret,
  parseConnections,
  parseConnectors,
  parseVariables,
} from "./parse-settings.ts";
import { parseWorkflowChild } from "./parse-workflows.ts";
import { append, setEntry } from "./records.ts";
import { lineOf, scanDs } from "./scan.ts";
import { runSelfChecks, type SelfCheckInput } from "./self-checks.ts";
import { asKeyValue, countLines, normKey, normWs, unquote, utf8Length } from "./values.ts";

/** Goes up whenever the same export gives another model, so that stored ones are read again. */
export const DS_PARSER_VERSION = "1.0.0";

export interface DsParseOptions {
  app?: AppRef;
  /** Hash of the text, when the caller knows it. */
  sha256?: string;
  /** Refuse an export whose parse has errors. */
  strict?: boolean;
}

const APPLICATION_HEADER = /^application\s+("[^"\\]*(?:\\[^][^"\\]*)*")$/i;
const MAX_LABEL = 80;

/** Sections that Torvel keeps as text. */
const RAW_SECTIONS: ReadonlySet<string> = new Set([
  "share_settings",
  "customize",
  "web",
  "phone",
  "tablet",
  "contextual_messages",
  "reports configuration",
  "navigation",
]);

/** Parts of the workflow section that may also stand directly in the application. */
const WORKFLOW_CHILDREN: ReadonlySet<string> = new Set([
  "schedule",
  "approval",
  "blueprint",
  "batchworkflow",
  "batch workflow",
]);

/** Fails with a DsParseError in strict mode, and never otherwise. */
export function parseDs(text: string, options: DsParseOptions = {}): DsParseResult {
  return parseDsWithSecrets(text, options).result;
}

/** Also gives the credentials that were taken out; they belong in the vault and nowhere else. */
export function parseDsWithSecrets(
  text: string,
  options: DsParseOptions = {},
): { result: DsParseResult; secrets: DsStrippedSecret[] } {
  const started = performance.now();
  const document = new DocumentParser(toLf(text), options);
  document.parse();
  const { model, diagnostics, secrets } = document;
  if (options.strict && diagnostics.some((found) => found.severity === "error")) {
    throw new DsParseError(diagnostics);
  }
  const result: DsParseResult = {
    model,
    diagnostics,
    stats: {
      bytes: utf8Length(text),
      lines: countLines(document.text),
      forms: model.forms.length,
      fields: model.forms.reduce((count, form) => count + form.fields.length, 0),
      reports: model.reports.length,
      pages: model.pages.length,
      functions: model.functions.length,
      workflows: model.workflows.length,
      schedules: model.schedules.length,
      actions: model.actions.length,
      approvals: model.approvals.length,
      blueprints: model.blueprints.length,
      batchWorkflows: model.batchWorkflows.length,
      durationMs: 0,
    },
    parserVersion: DS_PARSER_VERSION,
    sha256: options.sha256 ?? sha256Hex(text),
    identity: {
      displayName: model.header.displayName,
      linkName: document.linkName,
      suggestedLinkName: suggestLinkName(model.header.displayName),
      suggestedOwner: model.header.author ?? null,
      environment: document.environment,
      generatedOn: model.header.generatedOn ?? null,
      headerFields: document.headerFields,
    },
  };
  result.stats.durationMs = Math.round((performance.now() - started) * 100) / 100;
  return { result, secrets };
}

/** The `key : value` lines of the comment that opens an export. */
export function parseHeaderComment(text: string): Record<string, string> {
  const fields: Record<string, string> = {};
  const start = /^\s*\/\*/.exec(text)?.[0].length;
  const end = start === undefined ? -1 : text.indexOf("*/", start);
  if (start === undefined || end < 0) return fields;
  for (const line of text.slice(start, end).split("\n")) {
    const [, key = "", value = ""] = /^[ \t]*\*?[ \t]*([^:*][^:]*):(.*)$/.exec(line) ?? [];
    if (key.trim() !== "") setEntry(fields, key.trim(), value.trim());
  }
  return fields;
}

/** The link name that Creator would give an application of this name. */
export function suggestLinkName(displayName: string): string {
  return displayName
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
}

/** One parse: what it has read so far. */
class DocumentParser implements DsContext {
  readonly text: string;
  readonly source: DsSource;
  readonly model: AppModel;
  readonly diagnostics: DsDiagnostic[] = [];
  readonly secrets: DsStrippedSecret[] = [];
  readonly headerFields: Record<string, string>;
  linkName: string | null = null;
  environment: string | null;

  private readonly deluge: SelfCheckInput["deluge"];
  private readonly sections: SelfCheckInput["sections"] = [];

  constructor(text: string, options: DsParseOptions) {
    const region = locateDelugeRegion(text);
    this.text = text;
    this.source = { text, scan: scanDs(text, region ? [region] : []) };
    this.deluge = { located: region !== null, blockText: null, signatureLines: 0 };
    this.model = emptyModel(options.app);

    const fields = parseHeaderComment(text);
    this.headerFields = fields;
    this.environment = fields["Environment"] ?? fields["environment"] ?? null;
    const { header } = this.model;
    if (fields["Author"] !== undefined) header.author = fields["Author"];
    if (fields["Generated on"] !== undefined) header.generatedOn = fields["Generated on"];
    if (fields["Version"] !== undefined) header.version = fields["Version"];
  }

  parse(): void {
    const application = this.findApplication();
    for (const item of application) {
      if (item.body) this.readSection(item, normKey(item.header));
      else this.readSetting(item);
    }
    inferFormulaTypesAcrossForms(this.model.forms);
    markFormTypedParams(this.model);

    const { scan } = this.source;
    runSelfChecks({
      text: this.text,
      model: this.model,
      diagnostics: this.diagnostics,
      mismatchLines: scan.mismatches.map((offset) => lineOf(scan, offset)),
      unterminatedLines: scan.unterminated.map((offset) => lineOf(scan, offset)),
      deluge: this.deluge,
      sections: this.sections,
    });
  }

  /** The items of the first application block. */
  private findApplication(): DsItem[] {
    let items: DsItem[] | null = null;
    for (const item of readItems(this.source, 0, this.text.length)) {
      const name = items ? undefined : APPLICATION_HEADER.exec(item.header.trim())?.[1];
      if (name !== undefined && item.body?.kind === "{") {
        this.model.header.displayName = unquote(name);
        items = readGroup(this.source, item.body);
      } else {
        this.unknown(item, "top level");
      }
    }
    if (!items) {
      const message = 'No `application "…" { … }` block found';
      this.diagnostics.push({ severity: "error", code: "no_application", message });
    }
    return items ?? [];
  }

  private readSetting(item: DsItem): void {
    const { header } = this.model;
    const setting = asKeyValue(item.header);
    if (!setting) {
      this.unknown(item, "application");
      return;
    }
    switch (setting.key) {
      case "date format":
        header.dateFormat = unquote(setting.value);
        break;
      case "time zone":
        header.timeZone = unquote(setting.value);
        break;
      case "time format":
        header.timeFormat = unquote(setting.value);
        break;
      case "link name":
      case "linkname":
      case "app link name":
        this.linkName = unquote(setting.value);
        break;
      case "environment":
      case "environment type":
        this.environment = unquote(setting.value);
        break;
      default: {
        const { key } = setting;
        const value = literalWithoutSecret(this, `application › ${key}`, key, setting.value, item);
        setEntry((header.extra ??= {}), key, value);
      }
    }
  }

  private readSection(item: DsItem, name: string): void {
    const items = item.body ? readGroup(this.source, item.body) : [];
    switch (name) {
      case "forms":
        append(this.model.forms, parseFormsSection(this, items));
        this.sections.push({ name, text: itemText(this.source, item) });
        break;
      case "reports":
        append(this.model.reports, parseReportsSection(this, items));
        this.sections.push({ name, text: itemText(this.source, item) });
        break;
      case "pages":
        append(this.model.pages, parsePages(this, items));
        this.sections.push({ name, text: itemText(this.source, item) });
        break;
      case "variables":
        append(this.model.variables, parseVariables(this, items));
        break;
      case "connections":
        append(this.model.connections, parseConnections(this, items));
        break;
      case "connectors":
        append(this.model.connectors, parseConnectors(this, items));
        break;
      case "workflow":
        for (const child of items) {
          if (!parseWorkflowChild(this, child, this.model)) this.unknown(child, "workflow");
        }
        break;
      case "functions":
        if (!this.readFunctions(items) && !parseWorkflowChild(this, item, this.model)) {
          this.keepUnparsed(item, name);
        }
        break;
      default:
        if (RAW_SECTIONS.has(name)) this.model.rawSections.push(this.keepAsText(item, name));
        else if (!WORKFLOW_CHILDREN.has(name) || !parseWorkflowChild(this, item, this.model)) {
          this.keepUnparsed(item, name);
        }
    }
  }

  /** False when the section holds no Deluge block: then it holds actions. */
  private readFunctions(items: DsItem[]): boolean {
    const block = items.find(
      (item) => item.body?.kind === "{" && normKey(item.header) === "deluge",
    );
    if (!block?.body) return false;
    const blockText = groupInner(this.source, block.body);
    const split = splitDelugeFunctionsDetailed(blockText, lineAt(this, block.body.open));
    append(this.model.functions, split.functions);
    append(this.diagnostics, split.diagnostics);
    this.deluge.blockText = blockText;
    this.deluge.signatureLines += split.signatureLines;
    for (const item of items) {
      if (item !== block) this.unknown(item, "functions");
    }
    return true;
  }

  private keepUnparsed(item: DsItem, header: string): void {
    const name = header || "(group)";
    this.model.unparsedSections.push(this.keepAsText(item, name));
    this.diagnostics.push({
      severity: "info",
      code: "unparsed_section",
      message: `Section "${name}" kept verbatim (not recognised)`,
      line: lineAt(this, item.start),
    });
  }

  unknown(item: DsItem, place: string): void {
    const setting = item.body ? null : asKeyValue(item.header);
    const header = redactSecrets(normWs(item.header), structuralPlaceholder).text;
    const label = setting?.key ?? (header.slice(0, MAX_LABEL) || "(group)");
    this.model.unparsedSections.push(this.keepAsText(item, `${place} › ${label}`));
    this.diagnostics.push({
      severity: "warning",
      code: "unknown_item",
      message: `Unrecognised item in ${place}: ${label}`,
      line: lineAt(this, item.start),
    });
  }

  private keepAsText(item: DsItem, name: string): DsRawSection {
    const range = rangeOf(this, item);
    const { text, found } = stripSecretAssignments(itemText(this.source, item), {
      keyTest: (key) => isSecretRawKey(name, key),
      where: name,
      firstLine: range.startLine,
      unquoted: stripsUnquotedSecrets(name),
    });
    for (const secret of found) takeSecret(this, secret);
    // Beside the known settings, a text that nobody reads may hold credentials in any form.
    return { name, text: takeSecretsIn(this, text, name, range.startLine), range };
  }
}
