/**
 * The window's only way to the main process: calls, one-way messages and topics over the bridge.
 * A failed answer never resolves a call; it rejects with an `RpcError`.
 */
import type { EventTopic, EventTopics } from "@torvel/contracts/event-topics";
import type { ErrorCode } from "@torvel/contracts/rpc/error-codes";
import type { ErrorShape } from "@torvel/contracts/rpc/envelope";
import type { RpcInput, RpcMethod, RpcResult } from "@torvel/contracts/rpc/rpc-param-schemas";
import { useEffect, useEffectEvent } from "react";
import type {} from "../../../window-bridge/torvel-bridge.ts";
import { toast } from "../kit/toasts.ts";

export class RpcError extends Error {
  readonly code: ErrorCode;
  readonly data?: unknown;

  constructor(error: ErrorShape) {
    super(error.message);
    this.name = "RpcError";
    this.code = error.code;
    if (error.data !== undefined) this.data = error.data;
  }
}

/** A method that takes nothing, or only optional parameters, is called without an argument. */
type Arguments<M extends RpcMethod> =
  undefined extends RpcInput<M> ? [params?: RpcInput<M>] : [params: RpcInput<M>];

/** Outside the desktop window there is no bridge: the interface then renders with empty stores. */
export function hasBridge(): boolean {
  return typeof window !== "undefined" && window.torvel !== undefined;
}

export async function rpcInvoke<M extends RpcMethod>(
  method: M,
  ...[params]: Arguments<M>
): Promise<RpcResult<M>> {
  const bridge = window.torvel;
  if (!bridge) throw new RpcError({ code: "internal", message: "Torvel’s window has no bridge" });
  const answer = await bridge.invoke(method, params);
  if (!answer.ok) throw new RpcError(answer.error);
  return answer.result as RpcResult<M>;
}

/** For reads that show nothing rather than an error. */
export async function rpcInvokeOrNull<M extends RpcMethod>(
  method: M,
  ...params: Arguments<M>
): Promise<RpcResult<M> | null> {
  try {
    return await rpcInvoke(method, ...params);
  } catch {
    return null;
  }
}

/** For actions: a failure becomes a toast with this title, and the answer is null. */
export async function rpcInvokeOrToast<M extends RpcMethod>(
  method: M,
  params: RpcInput<M>,
  title: string,
): Promise<RpcResult<M> | null> {
  try {
    return await rpcInvoke(method, ...([params] as Arguments<M>));
  } catch (error) {
    toast.error(title, { description: errorText(error) });
    return null;
  }
}

/** One-way. The main process drops every method outside its fire-and-forget list. */
export function rpcFire<M extends RpcMethod>(method: M, ...[params]: Arguments<M>): void {
  window.torvel?.fire(method, params);
}

type AreaOf<M extends string> = M extends `${infer Area}.${string}` ? Area : never;
type RpcApi = {
  [Area in AreaOf<RpcMethod>]: {
    [M in RpcMethod as M extends `${Area}.${infer Verb}` ? Verb : never]: (
      ...params: Arguments<M>
    ) => Promise<RpcResult<M>>;
  };
};

/** `rpcApi.mirror.tree({…})` is `rpcInvoke("mirror.tree", {…})`. */
export const rpcApi = membersByName((area) =>
  membersByName(
    (verb) => (params: unknown) => rpcInvoke(`${area}.${verb}` as RpcMethod, params as never),
  ),
) as RpcApi;

function membersByName(make: (name: string) => unknown): object {
  const made = new Map<string, unknown>();
  return new Proxy(
    {},
    {
      get(_target, name) {
        if (typeof name !== "string") return undefined;
        if (!made.has(name)) made.set(name, make(name));
        return made.get(name);
      },
    },
  );
}

/** Subscribes outside components; answers the function that ends the subscription. */
export function onTopic<T extends EventTopic>(
  topic: T,
  listener: (payload: EventTopics[T]) => void,
): () => void {
  if (!window.torvel) return () => {};
  return window.torvel.on(topic, (payload) => listener(payload as EventTopics[T]));
}

/** Subscribes while the component is shown. The newest handler is the one called. */
export function useTopic<T extends EventTopic>(
  topic: T,
  handler: (payload: EventTopics[T]) => void,
): void {
  const newest = useEffectEvent(handler);
  useEffect(() => onTopic(topic, (payload) => newest(payload)), [topic]);
}

/** What people read about a caught failure. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
