/**
 * Speaks the DevTools protocol with a browser over two pipes: JSON messages, each ended by a NUL.
 * A call always ends: when its page detaches or the browser dies, it fails.
 */
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";
import type { Off } from "./types.ts";

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

export interface PipeSession {
  readonly id: string | undefined;
  send<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]["paramsType"]
  ): Promise<Commands[M]["returnType"]>;
  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): Off;
}

export interface Pipe {
  /** The session of the browser itself. */
  readonly browser: PipeSession;
  /** The session of an attached page. */
  session(id: string): PipeSession;
  /** Fails every pending call; later calls fail at once. */
  close(reason: string): void;
}

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

interface PendingCall {
  method: string;
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

type Listener = (params: never) => void;

export function openPipe(input: Readable, output: Writable): Pipe {
  // Calls still waiting for an answer. An entry leaves the map when its call is settled, so no
  // call is settled twice.
  const pendingById = new Map<number, PendingCall>();
  const listenersByEvent = new Map<string, Set<Listener>>();
  let lastId = 0;
  // Null while the pipe is open; afterwards the reason that every later call fails with.
  let closedBecause: string | null = null;
  // The pieces of a message whose closing NUL has not arrived yet.
  let parts: Buffer[] = [];

  // The browser's own session has no id, so its keys begin with the space: "
  // Target.attachedToTarget" against "S1 Page.loadEventFired".
  function eventKey(event: string, sessionId: string | undefined): string {
    return `${sessionId ?? ""} ${event}`;
  }

  // Deleting from a Map while iterating over it is allowed and skips no other entry.
  function failCalls(reason: string, concerns: (call: PendingCall) => boolean): void {
    for (const [id, call] of pendingById) {
      if (!concerns(call)) continue;
      pendingById.delete(id);
      call.reject(new Error(`${call.method}: ${reason}`));
    }
  }

  // A message with an id answers a call; one without is an event.
  function receive(message: Message): void {
    if (message.id !== undefined) {
      // An answer can come for a call that already failed, for instance after its page detached;
      // there is no entry then and it is dropped.
      const call = pendingById.get(message.id);
      pendingById.delete(message.id);
      if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`));
      else call?.resolve(message.result);
      return;
    }
    const { method = "", params, sessionId } = message;
    const listeners = listenersByEvent.get(eventKey(method, sessionId)) ?? [];
    // The copy fixes who hears this event, even when a listener removes itself or adds another.
    for (const listener of Array.from(listeners)) listener(params as never);
    // The browser never answers the calls of a page that is gone.
    if (method === "Target.detachedFromTarget") {
      const gone = (params as { sessionId: string }).sessionId;
      failCalls("the page is gone", (call) => call.sessionId === gone);
      for (const key of listenersByEvent.keys()) {
        if (key.startsWith(`${gone} `)) listenersByEvent.delete(key);
      }
    }
  }

  // A chunk may hold several messages or only a piece of one. With {"id":1}, a NUL and {"id" in
  // one chunk, the first message is received and the rest waits in `parts` for the next chunk.
  // Splitting bytes before decoding also keeps a multi-byte character whole when chunks cut
  // through it.
  input.on("data", (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end));
      const text = parts.length === 1 ? parts[0] : Buffer.concat(parts);
      parts = [];
      // Moved on before the loop searches again, as the next indexOf begins at `start`.
      start = end + 1;
      receive(JSON.parse(String(text)) as Message);
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });
  input.on("close", () => close("the browser has ended"));
  input.on("error", () => close("the browser has ended"));
  output.on("error", () => close("the browser has ended"));

  function close(reason: string): void {
    // The first reason stays: an error is often followed by a close, which must not replace it.
    closedBecause ??= reason;
    failCalls(closedBecause, () => true);
  }

  function session(id: string | undefined): PipeSession {
    return {
      id,
      send: (method, ...params) =>
        new Promise((resolve, reject) => {
          if (closedBecause !== null) {
            reject(new Error(`${method}: ${closedBecause}`));
            return;
          }
          lastId += 1;
          // Registered before the write, so the answer always finds its call.
          pendingById.set(lastId, { method, sessionId: id, resolve, reject });
          // JSON.stringify leaves out undefined fields, so the browser's own calls carry no
          // sessionId and calls without parameters no params.
          output.write(
            `${JSON.stringify({ id: lastId, method, params: params[0], sessionId: id })}\0`,
          );
        }),
      on(event, listener) {
        const key = eventKey(event, id);
        const listeners = listenersByEvent.get(key) ?? new Set();
        listenersByEvent.set(key, listeners.add(listener));
        // Works on the set itself, so it does no harm after a detached page's keys were dropped
        // from the map.
        return () => void listeners.delete(listener);
      },
    };
  }

  return { browser: session(undefined), session, close };
}
