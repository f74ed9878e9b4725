/** Joins the window's channels to the router, the bus and the path grants. */
import type { RpcEnvelope, RpcRequest } from "@torvel/contracts/rpc/envelope";
import { FIRE_AND_FORGET } from "@torvel/contracts/rpc/fire-and-forget";
import { IPC_CHANNELS } from "@torvel/contracts/window-channel-names";
import type { Sender } from "../platform/types.ts";
import type { ServiceContext } from "./service-context.ts";
import { isShellMainFrame } from "./shell-sender.ts";

export interface WindowChannelOptions {
  devServerUrl: string | null;
  isQuitting(): boolean;
}

/**
 * Call it once for a context: it sets the handlers of all window channels and subscribes to the
 * whole bus.
 */
export function wireIpc(ctx: ServiceContext, options: WindowChannelOptions): void {
  const { channels } = ctx.platform;
  const isShell = (from: Sender) =>
    isShellMainFrame(from, {
      isShell: ctx.windows.isShell,
      devServerUrl: options.devServerUrl,
    });

  // Refusals are returned as envelopes, not thrown, so the page reads them like any other failed
  // call. The sender is checked first, so a stranger doesn't even learn that the application is
  // quitting.
  channels.answer(IPC_CHANNELS.rpc, async (message, from): Promise<RpcEnvelope> => {
    if (!isShell(from)) {
      const text = "RPC is only available to the Torvel shell";
      return { ok: false, error: { code: "forbidden_sender", message: text } };
    }
    if (options.isQuitting()) {
      return { ok: false, error: { code: "cancelled", message: "Torvel is quitting" } };
    }
    const { method, params } = requestOf(message);
    return ctx.rpc.dispatch(method, params, from.pageId);
  });

  channels.take(IPC_CHANNELS.fire, (message, from) => {
    // Nobody waits for an answer on this channel, so a refused message is dropped in silence.
    if (!isShell(from) || options.isQuitting()) return;
    const { method, params } = requestOf(message);
    // Only listed methods may be called this way, because the envelope with their result or error
    // is thrown away.
    if (FIRE_AND_FORGET.has(method)) void ctx.rpc.dispatch(method, params, from.pageId);
  });

  channels.take(IPC_CHANNELS.pathGrant, (path, from) => {
    // A script in the page can send any path.
    if (isShell(from) && typeof path === "string" && from.files.has(path)) {
      ctx.pathGrants.grant(path);
    }
  });

  // A page that is not in the window registry is told "packaged" even in a development run.
  channels.atLoad(IPC_CHANNELS.perfStartup, (pageId) => ({
    packaged: ctx.flags.packaged || !ctx.windows.isShell(pageId),
  }));

  // Every event goes to every registered window, whatever its topic, so a payload must be fit to
  // send to a page.
  ctx.bus.onAny((topic, payload) => {
    for (const window of ctx.windows.all()) window.send(IPC_CHANNELS.event, { topic, payload });
  });
}

function requestOf(message: unknown): RpcRequest {
  // Object() turns null or undefined into an empty object, so taking it apart can't throw. A
  // message of null gives the method "" and no params.
  const { method, params } = Object(message) as Partial<RpcRequest>;
  return { method: String(method ?? ""), params };
}
