/**
 * A bridge that answers from a table, for tests. It never gets into the shipped page.
 */
import type { EventTopic, EventTopics } from "@torvel/contracts/event-topics";
import type { ErrorShape } from "@torvel/contracts/rpc/envelope";
import type { RpcMethod, RpcResult } from "@torvel/contracts/rpc/rpc-param-schemas";
import type { TorvelBridge } from "../../../window-bridge/torvel-bridge.ts";
import { RpcError } from "./client.ts";

type Answer<T> = T | ((params: never) => T | Promise<T>);
export type Fixtures = { [M in RpcMethod]?: Answer<RpcResult<M>> };

export interface FakeBridge extends TorvelBridge {
  calls: { method: string; params: unknown }[];
  emit<T extends EventTopic>(topic: T, payload: EventTopics[T]): void;
}

/** A fixture throws this to give a not-ok answer. */
export function failure(message: string, code: ErrorShape["code"] = "internal"): RpcError {
  return new RpcError({ code, message });
}

export function fakeBridge(fixtures: Fixtures, platform = "linux"): FakeBridge {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const calls: FakeBridge["calls"] = [];
  const answers = fixtures as Record<string, unknown>;
  return {
    platform,
    perf: false,
    calls,
    async invoke(method, params) {
      calls.push({ method, params });
      if (!(method in answers)) {
        return {
          ok: false,
          error: { code: "unknown_method", message: `Unknown method ${method}` },
        };
      }
      try {
        const answer = answers[method];
        const result: unknown =
          typeof answer === "function" ? await (answer as (p: unknown) => unknown)(params) : answer;
        return { ok: true, result };
      } catch (error) {
        if (!(error instanceof RpcError)) throw error;
        const { code, message, data } = error;
        return { ok: false, error: { code, message, ...(data !== undefined && { data }) } };
      }
    },
    fire: (method, params) => void calls.push({ method, params }),
    on(topic, listener) {
      const heard = listeners.get(topic) ?? new Set();
      listeners.set(topic, heard.add(listener));
      return () => heard.delete(listener);
    },
    pathForFile: (file) => file.name,
    emit: (topic, payload) => listeners.get(topic)?.forEach((listener) => listener(payload)),
  };
}

/** Puts a fake bridge on the page, in place of any earlier one. */
export function installFakeBridge(fixtures: Fixtures, platform?: string): FakeBridge {
  const bridge = fakeBridge(fixtures, platform);
  window.torvel = bridge;
  return bridge;
}

/** A promise to be settled by hand, so that a test decides which answer comes first. */
export function answerLater<T>(): { promise: Promise<T>; answer: (value: T) => void } {
  const { promise, resolve } = Promise.withResolvers<T>();
  return { promise, answer: resolve };
}
