import type { FeatureManifest } from "@torvel/contracts/features/feature-manifest";
import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";

/** What others ask of the features. */
export interface FeaturesService {
  /** Null for an unknown feature. */
  get(featureId: string): { workspaceId: string } | null;
  listForWorkspace(workspaceId: string): FeatureSummary[];
  /** Fails for an unknown feature. */
  manifest(featureId: string): FeatureManifest;
  readDraft(featureId: string, componentId: string): string | null;
  /** Checks a text as a draft of the component, or of none. */
  lintDraft(featureId: string, componentId: string | null, code: string): LintDiagnostic[];
  /** To be told of components that a pull changed; answers the features whose drift changed. */
  recheckDrift(workspaceId: string, qnames: readonly string[]): Promise<string[]>;
}

export interface FeatureSummary {
  id: string;
  displayId: string;
  title: string;
  status: FeatureManifest["status"];
  activeShipRunId?: string | null;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    features: FeaturesService;
  }
}
