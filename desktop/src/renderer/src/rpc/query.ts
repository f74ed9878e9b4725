/**
 * Reads of screens, in one cache: components that ask the same share one request and one answer.
 * An entry lives as long as a component holds it.
 */
import type { EventTopic } from "@torvel/contracts/event-topics";
import type { RpcInput, RpcMethod, RpcResult } from "@torvel/contracts/rpc/rpc-param-schemas";
import { useCallback, useEffect, useEffectEvent, useId, useState } from "react";
import { onTopic, RpcError, rpcInvoke } from "./client.ts";

interface Published {
  hasData: boolean;
  data: unknown;
  error: Error | null;
  loading: boolean;
}

interface Entry extends Published {
  stale: boolean;
  /** Counts requests: only the newest one's answer is taken. */
  newest: number;
  holders: number;
  watchers: Set<() => void>;
}

export interface QueryOptions {
  enabled?: boolean;
  /** Names the read in place of its parameters; such a read isn't shared. */
  key?: string;
  /** The read is repeated whenever one of these topics arrives. */
  refetchOn?: readonly EventTopic[];
}

export interface QueryResult<T> {
  /**
   * While other parameters load, the answer for the earlier ones stays in view. Where that would show
   * one subject under another's name, give the component its subject as `key`.
   */
  data: T | undefined;
  error: Error | null;
  loading: boolean;
  refetch: () => void;
}

const IDLE: Published = { hasData: false, data: undefined, error: null, loading: false };
const WAITING: Published = { ...IDLE, loading: true };
const entries = new Map<string, Entry>();

export function useRpcQuery<M extends RpcMethod>(
  method: M,
  params?: RpcInput<M>,
  { enabled = true, key, refetchOn = [] }: QueryOptions = {},
): QueryResult<RpcResult<M>> {
  const instance = useId();
  const cacheKey =
    key === undefined
      ? `${method} ${JSON.stringify(params ?? null)}`
      : `${method} ${instance} ${key}`;
  const [shown, setShown] = useState({ cacheKey, enabled, published: enabled ? WAITING : IDLE });

  const fetchNow = useEffectEvent((entry: Entry) => fetchEntry(entry, method, params));

  useEffect(() => {
    const entry = hold(cacheKey);
    const publish = () => {
      setShown((before) => {
        const published = visible(entry, before.published);
        const same =
          before.cacheKey === cacheKey &&
          before.enabled === enabled &&
          before.published.data === published.data &&
          before.published.error === published.error &&
          before.published.loading === published.loading;
        return same ? before : { cacheKey, enabled, published };
      });
    };
    entry.watchers.add(publish);
    if (enabled && !entry.loading && (!entry.hasData || entry.stale)) void fetchNow(entry);
    publish();
    return () => {
      entry.watchers.delete(publish);
      release(cacheKey, entry);
    };
  }, [cacheKey, enabled]);

  const refetch = useCallback(() => {
    const entry = entries.get(cacheKey);
    if (entry) void fetchEntry(entry, method, params);
    // The cache key stands for the method and its parameters.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [cacheKey]);

  const topics = refetchOn.join("|");
  useEffect(() => {
    if (!enabled || topics === "") return;
    const ends = topics.split("|").map((topic) => onTopic(topic as EventTopic, refetch));
    return () => ends.forEach((end) => end());
  }, [enabled, topics, refetch]);

  // Between a change of key and its effect the old answer must not pass for the new one's.
  const current = shown.cacheKey === cacheKey && shown.enabled === enabled;
  const { data, error, loading } = current
    ? shown.published
    : { ...shown.published, error: null, loading: enabled };
  return { data: data as RpcResult<M> | undefined, error, loading, refetch };
}

/** The previous answer stays in view while the next one is on its way, unless its subject is gone. */
function visible(entry: Entry, before: Published): Published {
  const { hasData, data, error, loading } = entry;
  if (hasData) return { hasData, data, error, loading };
  if (isGone(error)) return { ...IDLE, error, loading };
  return { hasData: before.hasData, data: before.data, error, loading };
}

function isGone(error: Error | null): boolean {
  return error instanceof RpcError && error.code === "not_found";
}

function hold(cacheKey: string): Entry {
  let entry = entries.get(cacheKey);
  if (!entry) {
    entry = { ...IDLE, stale: false, newest: 0, holders: 0, watchers: new Set() };
    entries.set(cacheKey, entry);
  }
  entry.holders++;
  return entry;
}

function release(cacheKey: string, entry: Entry): void {
  entry.holders--;
  // A component that takes the entry over in the same update still finds it.
  queueMicrotask(() => {
    if (entry.holders === 0 && entries.get(cacheKey) === entry) entries.delete(cacheKey);
  });
}

async function fetchEntry<M extends RpcMethod>(
  entry: Entry,
  method: M,
  params: RpcInput<M> | undefined,
): Promise<void> {
  const turn = ++entry.newest;
  update(entry, { loading: true, stale: true });
  try {
    const data = await rpcInvoke(method, ...([params] as never));
    if (turn !== entry.newest) return;
    update(entry, { hasData: true, data, error: null, loading: false, stale: false });
  } catch (caught) {
    if (turn !== entry.newest) return;
    const error = caught instanceof Error ? caught : new Error(String(caught));
    if (isGone(error)) update(entry, { hasData: false, data: undefined });
    update(entry, { error, loading: false });
  }
}

function update(entry: Entry, change: Partial<Entry>): void {
  Object.assign(entry, change);
  for (const watcher of entry.watchers) watcher();
}
