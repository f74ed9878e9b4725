/** What others ask of the link to the user's browser. */
export interface BridgeService {
  /** The saved keys can be read again, which the bridge may have been waiting for. */
  restartIfStopped(): Promise<void>;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    bridge: BridgeService;
  }
}
