import type { ComponentRef } from "../creator/component-ref.ts";

/** A function that a feature changes and that is no longer in Creator as the feature knows it. */
export interface DriftItem {
  ref: ComponentRef;
  featureId: string;
  kind: "missing-live" | "shipped-then-changed" | "live-changed-since-base";
  detectedAt: string;
}
