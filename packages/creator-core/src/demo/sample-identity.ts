/** How the sample application is recognised. Light to import, unlike the application itself. */
import type { AppModel, AppRef } from "../model/app-model.ts";

export const ACME_OPS_APP: Readonly<AppRef> = { dc: "demo", owner: "acme", app: "ops-suite" };

export const ACME_OPS_DISPLAY_NAME = "Dure Voz";

/** A model under another data centre's code is still the sample; only its transport is not. */
export function isAcme(model: Pick<AppModel, "app" | "header">): boolean {
  if (!model.app) return model.header.displayName === ACME_OPS_DISPLAY_NAME;
  return model.app.owner === ACME_OPS_APP.owner && model.app.app === ACME_OPS_APP.app;
}

export function isAcmeOpsApp(app: AppRef): boolean {
  return (
    app.dc === ACME_OPS_APP.dc && app.owner === ACME_OPS_APP.owner && app.app === ACME_OPS_APP.app
  );
}
