/** The states in which the demo can show the sample application. */
import type { FeatureComponentKind } from "@torvel/contracts/features/feature-components";
import type { AppModel } from "../model/app-model.ts";
import { applyGoldenFeature, buildHalfAppliedModel } from "./golden-feature.ts";
import { goldenComponentId } from "./golden-ids.ts";
import { SCHEDULE_NAME } from "./golden-plan.ts";
import { ACME_GOLDEN } from "./golden-record.ts";
import { buildAcmeOpsModel } from "./sample-application.ts";

interface MissingPiece {
  /** The field is part of its form's component. */
  componentId: string;
  kind: FeatureComponentKind;
  name: string;
  parent?: string;
}

/** What the half-applied application lacks. */
export const HALF_APPLIED: { readonly missing: readonly MissingPiece[] } = {
  missing: [
    {
      componentId: goldenComponentId("function", "Refunds.Send_Approval_Reminders"),
      kind: "function",
      name: "Refunds.Send_Approval_Reminders",
    },
    {
      componentId: goldenComponentId("schedule", SCHEDULE_NAME),
      kind: "schedule",
      name: SCHEDULE_NAME,
    },
    {
      componentId: goldenComponentId("form", "Refund_Requests"),
      kind: "field",
      name: "Evidence",
      parent: "Refund_Requests",
    },
  ],
};

export function buildGoldenAppliedModel(): AppModel {
  const model = applyGoldenFeature(buildAcmeOpsModel());
  return { ...model, header: { ...model.header, generatedOn: ACME_GOLDEN.after.generatedOn } };
}

/** Any other word gives the sample application without the feature. */
export function buildAcmeOpsVariant(variant: string): AppModel {
  if (variant === "golden-applied") return buildGoldenAppliedModel();
  if (variant === "half-applied") return buildHalfAppliedModel();
  return buildAcmeOpsModel();
}
