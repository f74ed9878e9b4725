/** What others ask of the features. */
export interface FeaturesService {
  listForWorkspace(workspaceId: string): FeatureSummary[];
  /** To be told of components that a pull changed; answers the features whose drift changed. */
  recheckDrift(workspaceId: string, qnames: readonly string[]): Promise<string[]>;
}

export interface FeatureSummary {
  id: string;
  activeShipRunId?: string | null;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    features: FeaturesService;
  }
}
