/**
 * The stored half of the example feature: its documents, its drafts, and the components as Creator
 * holds them once the feature is in the application.
 */
import { parseDs } from "../ds/parse-document.ts";
import { writeDs } from "../ds/write-document.ts";
import {
  type AppModel,
  type DsAction,
  type DsForm,
  type DsFormWorkflow,
  type DsReport,
  type DsSchedule,
  emptyModel,
} from "../model/app-model.ts";
import { ordersWithRefunds, REFUND_AUTOMATION, REFUND_REQUESTS } from "./golden-after.ts";
import { goldenDocuments } from "./golden-documents.ts";
import { GOLDEN_FUNCTION_DRAFTS } from "./golden-functions.ts";
import { SAMPLE_FORMS } from "./sample-forms.ts";

export interface GoldenAfterState {
  /** Of the export that shows the components. */
  generatedOn: string;
  forms: DsForm[];
  workflows: DsFormWorkflow[];
  actions: DsAction[];
  schedules: DsSchedule[];
  reports: DsReport[];
}

export interface GoldenRecord {
  slug: string;
  title: string;
  /** Texts by path in the feature's folder. */
  files: Record<string, string>;
  /** Scripts of workflows, report actions and the schedule by link name. */
  scripts: Record<string, string>;
  after: GoldenAfterState;
}

/** Read back from an export, so that an application with the feature equals its own export. */
function afterState(): GoldenAfterState {
  const forms = SAMPLE_FORMS.filter(({ linkName }) => linkName === "Orders").map(ordersWithRefunds);
  const written: AppModel = {
    ...emptyModel(),
    ...REFUND_AUTOMATION,
    forms: [...forms, REFUND_REQUESTS],
  };
  const { model } = parseDs(writeDs(written), { strict: true });
  const { workflows, actions, schedules, reports } = model;
  return {
    generatedOn: "14-Oct-2026 16:20:45",
    ...withoutRanges({ forms: model.forms, workflows, actions, schedules, reports }),
  };
}

/** The lines of that export mean nothing in another one. */
function withoutRanges<T>(value: T): T {
  const text = JSON.stringify(value, (key, member: unknown) =>
    key === "range" ? undefined : member,
  );
  return JSON.parse(text) as T;
}

function functionDrafts(): Record<string, string> {
  const drafts = GOLDEN_FUNCTION_DRAFTS.trim().split(/\n{2,}/);
  return Object.fromEntries(
    drafts.map((code) => {
      const qname = /^\S+ ([\w.]+)\(/.exec(code)?.[1] ?? "";
      const folder = qname.startsWith("Refunds.") ? "functions-new" : "functions-edit";
      return [`${folder}/${qname}.deluge`, code];
    }),
  );
}

function scriptsOf({ workflows, actions, schedules }: GoldenAfterState): Record<string, string> {
  const holders = [
    ...workflows.map(({ linkName, events }) => ({ linkName, actions: events[0]?.actions })),
    ...actions,
    ...schedules,
  ];
  return Object.fromEntries(
    holders.map((holder) => [holder.linkName, holder.actions?.[0]?.code ?? ""]),
  );
}

const after = afterState();

export const ACME_GOLDEN: Readonly<GoldenRecord> = {
  slug: "refund-approval-flow",
  title: "Refund Approval Flow",
  files: { ...goldenDocuments(after), ...functionDrafts() },
  scripts: scriptsOf(after),
  after,
};
