/** What belongs to the application as a whole, rather than to one workspace or feature. */
import type { AppState, DegradedService, ShellNotice } from "@torvel/contracts/app-state";
import { messageOf } from "../../core/error-shape.ts";
import { scrub } from "../../core/secret-scrubber.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { ACTIVE_WORKSPACE_KEY, appState } from "./app-state.ts";
import { createAttachmentStore } from "./attachments.ts";
import { createKeepAwake } from "./keep-awake.ts";
import { notify, type NotificationRequest } from "./notifications.ts";

export type AppService = ReturnType<typeof createAppService>;

export function createAppService(ctx: ServiceContext) {
  let degraded: DegradedService[] = [];
  let shellNotice: ShellNotice | null = null;
  const attachments = createAttachmentStore(ctx.db, ctx.paths.attachments);

  function getState(): AppState {
    return appState(ctx, degraded);
  }

  function publishState(): void {
    ctx.bus.emit("app.state", getState());
  }

  function setActiveWorkspace(workspaceId: string | null): AppState {
    ctx.db.kvSet(ACTIVE_WORKSPACE_KEY, workspaceId);
    publishState();
    return getState();
  }

  /** The window learns of it with the next published state. */
  function markDegraded(service: string, message: string): void {
    degraded.push({ service, message: scrub(message) });
  }

  function clearDegraded(service: string): void {
    degraded = degraded.filter((mark) => mark.service !== service);
  }

  function setBadge(count: number): void {
    if (ctx.flags.e2e || !ctx.services.get("settings").get().notifications.dockBadge) return;
    try {
      ctx.platform.desktop.badge(Math.max(0, count));
    } catch (error) {
      ctx.log.debug("badge not shown", { message: messageOf(error) });
    }
  }

  /** Kept until the window says that it has shown it. */
  function setShellNotice(notice: ShellNotice): void {
    shellNotice = notice;
  }

  function takeShellNotice(ack: string | undefined): ShellNotice | null {
    if (ack === undefined) return shellNotice;
    if (shellNotice?.id === ack) shellNotice = null;
    return null;
  }

  return {
    getState,
    publishState,
    setActiveWorkspace,
    markDegraded,
    clearDegraded,
    notify: (request: NotificationRequest) => notify(ctx, request),
    setBadge,
    keepAwake: createKeepAwake(ctx),
    setShellNotice,
    takeShellNotice,
    storeAttachment: attachments.store,
    attachment: attachments.get,
    registerAttachment: (path: string) => attachments.register(path, ctx.pathGrants),
  };
}
