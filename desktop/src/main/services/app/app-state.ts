import type { AppInfo, AppState, DegradedService, UpdateInfo } from "@torvel/contracts/app-state";
import type { ServiceContext } from "../../core/service-context.ts";

export const ACTIVE_WORKSPACE_KEY = "app.activeWorkspaceId";
const UPDATE_KEY = "app.update";

export function appInfo({ version, flags, platform }: ServiceContext): AppInfo {
  return {
    name: "Torvel",
    version,
    platform: process.platform,
    shellVersion: platform.versions.shell || "n/a",
    engineVersion: platform.versions.engine || "n/a",
    runtimeVersion: process.versions.node,
    isE2E: flags.e2e,
  };
}

/** Built afresh each time: the parts belong to several services. */
export function appState(ctx: ServiceContext, degraded: readonly DegradedService[]): AppState {
  const { completed, step } = ctx.services.get("settings").get().onboarding;
  const activeWorkspaceId = (ctx.db.kvGet(ACTIVE_WORKSPACE_KEY) ?? null) as string | null;
  return {
    info: appInfo(ctx),
    flags: ctx.flags,
    onboarding: { completed, step },
    activeWorkspaceId,
    demoMode: activeWorkspaceId !== null && isDemo(ctx, activeWorkspaceId),
    degraded: [...degraded],
    update: (ctx.db.kvGet(UPDATE_KEY) ?? null) as UpdateInfo | null,
  };
}

function isDemo({ services }: ServiceContext, workspaceId: string): boolean {
  try {
    return services.find("demo")?.isDemoWorkspace(workspaceId) ?? false;
  } catch {
    return false;
  }
}
