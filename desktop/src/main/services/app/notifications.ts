import { messageOf } from "../../core/error-shape.ts";
import { focusMainWindow } from "../../core/main-window.ts";
import type { ServiceContext } from "../../core/service-context.ts";

export interface NotificationRequest {
  kind: "needs-input" | "ship-approval" | "build-finished" | "sync-done" | (string & {});
  title: string;
  body?: string;
  /** What a click leads to; an RPC call is never made by a click. */
  open?: { command: string; args?: unknown; rpc?: boolean };
  workspaceId?: string;
  featureId?: string;
}

/** Tells the user through the operating system, if they want that now. Never fails. */
export function notify(ctx: ServiceContext, { title, body = "", open }: NotificationRequest): void {
  const { os, onlyWhenUnfocused, sound } = ctx.services.get("settings").get().notifications;
  if (ctx.flags.e2e || !os) return;
  if (onlyWhenUnfocused && ctx.windows.all().some((window) => window.isFocused())) return;
  try {
    ctx.platform.desktop.notify({ title, body, silent: !sound }, () => {
      focusMainWindow(ctx);
      if (!open || open.rpc) return;
      ctx.bus.emit("shell.command", { command: open.command, args: open.args, source: "main" });
    });
  } catch (error) {
    ctx.log.warn("notification failed", { message: messageOf(error) });
  }
}
