/*
 * Checks partial refreshes of an index against a real one built in a temporary folder. Before each
 * test a full pull writes the mirror and the index there, and its hash is kept for a later pull. A
 * test then hands runBuildIndex a small model and the qualified names that changed, and reads the
 * outcome back through a fresh read connection. What is asserted is mostly what must survive:
 * order, file names, first-seen dates and untouched components.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { ACME_MODEL } from "../demo/sample-application.ts";
import { writeDs } from "../ds/write-document.ts";
import type { LiveFacts } from "../index/facts.ts";
import { getMeta, type IndexDatabase, openIndexForRead } from "../index/schema.ts";
import { type AppModel, emptyModel } from "../model/app-model.ts";
import type { PullPipelineResult } from "../pipeline/pull-records.ts";
import { runPullPipeline } from "../pipeline/pull.ts";
import { runBuildIndex } from "./build-index.ts";
import { defaultCoreDeps } from "./core-deps.ts";
import type { BuildIndexInput } from "./job-records.ts";

let root = "";
let indexDbPath = "";
const placeholderKey = "5e".repeat(32);

/** Orders and Customers, a form and a function whose names differ from others in one letter. */
const model: AppModel = (() => {
  const { forms, reports, workflows, functions } = structuredClone(ACME_MODEL);
  const [orders, customers] = ["Orders", "Customers"].map((name) =>
    forms.find(({ linkName }) => linkName === name)!,
  );
  const own = <T extends { form?: string }>(items: T[]) =>
    items.filter(({ form }) => form === "Orders");
  const log = functions.find(({ qname }) => qname === "Audit.Log")!;
  // Util.calc and util.Calc differ in case alone, as A_B and AxB differ in one character, so a
  // lookup that ignores case or treats the underscore as a wildcard would hit the wrong component.
  const twin = (qname: string, text: string) => {
    const [namespace = null, name = ""] = qname.split(".");
    const code = `void ${qname}()\n{\n\tinfo "${text}";\n}`;
    const signature = `void ${qname}()`;
    return { ...log, qname, namespace, name, code, signature, params: [], returnType: "void" };
  };
  return {
    ...emptyModel(),
    header: ACME_MODEL.header,
    forms: [
      { ...orders!, linkName: "A_B" },
      { ...customers!, linkName: "AxB" },
      orders!,
      customers!,
    ],
    reports: own(reports),
    workflows: own(workflows),
    functions: [twin("Util.calc", "first"), twin("util.Calc", "second"), log],
  };
})();

/**
 * The default is read at call time, so a later pull gets the hash that beforeEach stored. Null
 * doesn't trigger the default: it stands for having no earlier pull.
 */
function pullAgain(prevSha256: string | null = lastSha256): PullPipelineResult {
  return runPullPipeline(
    {
      source: { text: writeDs(model) },
      app: { dc: "eu", owner: "me", app: "shop" },
      workspaceId: "ws_1",
      mirrorDir: join(root, "mirror"),
      indexDbPath,
      prevSha256,
      strict: true,
      placeholderKey,
    },
    { progress: () => {} },
    defaultCoreDeps,
  );
}

let lastSha256 = "";
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "torvel-refresh-"));
  indexDbPath = join(root, ".torvel", "index.sqlite");
  lastSha256 = pullAgain(null).dsSha256;
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

/**
 * Whatever part leaves out stays empty in the model. A name in changed without a component in part
 * therefore counts as removed, while components that changed doesn't name are left alone.
 */
function refresh(part: Partial<AppModel>, changed: string[], git?: BuildIndexInput["git"]) {
  const base = { indexDbPath, workspaceId: "ws_1", placeholderKey, changed };
  const input = { ...base, ...(git && { git }) };
  return runBuildIndex({ ...input, model: { ...emptyModel(), ...part } }, defaultCoreDeps);
}

/**
 * Opening and closing around one question means no connection is left open when a refresh writes
 * or when the folder is deleted.
 */
function ask<T>(question: (db: IndexDatabase) => T): T {
  const db = openIndexForRead(indexDbPath);
  try {
    return question(db);
  } finally {
    db.close();
  }
}

/**
 * Sorting by ord makes a comparison of two lists check the places of the components as well as
 * their names.
 */
const liveNames = (db: IndexDatabase) =>
  db
    .prepare("SELECT qname FROM components WHERE deleted_at IS NULL ORDER BY ord")
    .pluck()
    .all() as string[];

