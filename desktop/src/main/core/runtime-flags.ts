/** How this run behaves; worked out once, while the main script loads. */
export interface RuntimeFlags {
  packaged: boolean;
  e2e: boolean;
  demo: boolean;
  mockLlm: boolean;
  transportOverride: "fixture" | null;
  zohoReadOnly: boolean;
  protectedApps: string[];
  bridgeEnabled: boolean;
  bridgePort: number | null;
  apiBase: string | null;
  realtimeUrl: string | null;
  devTools: boolean;
  contractApp: string | null;
  fixtureNativeOff: string[];
  e2eNativeSwitches: string[] | null;
}
