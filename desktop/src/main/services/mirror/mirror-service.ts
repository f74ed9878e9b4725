/**
 * The main process's one reader of the workspaces' mirrors. It lets go of an index before a job
 * writes it anew, and tells what changed when it reads it again. While a workspace has no index,
 * every question has an empty answer.
 */
import type { AppRef } from "@torvel/contracts/creator/app-ref";
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import type {
  ComponentDetail,
  ComponentHistoryEntry,
} from "@torvel/contracts/mirror/component-detail";
import type { CallGraph, PlanGraph } from "@torvel/contracts/mirror/component-graphs";
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import type { DriftItem } from "@torvel/contracts/mirror/drift-item";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type {
  GrepHit,
  MentionSuggestion,
  SearchHit,
  UsageHit,
} from "@torvel/contracts/mirror/search-results";
import type { MirrorLintDiagnostic, PlanGraphInput } from "@torvel/contracts/rpc/areas/mirror";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import type { LintSchema } from "@torvel/creator-core/deluge/lint/diagnostic";
import type { CodeQuery } from "@torvel/creator-core/index/code-search";
import { type AppIndex, type LiveFacts, noLiveFacts } from "@torvel/creator-core/index/facts";
import type { ReachSummary } from "@torvel/creator-core/index/reach-rows";
import type { EntryPoints, GraphEdge } from "@torvel/creator-core/index/reachability";
import type { BuildIndexInput } from "@torvel/creator-core/jobs/job-records";
import type { AppModel, DsHeader } from "@torvel/creator-core/model/app-model";
import { readTextWithin } from "@torvel/creator-core/pipeline/mirror-write";
import type { ServiceContext } from "../../core/service-context.ts";
import { setInternal } from "../../core/service-internals.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { type CallDirection, callGraph } from "./call-graph.ts";
import { grep } from "./code-search.ts";
import { getComponent } from "./component-detail.ts";
import { historyOf } from "./component-history.ts";
import { search, type SearchOptions } from "./component-search.ts";
import { buildTree } from "./component-tree.ts";
import { drift } from "./feature-drift.ts";
import { type IndexHandle, normalizeQname, type ReachRow } from "./index-handle.ts";
import { type MentionOptions, mentions } from "./mentions.ts";
import { allLint, lintOf, lintText } from "./mirror-lint.ts";
import { createOpenIndexes } from "./open-indexes.ts";
import { planGraph } from "./plan-graph.ts";
import { createStoredModels } from "./stored-model.ts";
import { type UsageMode, whoUses } from "./usages.ts";

export interface IndexInfo {
  exists: boolean;
  schemaVersion: number | null;
  parserVersion: string | null;
  writerVersion: number | null;
}

/** For the services that write the mirror and the workspaces' folders. */
export interface MirrorInternals {
  /** Lets go of the workspace's index file, so that it can be moved or deleted. */
  close(workspaceId: string): void;
  indexInfo(workspaceId: string): IndexInfo;
  /** The application's header as of the last pull. */
  header(workspaceId: string): DsHeader | null;
  /** As `reindex`; then commits files that the caller wrote. */
  reindexAndCommit(
    workspaceId: string,
    model: AppModel,
    changed: string[],
    git: NonNullable<BuildIndexInput["git"]>,
  ): Promise<IndexStats>;
  patchModel(workspaceId: string, patch: (model: AppModel) => void): Promise<void>;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    mirror: MirrorService;
  }
}

declare module "../../core/service-internals.ts" {
  interface InternalMap {
    mirror: MirrorInternals;
  }
}

export interface LintRequest {
  qname?: string;
  code?: string;
  featureId?: string;
  componentId?: string;
}

export interface ReachReport {
  meta: ReachSummary | null;
  ui: EntryPoints | null;
  indexedAt: string | null;
  /** Fields have none. */
  rows: ReachRow[];
}

export type WorkspaceFacts = LiveFacts & Pick<Workspace, "app" | "environmentsEnabled">;

export interface AppIndexInput extends Omit<AppIndex, "header"> {
  /** Changes with every export that was pulled. */
  snapshotId: string;
  app: AppIndex["header"] & AppRef;
}

export type MirrorService = ReturnType<typeof createMirrorService>;

