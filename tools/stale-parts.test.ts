/*
 * Runs buildStale against real files: each test gets a new temporary folder with one source and a
 * part whose build copies the source's text into its entry. The returned names show whether a
 * build ran, while tests edit the source or swap `part.build` between calls.
 */
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { buildStale } from "./stale-parts.ts";
import type { Part } from "./stale-parts.ts";

let folder: string;
let source: string;
let part: Part;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "torvel-build-"));
  source = join(folder, "source.ts");
  writeFileSync(source, "1");
  part = {
    name: "main",
    sources: [source],
    entry: join(folder, "out/main.js"),
    pieces: join(folder, "out"),
    async build() {
      const text = readFileSync(source, "utf8");
      mkdirSync(part.pieces, { recursive: true });
      writeFileSync(part.entry, "half");
      await new Promise((resolve) => setTimeout(resolve, 20));
      writeFileSync(part.entry, text);
      writeFileSync(join(part.pieces, `chunk-${text}.js`), "");
    },
  };
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test("builds what changed, once for all who ask at the same time", async () => {
  const built = await Promise.all([1, 2, 3].map(() => buildStale([part], folder)));
  // All three find the part stale, but those that wait for the lock look again and answer [].
  expect(built.flat()).toEqual(["main"]);
  expect(await buildStale([part], folder)).toEqual([]);
  // Two characters instead of one change the recorded size, even if the file's time stayed equal.
  writeFileSync(source, "22");
  expect(await buildStale([part], folder)).toEqual(["main"]);
  expect(readFileSync(part.entry, "utf8")).toBe("22");
  // The stamp lies outside `pieces` and still matches, so the missing entry alone causes this
  // build.
  rmSync(part.pieces, { recursive: true });
  expect(await buildStale([part], folder)).toEqual(["main"]);
});

test("a build that was cut off, or whose sources changed meanwhile, is done again", async () => {
  const { build } = part;
  await buildStale([part], folder);
  part.build = () => {
    writeFileSync(part.entry, "half");
    return Promise.reject(new Error("cut off"));
  };
  // The stamp goes before the build starts, so the half-written entry can't pass for a finished
  // one.
  await expect(buildStale([part], folder, { all: true })).rejects.toThrow("cut off");
  part.build = async () => {
    await build();
    // The stamp keeps the state read before the build, with size 1; the next call sees size 3.
    writeFileSync(source, "333");
  };
  expect(await buildStale([part], folder)).toEqual(["main"]);
  part.build = build;
  expect(await buildStale([part], folder)).toEqual(["main"]);
  expect(await buildStale([part], folder)).toEqual([]);
});

test("pieces of old builds go, those of today stay for a Torvel that runs", async () => {
  for (const text of ["1", "22", "333"]) {
    writeFileSync(source, text);
    await buildStale([part], folder);
    // One second after 1970 is past the day's grace, so the build of "22" removes this piece.
    if (text === "1") utimesSync(join(part.pieces, "chunk-1.js"), 1, 1);
  }
  expect(readdirSync(part.pieces).sort()).toEqual(["chunk-22.js", "chunk-333.js", "main.js"]);
});
