/*
 * Runs the recovery store against real files in a new temporary folder per test, with the readable
 * fake sealing from the helper. A restart is played by opening a second store on the same root,
 * which starts with nothing in memory and has to learn everything from the disk. Locks and ages
 * are steered through a replaced judge, so that processes can die and a week can pass at once. The
 * last test starts a real process and kills it in the middle of its writing.
 */
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { pathToFileURL } from "node:url";
import type { RecoveryItem } from "@torvel/contracts/rpc/areas/recovery";
import { afterEach, beforeEach, expect, test } from "vitest";
import { RECOVERY_MAX_AGE_MS, RECOVERY_MAX_BYTES } from "./recovery-store.ts";
import { copy, openStore, WORKSPACE_ID } from "./test-copies.ts";

const KEY = "fn:Orders.Check";
const OK = { ok: true };

let root = "";
let folder = "";
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "torvel-recovery-"));
  folder = join(root, ".torvel", "edits", "recovery", WORKSPACE_ID);
  mkdirSync(join(root, ".torvel"));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

/**
 * Looks at the copies alone: floor files end in `.floor`, and they stay behind when the copies of
 * a key are dropped.
 */
const copies = () => readdirSync(folder).filter((name) => name.endsWith(".json"));

test("what was saved or discarded never comes back, not even after a restart", async () => {
  let store = openStore(root);
  expect(await store.put(copy(4, "four, hunter2", { session: "a" }))).toMatchObject(OK);
  expect(await store.put(copy(5, "five", { session: "a" }))).toMatchObject(OK);
  // The same revision may be written again, because only a lower one is stale. That is why 5
  // passes twice and 4 is refused right after.
  expect(await store.put(copy(5, "five again", { session: "a" }))).toMatchObject(OK);
  expect(await store.put(copy(4, "late", { session: "a" }))).toEqual({
    ok: false,
    reason: "stale",
  });
  // Revisions are compared within one session only, so revision 1 of session b is not older than
  // revision 5 of session a.
  expect(await store.put(copy(1, "another editor", { session: "b" }))).toMatchObject(OK);
  expect(await store.put(copy(6, "six", { session: "a" }))).toMatchObject(OK);

  const dropped = { key: KEY, revision: 5, session: "a" };
  expect(await store.drop(WORKSPACE_ID, dropped)).toEqual({ ok: true, kept: 6 });
  // The new store remembers nothing, so its refusal of revision 5 has to come from the files that
  // the first one left.
  store = openStore(root);
  expect(await store.put(copy(5, "old", { session: "a" }))).toMatchObject({ reason: "stale" });
  const listed = (await store.list(WORKSPACE_ID)) as RecoveryItem[];
  expect(listed.map(({ session, revision }) => [session, revision]).sort()).toEqual([
    ["a", 6],
    ["b", 1],
  ]);
  expect(await store.get(WORKSPACE_ID, KEY)).toMatchObject({ text: "six", fallback: false });

  await store.drop(WORKSPACE_ID, { ...dropped, revision: 6 });
  await store.drop(WORKSPACE_ID, { key: KEY, revision: 1, session: "b" });
  expect(await store.list(WORKSPACE_ID)).toEqual([]);
  expect(await store.get(WORKSPACE_ID, KEY)).toEqual({ ok: false, reason: "absent" });
  expect(copies()).toEqual([]);
});

test("an older copy stands in for one that can't be used", async () => {
  await openStore(root).put(copy(1, "one, hunter2"));
  // These keys open what they sealed, so the copy passes its own proof when it is written. The
  // default keys answer null for the prefix `key2:`, which makes the same copy useless to the next
  // store.
  const otherKeys = {
    seal: async (text: string) => `key2:${text}`,
    open: async (s: string) => s.slice(5),
  };
  await openStore(root, otherKeys).put(copy(2, "two"));
  const store = openStore(root);
  // Copy 2 does not open, so copy 1 is offered. `latest` still says 2, because the revision can be
  // read without the keys.
  expect(await store.get(WORKSPACE_ID, KEY)).toMatchObject({
    text: "one, TORVEL_SECRET_0a1b2c3d",
    latest: 2,
    seq: 1,
    highestSeq: 2,
    fallback: true,
  });
  const listed = await store.list(WORKSPACE_ID);
  expect(listed).toContainEqual(expect.objectContaining({ damaged: true }));
  expect(listed).toContainEqual(expect.objectContaining({ key: KEY, revision: 1 }));

  // Locked keys are not damage: the list still shows revision 2 from what is readable around the
  // sealed text, while `get` needs the text and has to refuse.
  const locked = openStore(root, {
    open: async () => {
      throw new Error("locked");
    },
  });
  expect(await locked.list(WORKSPACE_ID)).toContainEqual(expect.objectContaining({ revision: 2 }));
  expect(await locked.get(WORKSPACE_ID, KEY)).toEqual({ ok: false, reason: "unavailable" });

  for (const name of copies()) writeFileSync(join(folder, name), "{");
  expect(await store.get(WORKSPACE_ID, KEY)).toEqual({ ok: false, reason: "damaged" });
});

