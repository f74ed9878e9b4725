/** How this run behaves; worked out once, while the main script loads. */
export interface RuntimeFlags {
  packaged: boolean;
  /** An end-to-end test run. */
  e2e: boolean;
  demo: boolean;
  /** The scripted model stands in for every provider. */
  mockLlm: boolean;
  transportOverride: "fixture" | null;
  /** Nothing is written to Creator. */
  zohoReadOnly: boolean;
  /** `<dc>/<owner>/<app>` in lower case: never written to. */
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
