/**
 * The sample application: the operations of Acme, a company that sells household goods from three
 * warehouses. A newcomer learns Torvel on it, offline, and the scripted conversations work on it.
 *
 * Four faults are planted for them to find; don't mend them:
 * - `Inventory.Stock_For_Warehouse` compares a field with itself,
 * - `Integrations.Fetch_Exchange_Rate` has a path without a return,
 * - `Test.Smoke_Notifications` leaves an argument out,
 * - `Integrations.Legacy_Payment_Alert` holds a key.
 */
import { creatorFunctionOrder, parseFunctionText } from "../apply/function-records.ts";
import { parseDs } from "../ds/parse-document.ts";
import { writeDs } from "../ds/write-document.ts";
import { type AppModel, type DsFunction, emptyModel } from "../model/app-model.ts";
import {
  SAMPLE_ACTIONS,
  SAMPLE_APPROVALS,
  SAMPLE_BATCH_WORKFLOWS,
  SAMPLE_BLUEPRINTS,
  SAMPLE_SCHEDULES,
  SAMPLE_WORKFLOWS,
} from "./sample-automation.ts";
import { SAMPLE_FORMS } from "./sample-forms.ts";
import { ACME_OPS_APP, ACME_OPS_DISPLAY_NAME } from "./sample-identity.ts";
import { SAMPLE_PAGES } from "./sample-pages.ts";
import { SAMPLE_REPORTS } from "./sample-reports.ts";
import { SAMPLE_CONNECTIONS, SAMPLE_CONNECTORS, sampleSections } from "./sample-sections.ts";
import { SERVICE_FUNCTIONS } from "./sample-service-functions.ts";
import { TRADE_FUNCTIONS } from "./sample-trade-functions.ts";

export { ACME_OPS_APP, ACME_OPS_DISPLAY_NAME, isAcme, isAcmeOpsApp } from "./sample-identity.ts";

/**
 * Made when this file is first imported, which takes a moment: import it only for the demo, and what
 * recognises the sample from `sample-identity.ts`.
 *
 * What an import of the sample's own export gives. So it has the line numbers of an export, and the
 * demo workspace holds exactly this model. Nothing may write to it.
 */
export const ACME_MODEL: AppModel = parseDs(writeDs(writtenModel()), { strict: true }).model;

/** A copy of the sample application for the caller to change. */
export function buildAcmeOpsModel(): AppModel {
  const { formatVersion, ...model } = structuredClone(ACME_MODEL);
  return { formatVersion, app: { ...ACME_OPS_APP }, ...model };
}

function writtenModel(): AppModel {
  return {
    ...emptyModel(),
    header: {
      displayName: ACME_OPS_DISPLAY_NAME,
      author: "acme",
      generatedOn: "09-Oct-2026 14:05:12",
      version: "1.0",
      dateFormat: "dd-MMM-yyyy",
      timeZone: "America/Chicago",
      timeFormat: "24-hr",
    },
    forms: SAMPLE_FORMS,
    reports: SAMPLE_REPORTS,
    pages: SAMPLE_PAGES,
    variables: [
      { name: "company.name", valueLiteral: '"Acme"' },
      { name: "company.support_email", valueLiteral: '"support@example.com"' },
      { name: "orders.currency", valueLiteral: '"USD"' },
    ],
    functions: creatorFunctionOrder(functionsOf(TRADE_FUNCTIONS + SERVICE_FUNCTIONS)),
    workflows: SAMPLE_WORKFLOWS,
    schedules: SAMPLE_SCHEDULES,
    actions: SAMPLE_ACTIONS,
    approvals: SAMPLE_APPROVALS,
    blueprints: SAMPLE_BLUEPRINTS,
    batchWorkflows: SAMPLE_BATCH_WORKFLOWS,
    connections: SAMPLE_CONNECTIONS,
    connectors: SAMPLE_CONNECTORS,
    rawSections: sampleSections(SAMPLE_FORMS, SAMPLE_REPORTS),
  };
}

/** Functions as one text: a blank line stands between them and nowhere else. */
function functionsOf(text: string): DsFunction[] {
  return text
    .trim()
    .split(/\n{2,}/)
    .map((code) => {
      const parsed = parseFunctionText(code, new Set());
      if (!parsed) throw new Error(`No signature on the first line of: ${code.slice(0, 80)}`);
      return parsed;
    });
}
