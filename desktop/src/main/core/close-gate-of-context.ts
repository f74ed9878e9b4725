/*
 * Connects the close gate to one service context: questions go to the window through the
 * unsaved-edits channel and to the user through the platform's dialogs, and writes are held in the
 * write registry. Gate and channel are stored in the context's shutdown state, so later callers
 * join the same gate and replies find the channel.
 */
import { mayQuit, schedulesOn, unsavedDialog, UNSAVED_CHOICES } from "./close-dialogs.ts";
import { createCloseGate, type CloseGate } from "./close-gate.ts";
import type { ServiceContext } from "./service-context.ts";
import { shutdownOf } from "./shutdown-state.ts";
import { createUnsavedEditsChannel } from "./unsaved-edits-channel.ts";
import { writesOf } from "./write-registry.ts";

/** The context's one close gate, made on first use. */
export function closeGateOf(ctx: ServiceContext): CloseGate {
  const state = shutdownOf(ctx);
  if (state.gate) return state.gate;
  const channel = createUnsavedEditsChannel(ctx.bus);
  const writes = writesOf(ctx);
  const { dialogs, life } = ctx.platform;

  const gate = createCloseGate({
    askWindow: channel.request,
    // A window can still be listed after its page is gone, and such a page can't answer.
    hasShell: () => ctx.windows.all().length > 0 && !state.shellGone,
    async askUser(reason, unsaved) {
      const choice = await dialogs.ask(unsavedDialog(reason, unsaved, await schedulesOn(ctx)));
      // An index without a meaning counts as cancel, so Torvel stays open.
      return UNSAVED_CHOICES[choice] ?? "cancel";
    },
    mayQuit: () => mayQuit(ctx),
    async tellUser(message, detail) {
      await dialogs.ask({ message, detail, buttons: ["OK"], default: 0, escape: 0 });
    },
    isWriting: writes.busy,
    hold: writes.hold,
    emit: (closeState) => ctx.bus.emit("app.closeState", closeState),
    async retryExit(reason) {
      if (reason === "update") await ctx.rpc.call("updates.restart", undefined);
      else life.quit();
    },
    isSilent: () => ctx.flags.e2e || state.systemGoesDown,
    log: ctx.log.child("close-gate"),
  });
  state.channel = channel;
  state.gate = gate;
  return gate;
}
