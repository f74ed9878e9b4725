/** What others ask of the pushes into Creator. */
export interface ShipService {
  /** The feature's run that has not ended, if there is one. */
  activeRun(featureId: string): { id: string } | null;
  engine: {
    /** Pauses every run so that it can go on after the next start. */
    stopAll(): Promise<void>;
  };
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    ship: ShipService;
  }
}
