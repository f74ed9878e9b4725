/**
 * The vocabulary of the window: every method it may call, with the schema of its parameters and
 * the type of its answer. Each area has its own file; this one only merges them.
 */
import type * as v from "valibot";
import { appParams, type AppResults } from "./areas/app.ts";
import { changesParams, type ChangesResults } from "./areas/changes.ts";
import { checkpointsParams, type CheckpointsResults } from "./areas/checkpoints.ts";
import { connectParams, type ConnectResults } from "./areas/connect.ts";
import { creatorViewParams, type CreatorViewResults } from "./areas/creator-view.ts";
import { demoParams, type DemoResults } from "./areas/demo.ts";
import { diagnosticsParams, type DiagnosticsResults } from "./areas/diagnostics.ts";
import { extensionParams, type ExtensionResults } from "./areas/extension.ts";
import { featuresParams, type FeaturesResults } from "./areas/features.ts";
import { githubParams, type GithubResults } from "./areas/github.ts";
import { intelParams, type IntelResults } from "./areas/intel.ts";
import { journalParams, type JournalResults } from "./areas/journal.ts";
import { knowledgeParams, type KnowledgeResults } from "./areas/knowledge.ts";
import { mcpParams, type McpResults } from "./areas/mcp.ts";
import { mirrorParams, type MirrorResults } from "./areas/mirror.ts";
import { modelsParams, type ModelsResults } from "./areas/models.ts";
import { presenceParams, type PresenceResults } from "./areas/presence.ts";
import { providersParams, type ProvidersResults } from "./areas/providers.ts";
import { pushParams, type PushResults } from "./areas/push.ts";
import { recoveryParams, type RecoveryResults } from "./areas/recovery.ts";
import { reviewParams, type ReviewResults } from "./areas/review.ts";
import { scheduledRunsParams, type ScheduledRunsResults } from "./areas/scheduled-runs.ts";
import { settingsParams, type SettingsResults } from "./areas/settings.ts";
import { shipParams, type ShipResults } from "./areas/ship.ts";
import { syncParams, type SyncResults } from "./areas/sync.ts";
import { tasksParams, type TasksResults } from "./areas/tasks.ts";
import { testParams, type TestResults } from "./areas/test.ts";
import { threadsParams, type ThreadsResults } from "./areas/threads.ts";
import { transferParams, type TransferResults } from "./areas/transfer.ts";
import { updatesParams, type UpdatesResults } from "./areas/updates.ts";
import { usageParams, type UsageResults } from "./areas/usage.ts";
import { workspacesParams, type WorkspacesResults } from "./areas/workspaces.ts";
import { zohoParams, type ZohoResults } from "./areas/zoho.ts";

/**
 * The keys exist at run time and serve as the list of methods, so an area whose record isn't
 * spread here can't be called. Two areas must not use the same key: the later spread would
 * silently replace the earlier schema. The area prefix in the names, such as `usage.` or `zoho.`,
 * keeps them apart. A new area needs its parameters here and its results in the type below.
 */
export const rpcParamSchemas = {
  ...appParams,
  ...changesParams,
  ...checkpointsParams,
  ...connectParams,
  ...creatorViewParams,
  ...demoParams,
  ...diagnosticsParams,
  ...extensionParams,
  ...featuresParams,
  ...githubParams,
  ...intelParams,
  ...journalParams,
  ...knowledgeParams,
  ...mcpParams,
  ...mirrorParams,
  ...modelsParams,
  ...presenceParams,
  ...providersParams,
  ...pushParams,
  ...recoveryParams,
  ...reviewParams,
  ...scheduledRunsParams,
  ...settingsParams,
  ...shipParams,
  ...syncParams,
  ...tasksParams,
  ...testParams,
  ...threadsParams,
  ...transferParams,
  ...updatesParams,
  ...usageParams,
  ...workspacesParams,
  ...zohoParams,
};

/**
 * An intersection has the keys of all its members, which makes this one lookup table from method
 * to answer. It exists for the type checker alone. Nothing forces a method to appear in it:
 * leaving out an area's interface causes no error here, its answers just become `unknown`.
 */
type Results = AppResults &
  ChangesResults &
  CheckpointsResults &
  ConnectResults &
  CreatorViewResults &
  DemoResults &
  DiagnosticsResults &
  ExtensionResults &
  FeaturesResults &
  GithubResults &
  IntelResults &
  JournalResults &
  KnowledgeResults &
  McpResults &
  MirrorResults &
  ModelsResults &
  PresenceResults &
  ProvidersResults &
  PushResults &
  RecoveryResults &
  ReviewResults &
  ScheduledRunsResults &
  SettingsResults &
  ShipResults &
  SyncResults &
  TasksResults &
  TestResults &
  ThreadsResults &
  TransferResults &
  UpdatesResults &
  UsageResults &
  WorkspacesResults &
  ZohoResults;

/**
 * Derived from the record, so a name is a method exactly when it has a schema. Code that lists
 * methods, such as the set in fire-and-forget.ts, stops compiling when it names one that was
 * removed or misspelt.
 */
export type RpcMethod = keyof typeof rpcParamSchemas;
/** What a caller passes. */
export type RpcInput<M extends RpcMethod> = v.InferInput<(typeof rpcParamSchemas)[M]>;
/** What the handler gets: validated, defaults filled in. */
export type RpcParams<M extends RpcMethod> = v.InferOutput<(typeof rpcParamSchemas)[M]>;
/**
 * `RpcResult<"workspaces.list">` finds its key and gives `Workspace[]`. `RpcResult<"zoho.status">`
 * finds none, because `ZohoResults` is empty, and gives `unknown`, so the caller has to narrow it
 * before use. For a union of methods the answer is worked out method by method and joined; a
 * single untyped method in the union therefore makes the whole answer `unknown`.
 */
export type RpcResult<M extends RpcMethod> = M extends keyof Results ? Results[M] : unknown;
