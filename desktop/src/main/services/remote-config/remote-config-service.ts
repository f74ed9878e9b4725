/** The vendor's switches. Where the service is absent, its callers take them as not thrown. */
export interface RemoteConfigService {
  /** Whether one-click push may be offered. */
  onePushEnabled(): boolean;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    remoteConfig: RemoteConfigService;
  }
}
