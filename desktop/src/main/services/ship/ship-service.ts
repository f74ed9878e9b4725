/** What others ask of the pushes into Creator. */
export interface ShipService {
  /** The feature's run that has not ended, if there is one. */
  activeRun(featureId: string): { id: string } | null;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    ship: ShipService;
  }
}
