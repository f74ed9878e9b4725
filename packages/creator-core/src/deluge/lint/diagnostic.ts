/** What the linter is told about a script and its application, and what it answers. */
import type { LintDiagnostic, LintFix } from "@torvel/contracts/lint-diagnostic";
import type { DsDataType, DsFunctionParam } from "../../model/app-model.ts";

export type { LintDiagnostic, LintFix };

export type LintSeverity = LintDiagnostic["severity"];

/** What a piece of code is; a rule runs on some kinds only. */
export type ScriptKind =
  | "function"
  | "workflow"
  | "schedule"
  | "action"
  /** A page's Deluge script. */
  | "page_script"
  /** HTML with `<% %>` blocks. */
  | "page_snippet"
  | "unknown";

export interface LintOptions {
  /** Absent: `function` when the code declares one, else `unknown`. */
  context?: ScriptKind;
  /** Rules about the application's names and types run only with it. */
  schema?: LintSchema | null;
  /** The text is what Creator saved: it was accepted, so some errors become warnings. */
  saved?: boolean;
  /** The form whose record `input` holds. */
  boundForm?: string | null;
  /** Variables known to hold records, with their form. */
  recordVariables?: Readonly<Record<string, string>>;
  /** Settles single rules, whatever else holds. */
  rules?: Readonly<Record<string, LintSeverity | "off">>;
  /** The packs of house rules that the project follows. */
  conventionPacks?: readonly string[];
  /** A failing rule's error escapes: for tests. */
  throwOnRuleError?: boolean;

  /** The script's own qualified name. */
  qname?: string;
  /** The saved functions of the live application, by qualified name in lower case. */
  liveFunctions?: Readonly<Record<string, Pick<LintFunction, "params">>>;
  /** A page's variables with their declared types. */
  pageVariables?: Readonly<Record<string, string>>;
  /** The application uses Creator's environments. */
  environmentsEnabled?: boolean;
  /** Mail addresses that the Creator account has verified. */
  verifiedSenders?: readonly string[];
  /** The code is about to be sent to Creator. */
  boundForCreator?: boolean;
  /** The placeholders that the vault can turn back into secrets for this component. */
  resolvablePlaceholders?: readonly string[];
}

/** An application as the linter sees it. Form and field names keep their case. */
export interface LintSchema {
  forms: Readonly<Record<string, LintForm>>;
  /** By qualified name in lower case. */
  functions: Readonly<Record<string, LintFunction>>;
  /** By form. */
  formWorkflows?: Readonly<Record<string, FormWorkflows>>;
  dateTriggers?: readonly DateTrigger[];
  legacy?: { functions?: readonly string[]; forms?: readonly string[] };
}

export interface LintForm {
  fields: Readonly<Record<string, LintField>>;
}

export interface LintField {
  /** Creator's field type, as the application's export names it. */
  type: string;
  dataType: DsDataType;
  /** Holds several values. */
  multi?: boolean;
  subform?: boolean;
  /** The form that a lookup points to. */
  lookupForm?: string;
  mandatory?: boolean;
  /** Has an initial value or a formula. */
  hasDefault?: boolean;
  choices?: readonly string[];
  encrypted?: boolean;
}

export interface LintFunction {
  /** As written. */
  qname: string;
  params: readonly DsFunctionParam[];
  returnType: string;
}

/** What runs when a person, not a script, adds a record. */
export interface FormWorkflows {
  onValidate?: boolean;
  onSuccess?: boolean;
  /** The application's functions that these workflows call. */
  calls?: readonly string[];
}

/** A schedule that runs functions at the time a record's field names. */
export interface DateTrigger {
  form: string;
  field: string;
  functions: readonly string[];
}
