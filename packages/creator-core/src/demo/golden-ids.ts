/*
 * Builds the ids and report components that the example feature's plan is made of. Ids are
 * computed from kind and name alone, so separate parts of the plan can point at one component
 * without sharing an object.
 */
import type {
  FeatureComponentKind,
  FeatureComponentOf,
} from "@torvel/contracts/features/feature-components";
import { ACME_GOLDEN } from "./golden-record.ts";

/** A component's id in the example feature, such as `c_field_orders_status`. */
export function goldenComponentId(kind: FeatureComponentKind, name: string, form?: string): string {
  // Each run of other characters, underscores included, becomes one underscore, so trimming a
  // single one at either end is enough.
  const slug = `${form ? `${form}_` : ""}${name}`
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "_")
    .replace(/^_|_$/g, "");
  // For example, kind `function` with `Orders.Update_Status` gives `c_fn_orders_update_status`.
  return `c_${kind === "function" ? "fn" : kind}_${slug}`;
}

/** The component that creates one of the feature's reports as it stands afterwards. */
export function reportComponent(
  name: string,
  spec: string,
  extraDeps: readonly string[],
): FeatureComponentOf<"report"> {
  const report = ACME_GOLDEN.after.reports.find(({ linkName }) => linkName === name);
  // Stops the module from loading rather than planning a report without columns.
  if (!report) throw new Error(`golden after-state: report ${name} missing`);
  return {
    id: goldenComponentId("report", name),
    kind: "report",
    change: "create",
    name,
    displayName: report.displayName ?? name,
    form: "Refund_Requests",
    reportType: report.kind,
    columns: report.columns.map(({ field }) => field),
    ...(report.criteria && { criteria: report.criteria }),
    spec,
    dependsOn: [goldenComponentId("form", "Refund_Requests"), ...extraDeps],
  };
}