test("a copy counts only when it reads back", async () => {
  const store = openStore(root, { open: async () => "something else" });
  // The file is written before it is read back, so the empty folder afterwards shows that the
  // unproven copy was removed.
  expect(await store.put(copy(1, "one"))).toEqual({ ok: false, reason: "unavailable" });
  expect(copies()).toEqual([]);
  const without = openStore(root, { seal: async () => null });
  expect(await without.put(copy(1, "one"))).toEqual({ ok: false, reason: "no_secure_storage" });
});

test("two processes never own one folder", async () => {
  // Both stores ask this set who is running, so deleting a number from it is the death of that
  // process.
  const alive = new Set([1001, 1002]);
  const judgeOf = (pid: number) => ({
    judge: {
      pid,
      processes: {
        boot: async () => "boot",
        start: async (id: number) => `start of ${id}`,
        isAlive: (id: number) => alive.has(id),
      },
    },
  });
  const first = openStore(root, judgeOf(1001));
  const second = openStore(root, judgeOf(1002));
  // Both start before either holds the lock; which one wins is left open, and the lines below work
  // for both outcomes.
  const results = await Promise.all([first.put(copy(1, "one")), second.put(copy(1, "one"))]);
  expect(results.filter(({ ok }) => ok)).toHaveLength(1);
  expect(results).toContainEqual({ ok: false, reason: "unavailable", why: "other_process" });

  const [winner, loser] = results[0].ok ? [1001, second] : [1002, first];
  expect(await loser.removeWorkspace(WORKSPACE_ID, folder)).toBe(false);
  alive.delete(winner);
  // The winner is dead now, so the loser may take over the lock, and its revision 2 is newer than
  // the copy it finds there.
  expect(await loser.put(copy(2, "two"))).toMatchObject(OK);
  expect(await loser.get(WORKSPACE_ID, KEY)).toMatchObject({ text: "two" });
  // The path has to end in the workspace's own folder name, otherwise nothing is deleted, not even
  // by the owner of the lock.
  expect(await loser.removeWorkspace(WORKSPACE_ID, join(root, ".torvel"))).toBe(false);
  expect(await loser.removeWorkspace(WORKSPACE_ID, folder)).toBe(true);
  expect(readdirSync(join(root, ".torvel", "edits", "recovery"))).toEqual([]);
});

test("a full folder takes no more, and old copies make room", async () => {
  let now = Date.now();
  const judge = { now: () => now };
  await openStore(root, { judge }).put(copy(1, "one"));
  // The name has the form of a copy, a digest and a number, so that the store counts this file in
  // its budget.
  const large = join(folder, `${"0".repeat(64)}.2.json`);
  writeFileSync(large, "");
  // Stretches the empty file to the full budget, so that a new copy of whatever size is too much.
  truncateSync(large, RECOVERY_MAX_BYTES);

  // Sizes are measured when a store takes the folder, so a new store is needed to notice the large
  // file.
  const store = openStore(root, { judge });
  expect(await store.put(copy(2, "two"))).toMatchObject({ why: "budget" });
  expect(await store.sweep(WORKSPACE_ID)).toBe(0);
  // The files carry the real time of their writing, slightly after `now` was read; the extra
  // second makes sure that they are past the limit.
  now += RECOVERY_MAX_AGE_MS + 1000;
  expect(await store.sweep(WORKSPACE_ID)).toBe(2);
  expect(await store.put(copy(2, "two"))).toMatchObject(OK);
});

test("every confirmed copy opens after the writing process was killed", async () => {
  const module = pathToFileURL(join(import.meta.dirname, "test-copies.ts")).href;
  // `JSON.stringify` turns the paths into valid string literals, also where they contain
  // backslashes or quotes.
  const script = `
    const { openStore, copy } = await import(${JSON.stringify(module)});
    const store = openStore(${JSON.stringify(root)});
    for (let revision = 1; ; revision++) {
      const { ok } = await store.put(copy(revision, "text " + revision, { key: "k" + revision }));
      if (ok) console.log(revision);
    }`;
  const child = spawn(process.execPath, ["--input-type=module", "-e", script], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const confirmed: number[] = [];
  for await (const line of createInterface(child.stdout)) {
    confirmed.push(Number(line));
    // Lines that were already in the pipe still arrive after the kill, so more than twenty may be
    // confirmed, and each of them has to open.
    if (confirmed.length === 20) child.kill("SIGKILL");
  }
  const store = openStore(root);
  expect(confirmed.length).toBeGreaterThanOrEqual(20);
  for (const revision of confirmed) {
    const found = await store.get(WORKSPACE_ID, `k${revision}`);
    expect(found).toMatchObject({ text: `text ${revision}` });
  }
  // The killed process could not give its lock back, so this also shows that a dead owner's lock
  // is taken over.
  expect(await store.put(copy(1, "the next process writes on"))).toMatchObject(OK);
});
