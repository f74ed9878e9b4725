/** The example feature as a feature folder, and the sample application with the feature in it. */
import type { FeatureStatus } from "@torvel/contracts/features/change-vocabulary";
import type { FeatureManifest } from "@torvel/contracts/features/feature-manifest";
import { applyFeatureComponent } from "../apply/apply-component.ts";
import type { AppModel } from "../model/app-model.ts";
import { goldenComponentId } from "./golden-ids.ts";
import {
  GOLDEN_COMPONENTS,
  GOLDEN_DRAFTS,
  GOLDEN_PLAN,
  GOLDEN_SLUG,
  GOLDEN_SUMMARY,
  GOLDEN_TITLE,
  SCHEDULE_NAME,
} from "./golden-plan.ts";
import { ACME_GOLDEN } from "./golden-record.ts";
import { ACME_OPS_APP, buildAcmeOpsModel } from "./sample-application.ts";

export { goldenComponentId, reportComponent } from "./golden-ids.ts";

/**
 * Every setting is optional, and a call without options gives a ready feature with number 1.
 */
export interface GoldenFeatureOptions {
  createdAt?: string;
  number?: number;
  id?: string;
  displayId?: string;
  status?: FeatureStatus;
}

/** `files` holds the folder's other texts by path. */
export function buildGoldenFeature(options: GoldenFeatureOptions = {}): {
  manifest: FeatureManifest;
  files: Record<string, string>;
} {
  // `displayId` is derived from `number`, which therefore has to be destructured first: 12 becomes
  // "012", while 1000 stays "1000". A `displayId` that is passed in is used unchanged.
  const {
    createdAt = "2026-10-12T09:00:00.000Z",
    number = 1,
    id = "f_golden_refund_approval_flow",
    displayId = String(number).padStart(3, "0"),
    status = "ready",
  } = options;
  const documents = ["TORVEL.md", "IMPLEMENTATION.md", "TESTING_PLAN.md", "forms/FORM-CHANGES.md"];
  // Components and plan are cloned so that a caller can edit the manifest without altering the
  // shared constants. One timestamp serves as creation, update and approval time.
  return {
    manifest: {
      schemaVersion: 1,
      id,
      number,
      displayId,
      kind: "feature",
      slug: GOLDEN_SLUG,
      title: GOLDEN_TITLE,
      summary: GOLDEN_SUMMARY,
      status,
      app: { ...ACME_OPS_APP },
      createdAt,
      updatedAt: createdAt,
      pushPolicy: "ask",
      components: structuredClone([...GOLDEN_COMPONENTS]),
      references: [],
      quickLinks: [],
      plan: { ...structuredClone(GOLDEN_PLAN), approvedAt: createdAt },
      todos: [],
      provenance: { source: "agent" },
    },
    files: {
      ...Object.fromEntries(documents.map((path) => [path, ACME_GOLDEN.files[path] ?? ""])),
      ...GOLDEN_DRAFTS,
    },
  };
}

/** Applies the feature's components, and what its gate unlocks as if the gate had been passed. */
export function applyGoldenFeature(
  model: AppModel,
  { except = [] }: { except?: readonly string[] } = {},
): AppModel {
  let result = model;
  // Order matters: each component is applied to the model that the previous one produced.
  for (const component of GOLDEN_COMPONENTS) {
    // A gate has nothing to apply itself; its `unlocks` list is used after this loop.
    if (component.kind === "gate" || except.includes(component.id)) continue;
    const outcome = applyFeatureComponent(result, component, GOLDEN_DRAFTS);
    // Stopping at the first failure names the component at fault, instead of returning a model
    // that silently lacks it.
    if (!outcome.applied) {
      throw new Error(`golden feature: ${component.id} did not apply: ${outcome.message}`);
    }
    result = outcome.model;
  }
  const unlocked = GOLDEN_COMPONENTS.flatMap((component) =>
    component.kind === "gate" ? component.unlocks : [],
  );
  // Enabling waits for a second pass, when the components a gate unlocks are already in the model.
  // Excluded ids are skipped again, since they were never added.
  for (const component of GOLDEN_COMPONENTS) {
    if (!unlocked.includes(component.id) || except.includes(component.id)) continue;
    result = applyFeatureComponent(result, component, GOLDEN_DRAFTS, { action: "enable" }).model;
  }
  return result;
}

/** The sample application without three pieces of the feature, for a check to find. */
export function buildHalfAppliedModel(): AppModel {
  // Function and schedule are left out while applying; the third piece, the Evidence field, is cut
  // from the finished model below.
  const model = applyGoldenFeature(buildAcmeOpsModel(), {
    except: [
      goldenComponentId("function", "Refunds.Send_Approval_Reminders"),
      goldenComponentId("schedule", SCHEDULE_NAME),
    ],
  });
  const form = model.forms.find(({ linkName }) => linkName === "Refund_Requests");
  if (form) form.fields = form.fields.filter(({ linkName }) => linkName !== "Evidence");
  const report = model.reports.find(({ linkName }) => linkName === "Pending_Refunds");
  // The report holds its columns both as a list and in its raw text, so both must lose Evidence to
  // stay in agreement.
  if (report) {
    report.columns = report.columns.filter(({ field }) => field !== "Evidence");
    // Only a line that is exactly four tabs and the name goes; longer lines that mention Evidence
    // remain.
    const lines = report.raw.split("\n").filter((line) => line !== "\t\t\t\tEvidence");
    report.raw = lines.join("\n");
  }
  return model;
}