test("refreshing a form takes its lost fields out and leaves all else", () => {
  const before = ask(liveNames);
  // The clone keeps splice from altering the model that the other tests share.
  const orders = structuredClone(model.forms.find(({ linkName }) => linkName === "A_B")!);
  const [lost] = orders.fields.splice(2, 1);
  refresh({ forms: [orders] }, ["form:A_B"]);
  const gone = before.filter((qname) => !ask(liveNames).includes(qname));
  // A prefix is compared because names nested under the lost field may go with it; the next
  // assertion makes sure that the field itself went.
  expect(gone.every((qname) => qname.startsWith(`field:A_B.${lost!.linkName}`))).toBe(true);
  expect(gone).toContain(`field:A_B.${lost!.linkName}`);
  // After a partial refresh the index no longer mirrors one particular export, so its hash is
  // emptied.
  expect(ask((db) => getMeta(db, "dsSha256"))).toBeNull();
});

test("a refreshed function keeps its file and its place, and can be searched for", () => {
  const before = ask(liveNames);
  const calc = structuredClone(model.functions[1]!);
  calc.code = calc.code.replace("second", "password = 'hunter2hunter2'; third");
  const stats = refresh({ functions: [calc] }, ["fn:util.Calc"]);
  // The count covers the whole index: one function was refreshed, yet all three are reported.
  expect(stats.functions).toBe(3);
  expect(ask(liveNames)).toEqual(before);
  const found = ask((db) =>
    db.prepare("SELECT qname, path FROM code_fts WHERE code_fts MATCH 'third'").all(),
  );
  // The refreshed model holds util.Calc alone, with no rival that would call for a ~2. The name
  // can only persist because the known files are read from the index first.
  expect(found).toEqual([{ qname: "fn:util.Calc", path: "mirror/functions/Util/Calc~2.deluge" }]);
  const first = ask((db) =>
    db.prepare("SELECT path FROM code_fts WHERE code_fts MATCH 'first'").pluck().all(),
  );
  expect(first).toContain("mirror/functions/Util/calc.deluge");
});

test("a function that is gone is remembered, and comes back with its first day", () => {
  const seen = (db: IndexDatabase) =>
    db
      .prepare("SELECT first_seen, deleted_at IS NULL AS live FROM components WHERE qname = ?")
      .get("fn:Audit.Log") as { first_seen: string; live: number };
  const before = ask(seen);
  refresh({}, ["fn:Audit.Log"]);
  // The row stays with its first_seen, and live turns from 1 to 0.
  expect(ask(seen)).toEqual({ ...before, live: 0 });
  expect(ask((db) => (getMeta(db, "liveFacts") as LiveFacts).functions)).not.toHaveProperty(
    "audit.log",
  );
  refresh({ functions: model.functions.slice(2) }, ["fn:Audit.Log"]);
  expect(ask(seen)).toEqual(before);
});

test("what was saved and then undone in Creator is undone here too", () => {
  const path = "mirror/functions/Audit/Log.deluge";
  const exported = readFileSync(join(root, path), "utf8");
  const saved = exported.replace("{", '{\n\tinfo "saved";');
  writeFileSync(join(root, path), saved);
  // runBuildIndex uses the folder and the paths but makes no commit; that is left to
  // runBuildIndexJob.
  const git = { repoDir: root, paths: [path], message: "Saved" };
  const functions = [{ ...model.functions[2]!, code: `${saved}\n` }];
  refresh({ functions }, ["fn:Audit.Log"], git);

  // The export is the same as in the first pull, but the index has moved on, so the file must
  // still be written back.
  const { changedPaths, facts, modified } = pullAgain();
  expect(changedPaths).toEqual([path]);
  expect(readFileSync(join(root, path), "utf8")).toBe(exported);
  expect(modified).toEqual(["fn:Audit.Log"]);
  expect(facts.join()).not.toContain("outside Torvel");
});

test("without an index there is nothing to refresh", () => {
  rmSync(indexDbPath);
  const attempt = () => refresh({}, ["fn:a"]);
  expect(attempt).toThrow("The index is missing or outdated; run a full sync to rebuild it");
  // Each toThrow runs the attempt again, so the refusal must also hold on a second try, after the
  // first has already opened the index for writing.
  expect(attempt).toThrow(expect.objectContaining({ code: "index_stale" }));
});