export function createMirrorService(ctx: ServiceContext) {
  const { services, workers, bus } = ctx;
  const indexes = createOpenIndexes(ctx);
  const models = createStoredModels(ctx);
  const { handleOf } = indexes;
  /** By workspace: the time of the last write whose changes were announced. */
  const announcedWrites = new Map<string, string>();
  const trees = new WeakMap<IndexHandle, Promise<TreeNode[]>>();

  function close(workspaceId: string): void {
    indexes.close(workspaceId);
    models.forget(workspaceId);
    if (!services.get("workspaces").get(workspaceId)) announcedWrites.delete(workspaceId);
  }

  function stats(workspaceId: string): IndexStats | null {
    const stored = handleOf(workspaceId)?.meta("stats");
    if (!stored) return null;
    const syncedAt = services.get("workspaces").get(workspaceId)?.lastSync?.at;
    return syncedAt === undefined ? stored : { ...stored, syncedAt };
  }

  /** To be called after each write of the index. What a write changed is announced once. */
  async function reopen(workspaceId: string): Promise<IndexStats | null> {
    close(workspaceId);
    const current = stats(workspaceId);
    const write = handleOf(workspaceId)?.meta("lastDelta");
    const isNew = write && write.at !== announcedWrites.get(workspaceId);
    if (write) announcedWrites.set(workspaceId, write.at);
    const changedQnames = isNew ? write.changed : [];
    bus.emit("mirror.changed", { workspaceId, stats: current, changedQnames });
    return current;
  }

  async function writeIndex(
    workspaceId: string,
    model: AppModel,
    changed: BuildIndexInput["changed"],
    git?: BuildIndexInput["git"],
  ): Promise<IndexStats> {
    const { indexDb } = services.get("workspaces").paths(workspaceId);
    const placeholderKey = await services.get("secrets").indexPlaceholderKey();
    close(workspaceId);
    const input: BuildIndexInput = {
      indexDbPath: indexDb,
      workspaceId,
      model,
      changed,
      placeholderKey,
      ...(git && { git }),
    };
    const written = await workers.run<IndexStats>("buildIndex", input);
    return (await reopen(workspaceId)) ?? written;
  }

  async function tree(workspaceId: string): Promise<TreeNode[]> {
    const handle = handleOf(workspaceId);
    if (!handle) return [];
    const known = trees.get(handle) ?? buildTree(handle);
    trees.set(handle, known);
    try {
      return await known;
    } catch (error) {
      trees.delete(handle);
      // The index was written anew while it was read.
      if (!handle.isOpen) return tree(workspaceId);
      throw error;
    }
  }

  function readMirrorFile(workspaceId: string, path: string): string | null {
    const { root } = services.get("workspaces").paths(workspaceId);
    return readTextWithin(root, path)?.replace(/\n$/, "") ?? null;
  }

  const internals: MirrorInternals = {
    close,
    indexInfo(workspaceId) {
      const handle = handleOf(workspaceId);
      return {
        exists: handle !== null,
        schemaVersion: handle?.meta("schemaVersion") ?? null,
        parserVersion: handle?.meta("parserVersion") ?? null,
        writerVersion: handle?.meta("writerVersion") ?? null,
      };
    },
    header: (workspaceId) => handleOf(workspaceId)?.meta("header") ?? null,
    reindexAndCommit: writeIndex,
    patchModel: models.patchModel,
  };
  setInternal(ctx, "mirror", internals);

  return {
    /** Null while the workspace has no index. */
    stats,
    reopen,
    /** The model may hold the changed components only. */
    reindex: (workspaceId: string, model: AppModel, changed: BuildIndexInput["changed"]) =>
      writeIndex(workspaceId, model, changed),
    model: models.model,
    tree,

    search(workspaceId: string, query: string, options?: SearchOptions): SearchHit[] {
      const handle = handleOf(workspaceId);
      return handle ? search(handle, query, options) : [];
    },

    async grep(
      workspaceId: string,
      pattern: string,
      options?: Omit<CodeQuery, "pattern">,
    ): Promise<GrepHit[]> {
      const handle = handleOf(workspaceId);
      return handle ? grep(ctx, handle, { pattern, ...options }) : [];
    },

    getComponent(workspaceId: string, ref: ComponentRef): ComponentDetail | null {
      const handle = handleOf(workspaceId);
      return handle && getComponent(handle, ref, (path) => readMirrorFile(workspaceId, path));
    },

    /** Takes a qualified name or a function's own name. */
    functionSource(workspaceId: string, name: string): string | null {
      const path = handleOf(workspaceId)?.row(normalizeQname(name))?.path;
      return path ? readMirrorFile(workspaceId, path) : null;
    },

    callGraph(
      workspaceId: string,
      name: string,
      direction?: CallDirection,
      depth?: number,
    ): CallGraph {
      return callGraph(handleOf(workspaceId), name, direction, depth);
    },

    planGraph({ workspaceId, ...input }: PlanGraphInput): PlanGraph {
      return planGraph(handleOf(workspaceId), input, stats(workspaceId)?.syncedAt);
    },

    whoUses(workspaceId: string, form: string, field?: string, mode?: UsageMode): UsageHit[] {
      const handle = handleOf(workspaceId);
      return handle ? whoUses(handle, form, field, mode) : [];
    },

    async mentions(
      workspaceId: string,
      query: string,
      options?: MentionOptions,
    ): Promise<MentionSuggestion[]> {
      return mentions(ctx, handleOf(workspaceId), workspaceId, query, options);
    },

    /** A text, one component or, without either, the whole application. */
    async lint(
      workspaceId: string,
      { qname, code, featureId, componentId }: LintRequest = {},
    ): Promise<MirrorLintDiagnostic[]> {
      const handle = handleOf(workspaceId);
      if (code !== undefined && featureId) {
        const features = services.get("features");
        if (features.get(featureId)?.workspaceId !== workspaceId) {
          throw new TorvelError("invalid_params", "That feature belongs to another workspace.");
        }
        return features.lintDraft(featureId, componentId ?? null, code);
      }
      if (code !== undefined) return lintText(handle, code);
      if (!handle) return [];
      return qname ? lintOf(handle, qname) : allLint(handle);
    },

    /** The component's states in the workspace's git history, newest first. */
    async history(workspaceId: string, ref: ComponentRef): Promise<ComponentHistoryEntry[]> {
      const path = handleOf(workspaceId)?.rowFor(ref)?.path;
      return path ? historyOf(services.get("workspaces").paths(workspaceId).root, path) : [];
    },

    drift(workspaceId: string): DriftItem[] {
      const handle = handleOf(workspaceId);
      return handle ? drift(ctx, handle, workspaceId) : [];
    },

    /** Which components run, and what starts them; null while there is no index. */
    reach(workspaceId: string): ReachReport | null {
      const handle = handleOf(workspaceId);
      return (
        handle && {
          meta: handle.meta("reach"),
          ui: handle.meta("entryPoints"),
          indexedAt: handle.meta("indexedAt"),
          rows: handle.reachRows(),
        }
      );
    },

    /** The graph behind `reach`: what snippets and fields do counts as their owner's. */
    async reachEdges(workspaceId: string): Promise<GraphEdge[]> {
      const { readReachEdges } = await import("@torvel/creator-core/index/reach-rows");
      const handle = handleOf(workspaceId);
      return handle ? readReachEdges(handle.db) : [];
    },

    /** Qualified names of the components that hold credentials. */
    secretQnames(workspaceId: string): string[] {
      const rows = handleOf(workspaceId)?.stmt("SELECT DISTINCT qname FROM secrets ORDER BY 1");
      return ((rows?.all() ?? []) as { qname: string }[]).map(({ qname }) => qname);
    },

    lintSchema: (workspaceId: string): LintSchema =>
      handleOf(workspaceId)?.meta("lintSchema") ?? { forms: {}, functions: {} },

    /** What changes are checked against after they were made in Creator. */
    liveFacts(workspaceId: string): WorkspaceFacts {
      const { app, environmentsEnabled } = services.get("workspaces").require(workspaceId);
      const facts = handleOf(workspaceId)?.meta("liveFacts") ?? noLiveFacts();
      return { ...facts, app, environmentsEnabled };
    },

    /** What the agent is told of the application at the start; null while there is no index. */
    appIndexInput(workspaceId: string): AppIndexInput | null {
      const { app, displayName, lastSync } = services.get("workspaces").require(workspaceId);
      const handle = handleOf(workspaceId);
      const stored = handle?.meta("appIndex");
      if (!handle || !stored) return null;
      const { header, ...rest } = stored;
      return {
        snapshotId: handle.meta("dsSha256") ?? lastSync?.dsSha256 ?? "unsynced",
        app: { ...header, displayName: displayName || header.displayName, ...app },
        ...rest,
      };
    },

    /** Equal for equal code, whatever its layout. */
    contentHash(workspaceId: string, ref: ComponentRef): string | null {
      return handleOf(workspaceId)?.rowFor(ref)?.contentHash ?? null;
    },
  };
}
