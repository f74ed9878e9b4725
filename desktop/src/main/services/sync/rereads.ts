/**
 * Components that are read from Creator while it prepares an export. The export may be older than
 * they are, and must not undo them: the pipeline is told their texts.
 */
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import { parseFunctionText } from "@torvel/creator-core/apply/function-records";
import type { KeptReads } from "@torvel/creator-core/pipeline/pull-records";
import type { ServiceContext } from "../../core/service-context.ts";
import type { ActiveRun, RunLifeCycle } from "./run-life-cycle.ts";
import type { WorkspaceQueues } from "./workspace-queues.ts";

/** What the mirror holds of a component: its script, or those of its actions; null for none. */
type HeldText = string | string[] | null;

interface RecordedReads {
  ref: ComponentRef;
  /** Oldest first. */
  reads: { seq: number; before: HeldText; after: HeldText }[];
}

export type Rereads = ReturnType<typeof createRereads>;

export function createRereads(
  { services }: ServiceContext,
  runs: RunLifeCycle,
  queues: WorkspaceQueues,
) {
  /** Orders the requests for exports and the reads, whose clock times may be equal. */
  let seq = 0;
  /** By workspace, then by the component's kind and name in lower case. */
  const recorded = new Map<string, Map<string, RecordedReads>>();

  /** To be called when a run asks Creator for its export. */
  function exportAsked(entry: ActiveRun): void {
    entry.requestSeq = ++seq;
  }

  /** Runs a refresh of components in its turn; `settled` names those that it has really read. */
  function reread<T>(
    workspaceId: string,
    refs: readonly ComponentRef[],
    refresh: () => Promise<T>,
    settled: (result: T) => readonly ComponentRef[],
  ): Promise<T> {
    return queues.enqueue(workspaceId, async () => {
      const at = ++seq;
      const before = new Map(refs.map((ref) => [keyOf(ref), held(workspaceId, ref)]));
      const result = await refresh();
      const requests = [...runs.active.values()].flatMap(({ run, requestSeq }) =>
        run.workspaceId === workspaceId && run.phase === "downloading" ? (requestSeq ?? []) : [],
      );
      if (requests.length === 0) recorded.delete(workspaceId);
      if (!requests.some((request) => request < at)) return result;
      const components = recorded.get(workspaceId) ?? new Map<string, RecordedReads>();
      recorded.set(workspaceId, components);
      for (const ref of settled(result)) {
        const key = keyOf(ref);
        const reads = components.get(key)?.reads ?? [];
        reads.push({ seq: at, before: before.get(key) ?? null, after: held(workspaceId, ref) });
        components.set(key, { ref, reads });
      }
      return result;
    });
  }

  function held(workspaceId: string, ref: ComponentRef): HeldText {
    const mirror = services.get("mirror");
    if (ref.kind === "function") return mirror.functionSource(workspaceId, ref.name);
    const detail = mirror.getComponent(workspaceId, ref);
    if (!detail || !("ref" in detail)) return null;
    if (ref.kind === "page") return detail.pageScript?.code ?? null;
    return detail.scripts?.map(({ code }) => code) ?? null;
  }

  /** What was read after a run had asked for its export; null when there is nothing to keep. */
  function keptSince(workspaceId: string, since: number): KeptReads | null {
    const components = recorded.get(workspaceId);
    if (!components) return null;
    const texts: ReadTexts[] = [];
    for (const [key, { ref, reads }] of components) {
      const later = reads.filter((read) => read.seq > since);
      const latest = later.at(-1);
      if (latest) {
        components.set(key, { ref, reads: later });
        const all = later.flatMap(({ before, after }) => [before, after]);
        texts.push({ ref, latest: latest.after, older: all.slice(0, -1) });
      } else {
        components.delete(key);
      }
    }
    if (components.size === 0) recorded.delete(workspaceId);
    const forms = new Set(Object.keys(services.get("mirror").lintSchema(workspaceId).forms));
    const kept = toKeptReads(texts, forms);
    return Object.values(kept).some((list) => list.length > 0) ? kept : null;
  }

  return {
    exportAsked,
    reread,
    keptSince,
    forget: (workspaceId: string) => void recorded.delete(workspaceId),
  };
}

function keyOf({ kind, name }: ComponentRef): string {
  return `${kind}:${name}`.toLowerCase();
}

interface ReadTexts {
  ref: ComponentRef;
  latest: HeldText;
  older: HeldText[];
}

function toKeptReads(texts: readonly ReadTexts[], formNames: ReadonlySet<string>): KeptReads {
  const ofKind = (kind: ComponentRef["kind"]) => texts.filter(({ ref }) => ref.kind === kind);
  const scripts = (kind: "workflow" | "schedule") =>
    ofKind(kind).flatMap(({ ref, latest, older }) => {
      if (!Array.isArray(latest)) return [];
      return { linkName: ref.name, latest, older: older.filter((text) => Array.isArray(text)) };
    });
  return {
    functions: ofKind("function").flatMap(({ ref, latest, older }) => {
      if (Array.isArray(latest)) return [];
      const definition = latest === null ? null : parseFunctionText(latest, formNames);
      // A text that is no function can't take the exported one's place.
      if (latest !== null && !definition) return [];
      const texts = older.filter((text) => text === null || typeof text === "string");
      return { qname: ref.name, latest: definition, older: texts };
    }),
    workflows: scripts("workflow"),
    schedules: scripts("schedule"),
    pages: ofKind("page").flatMap(({ ref, latest, older }) => {
      if (typeof latest !== "string") return [];
      const texts = older.filter((text) => typeof text === "string");
      return { linkName: ref.name, latest, older: texts };
    }),
  };
}
