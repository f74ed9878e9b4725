/*
 * Checks the rules for naming workspace folders, guessing link names, recognising cloud drives and
 * reading users' paths, mostly through tables of inputs and expected answers. These tests touch no
 * files; they pass strings to the helpers and compare what comes back. The last test works on
 * disk: it lays out a temporary folder twice, and compares the ignore file before and after the
 * second time.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { cloudSyncedProvider } from "./cloud-folders.ts";
import { linkNameFromFile } from "./link-name.ts";
import { expandHome, isSameOrInside } from "./user-paths.ts";
import { ensureLayout, folderNameFor, GITIGNORE } from "./workspace-folder.ts";

test("a workspace's folder is named after its application, and stays one folder", () => {
  // Leading dots and an empty part each become one underscore, so no name can be hidden or lead
  // upwards. Dots further in stay.
  const names = [
    [["eu", "john.doe", "My App!"], "eu__john.doe__My_App_"],
    [["us", "..hidden", ""], "us___hidden___"],
    [["us", "a/../b", "ö"], "us__a_.._b___"],
  ] as const;
  for (const [[dc, owner, app], name] of names)
    expect(folderNameFor({ dc, owner, app })).toBe(name);
});

test("an export's file name tells the application's link name", () => {
  // The last case has nothing left once its download mark is gone, so it gets the fallback name.
  const names = {
    "Order Desk (2).ds": "Order_Desk",
    "crm_app_2024-05-01T10-22-33Z.ds.gz": "crm_app",
    "stock-2024-05-01.DS": "stock",
    "(1).ds": "imported_app",
  };
  for (const [file, name] of Object.entries(names)) {
    expect(linkNameFromFile(join("/downloads", file))).toBe(name);
  }
});

test("folders of cloud drives are recognised by their place and their name", () => {
  // The Box folder lies in the right place but belongs to no listed provider, and `dropboxes`
  // merely begins like one. The backslash path is recognised on other systems too, since both
  // slashes split.
  const folders = {
    "~/Library/Mobile Documents/x": "icloud",
    "~/Library/CloudStorage/OneDrive-Personal/apps": "onedrive",
    "~/Library/CloudStorage/Box-Box/apps": null,
    "/data/Dropbox (Team)/apps": "dropbox",
    "C:\\Users\\a\\OneDrive - Team\\apps": "onedrive",
    "/mnt/My Drive/apps": "google-drive",
    "/Volumes/GoogleDrive-1/apps": "google-drive",
    "~/Torvel/apps": null,
    "/data/dropboxes/apps": null,
  };
  for (const [path, provider] of Object.entries(folders)) {
    expect(cloudSyncedProvider(path), path).toBe(provider);
  }
});

test("paths as users write them", () => {
  expect(expandHome("~")).toBe(homedir());
  expect(expandHome("~someone/x")).toBe("~someone/x");
  // `..c` is a name that begins with dots, not a step upwards, so it lies inside.
  const inside = [
    ["/a/b", "/a/b", true],
    ["/a/b/c", "/a/b", true],
    ["/a/bc", "/a/b", false],
    ["/a/b/../c", "/a/b", false],
    ["/a/b/..c", "/a/b", true],
  ] as const;
  for (const [path, folder, answer] of inside) expect(isSameOrInside(path, folder)).toBe(answer);
});

test("the ignore file keeps the user's lines, and is written once", async () => {
  const root = mkdtempSync(join(tmpdir(), "torvel-layout-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const path = join(root, ".gitignore");
  // The last line has no line break, so the added lines must not run on from it; `.DS_Store` is
  // there already and must not come twice.
  writeFileSync(path, "own/\n.DS_Store\nlast");
  await ensureLayout(root, false);
  const text = readFileSync(path, "utf8");
  const added = GITIGNORE.split("\n").slice(1, -2);
  expect(text).toBe(["own/", ".DS_Store", "last", ...added, ""].join("\n"));
  // As bigint, because an inode number can exceed what a plain number holds exactly.
  const before = statSync(path, { bigint: true });
  await ensureLayout(root, false);
  // The same inode shows that the second call didn't put a new file in place of the first.
  expect(statSync(path, { bigint: true }).ino).toBe(before.ino);
  // The mask drops the file type bits and leaves the permissions: the owner's alone.
  expect(statSync(join(root, ".torvel")).mode & 0o777).toBe(0o700);
});
