/** Asks the window about its unsaved edits and waits for its word. */
import { randomBytes } from "node:crypto";
import type { UnsavedReply } from "@torvel/contracts/rpc/areas/app";
import type { EventBus } from "./event-bus.ts";
import { withTimeout } from "./with-timeout.ts";

/** List them; save or discard them all, then list what is left; list them a last time. */
export type UnsavedAction = "report" | "save-all" | "discard" | "final";

export type UnsavedEdit = UnsavedReply["unsaved"][number];

export interface UnsavedEditsChannel {
  /** Null when the window did not answer in time. */
  request(action: UnsavedAction, timeoutMs: number): Promise<UnsavedReply | null>;
  /** A late reply is ignored. */
  reply(reply: UnsavedReply): void;
}

export function createUnsavedEditsChannel(bus: EventBus): UnsavedEditsChannel {
  const waitingById = new Map<string, (reply: UnsavedReply) => void>();
  return {
    async request(action, timeoutMs) {
      const requestId = `unsaved_${randomBytes(6).toString("base64url")}`;
      const answer = new Promise<UnsavedReply>((resolve) => waitingById.set(requestId, resolve));
      bus.emit("app.unsavedRequest", { requestId, action });
      const reply = await withTimeout(answer, timeoutMs);
      waitingById.delete(requestId);
      return reply ?? null;
    },
    reply: (reply) => waitingById.get(reply.requestId)?.(reply),
  };
}
