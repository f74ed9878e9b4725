import { execFileSync } from "node:child_process";
import {
  appendFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestContext } from "../../core/test-context.ts";
import {
  ATTACHMENT_MIGRATIONS,
  createAttachmentStore,
  MAX_ATTACHMENT_BYTES,
} from "./attachments.ts";

function createStore() {
  const { db, paths, pathGrants } = createTestContext();
  db.migrate("app", ATTACHMENT_MIGRATIONS);
  const folder = paths.attachments;
  const source = join(paths.tmp, "source");
  mkdirSync(source);
  const store = createAttachmentStore(db, folder);
  /** What the user picked, they may attach. */
  const pick = (path: string) => {
    pathGrants.grant(path);
    return store.register(path, pathGrants);
  };
  return { store, folder, source, pathGrants, pick };
}

test("a picked file is copied once, and may be attached once", async () => {
  const { store, folder, source, pathGrants, pick } = createStore();
  const path = join(source, "Screen.JPG");
  writeFileSync(path, "pixels");
  const first = await pick(path);
  const second = await pick(path);
  expect(first).toMatchObject({ name: "Screen.JPG", kind: "image", mime: "image/png", bytes: 6 });
  expect(second.sha256).toBe(first.sha256);
  expect(second.id).not.toBe(first.id);
  expect(readdirSync(folder)).toHaveLength(1);
  expect(readFileSync(store.get(first.id)?.storedPath ?? "", "utf8")).toBe("pixels");

  const refused = expect.objectContaining({ code: "forbidden_sender" });
  await expect(store.register(path, pathGrants)).rejects.toEqual(refused);
  await expect(store.register("source/Screen.JPG", pathGrants)).rejects.toEqual(refused);
});

test("a folder stays where it is", async () => {
  const { store, source, pick } = createStore();
  const { id, ...stored } = await pick(source);
  expect(stored).toMatchObject({ kind: "folder", mime: "inode/directory", bytes: 0 });
  expect(store.get(id)?.storedPath).toBe(source);
  expect(store.get("att_unknown")).toBeNull();
});

test.each([
  ["notes.bin", "application/pdf", { kind: "pdf", mime: "application/pdf" }],
  ["photo", "image/webp", { kind: "image", mime: "image/webp" }],
  ["../../up.ds", "", { kind: "ds", mime: "text/plain", name: "up.ds" }],
  ["odd.xyz", "application/zip", { kind: "text", mime: "application/zip" }],
])("a pasted %s of type %s", async (name, mime, expected) => {
  const { store } = createStore();
  expect(await store.store({ name, mime, bytes: Buffer.from("x") })).toMatchObject(expected);
});

test("what is larger than the limit is refused", async () => {
  const { store, source, pick } = createStore();
  const largest = Buffer.alloc(MAX_ATTACHMENT_BYTES);
  expect(await store.store({ name: "a", bytes: largest })).toMatchObject({ bytes: 20_971_520 });
  const tooLarge = "Attachment is larger than 20 MB";
  const larger = Buffer.alloc(MAX_ATTACHMENT_BYTES + 1);
  await expect(store.store({ name: "a", bytes: larger })).rejects.toThrow(tooLarge);

  const path = join(source, "growing.log");
  writeFileSync(path, largest);
  expect(await pick(path)).toMatchObject({ bytes: 20_971_520 });
  appendFileSync(path, "x");
  await expect(pick(path)).rejects.toThrow(tooLarge);
  const sizeOfYore = { name: "a", sourcePath: path, isDirectory: false as const, size: 1 };
  await expect(store.store(sizeOfYore)).rejects.toThrow(tooLarge);
});

test.skipIf(process.platform === "win32")("devices and pipes are refused at once", async () => {
  const { store, source, pick } = createStore();
  const endless = join(source, "endless.txt");
  symlinkSync("/dev/zero", endless);
  const pipe = join(source, "pipe");
  execFileSync("mkfifo", [pipe]);
  for (const path of [endless, pipe]) {
    await expect(pick(path)).rejects.toThrow("Only regular files can be attached");
    const input = { name: "a", sourcePath: path, isDirectory: false as const, size: 0 };
    await expect(store.store(input)).rejects.toThrow("Only regular files can be attached");
  }
  await expect(pick(join(source, "gone"))).rejects.toThrow("File not found");
});
