/** Mirrors for tests, made by real pulls. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { StoredWorkspace } from "@torvel/contracts/workspaces/workspace-record";
import { parseFunctionText } from "@torvel/creator-core/apply/function-records";
import { ACME_MODEL, ACME_OPS_APP } from "@torvel/creator-core/demo/sample-application";
import { writeDs } from "@torvel/creator-core/ds/write-document";
import { defaultCoreDeps } from "@torvel/creator-core/jobs/core-deps";
import { type AppModel, emptyModel } from "@torvel/creator-core/model/app-model";
import { runPullPipelineJob } from "@torvel/creator-core/pipeline/pull";
import { onTestFinished } from "vitest";
import {
  createTestContext,
  type TestContext,
  type TestContextOverrides,
} from "../../core/test-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import type { WorkspacePaths } from "../workspaces/workspace-folder.ts";
import type { WorkspacesService } from "../workspaces/workspaces-service.ts";
import { IndexHandle } from "./index-handle.ts";

/**
 * The pull and the test context share this id, so a pulled index belongs to the workspace that the
 * context knows.
 */
export const WORKSPACE_ID = "ws_000000000001";

/** Writes the application's mirror, index and history into a workspace folder. */
export async function pullInto(root: string, model: AppModel = ACME_MODEL): Promise<void> {
  // The target paths come from the same helper as the context's, so pulling into the `root` of
  // `createMirrorContext` fills the workspace that its services see.
  const { mirror, indexDb } = pathsIn(root);
  await runPullPipelineJob(
    {
      source: { text: writeDs(model) },
      app: ACME_OPS_APP,
      workspaceId: WORKSPACE_ID,
      mirrorDir: mirror,
      indexDbPath: indexDb,
      prevSha256: null,
      strict: false,
      placeholderKey: "5e".repeat(32),
      git: { repoDir: root, mode: "full", stageAll: false },
    },
    { progress: () => {} },
    defaultCoreDeps,
  );
}

/** Functions by their texts; an empty body will do. */
export function modelWith(functions: string[], rest: Partial<AppModel> = {}): AppModel {
  // Each text must parse, as the `!` checks nothing at run time. Every function gets a set of its
  // own, so none affects the next.
  const parsed = functions.map((code) => parseFunctionText(code, new Set())!);
  // `rest` is spread last and therefore wins, even over `functions` and `header`.
  return { ...emptyModel(), header: { displayName: "Test" }, functions: parsed, ...rest };
}

/**
 * Call it from within a running test, since the cleanup is registered with `onTestFinished`.
 * Vitest runs those hooks in reverse order, so the handle is closed before its folder is removed.
 */
export async function openPulled(model?: AppModel): Promise<{ root: string; handle: IndexHandle }> {
  const root = newFolder();
  await pullInto(root, model);
  // Opened only after the pull, which writes the index file.
  const handle = new IndexHandle(pathsIn(root).indexDb);
  onTestFinished(() => handle.close());
  return { root, handle };
}

/** A context with one workspace, whose folder is still empty. */
export function createMirrorContext(overrides?: TestContextOverrides): {
  ctx: TestContext;
  root: string;
} {
  const ctx = createTestContext(overrides);
  const root = newFolder();
  const workspace = { id: WORKSPACE_ID, app: ACME_OPS_APP, lastSync: null } as StoredWorkspace;
  // `require` and `paths` throw `not_found` for another id, while `get` answers null.
  const find = (id: string) => {
    if (id !== WORKSPACE_ID) throw new TorvelError("not_found", `Workspace ${id} not found`);
    return workspace;
  };
  // Only these three methods exist; code under test that calls another one fails with a TypeError.
  const workspaces: Partial<WorkspacesService> = {
    get: (id) => (id === WORKSPACE_ID ? workspace : null),
    require: find,
    // `find` is called for its throw; the workspace it returns is truthy, so the expression gives
    // `root`.
    paths: (id) => pathsIn(find(id) && root),
  };
  ctx.services.provide("workspaces", workspaces as WorkspacesService);
  return { ctx, root };
}

/**
 * Only computes the paths and creates nothing on disk.
 */
function pathsIn(root: string): WorkspacePaths {
  const dotTorvel = join(root, ".torvel");
  return {
    root,
    mirror: join(root, "mirror"),
    features: join(root, "features"),
    dotTorvel,
    indexDb: join(dotTorvel, "index.sqlite"),
  };
}

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "torvel-mirror-"));
  // Registered right after the folder is made, so it is removed even if the test fails later.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}
