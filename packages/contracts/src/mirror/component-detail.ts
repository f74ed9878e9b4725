/** One component as the mirror holds it. */
import type { ComponentKind, ComponentRef } from "../creator/component-ref.ts";
import type { LintDiagnostic } from "../lint-diagnostic.ts";

export type ComponentDetail = FunctionDetail | FormDetail | OtherDetail;

export interface FunctionDetail {
  kind: "function";
  qname: string;
  signature: string;
  returnType: string;
  params: { name: string; type: string; isFormType?: boolean }[];
  code: string;
  /** Within the workspace folder, as every path here. */
  path: string;
  contentHash: string;
  /** Qualified names of what calls or triggers it, and of what it calls. */
  calledBy: string[];
  calls: string[];
  lint: LintDiagnostic[];
  flags: string[];
  lastChangedAt?: string;
}

export interface FormDetail {
  kind: "form";
  qname: string;
  linkName: string;
  displayName: string | null;
  fields: FormField[];
  /** One entry for each event of a workflow; an empty event for a workflow without any. */
  workflows: { name: string; event: string; recordEvent?: string }[];
  reports: string[];
  schedules: string[];
  actions: string[];
  path: string;
}

/** What a reader needs of a field; the mirror holds more. */
export interface FormField {
  linkName: string;
  /** As Creator's export writes it. */
  type: string;
  displayName?: string;
  mandatory: boolean;
  unique: boolean;
  choices?: string[];
  lookup?: { form: string; multi: boolean; displayFormat?: string };
  formula?: string;
  subfields?: FormField[];
  subform?: { inline: boolean; form?: string; fields: FormField[] };
}

export interface OtherDetail {
  kind: Exclude<ComponentKind, "function" | "form">;
  qname: string;
  ref: ComponentRef;
  title: string;
  /** Its structure, as indented JSON. */
  json?: string;
  /** Its script; several files each under a line with the file's name. */
  code?: string;
  path: string;
  /** Of workflows and schedules, in Creator's order. */
  scripts?: ComponentScript[];
  /** Of pages. */
  pageScript?: { path: string; code: string };
  pageLayout?: string;
}

export interface ComponentScript {
  /** Position among the component's script actions, from 0. */
  index: number;
  event: string;
  field?: string;
  criteria?: string;
  path: string;
  code: string;
}

export interface ComponentHistoryEntry {
  commit: string;
  at: string;
  message: string;
  contentHash: string;
}
