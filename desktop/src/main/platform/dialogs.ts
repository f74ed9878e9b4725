/**
 * Questions and pickers. Questions are drawn over the window's page; when that page is dead they get
 * a small window of their own. Folders and save paths come from the system's dialogs, since the
 * browser's never tell a path; where the system has none, the window shows a plain list of folders.
 */
import type { PageDialog } from "@torvel/contracts/page-link";
import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import { PlatformError } from "./platform-error.ts";
import { runProgram } from "./programs.ts";
import { pickerCommands } from "./system-pickers.ts";
import type { PickerKind } from "./system-pickers.ts";
import type { Dialogs, PickOptions } from "./types.ts";
import type { LayerWindow } from "./window.ts";

export interface DialogPlaces {
  /** A window with a living page. */
  front(): LayerWindow | null;
  /** A window that shows nothing but the question. */
  openSmall(): Promise<LayerWindow>;
}

export function createDialogs({ front, openSmall }: DialogPlaces): Dialogs {
  async function ask(dialog: PageDialog): Promise<number> {
    const window = front();
    if (window) {
      try {
        return (await window.page("ask", dialog)).button;
      } catch (error) {
        // The page died under the question, so the question moves on.
        if (window.hasPage()) throw error;
      }
    }
    const small = await openSmall();
    try {
      return (await small.page("ask", dialog)).button;
    } catch {
      // The user closed the small window.
      return dialog.escape;
    } finally {
      small.close();
    }
  }

  function living(): LayerWindow {
    const window = front();
    if (!window) throw new PlatformError("conflict", "There is no window to pick a path in");
    return window;
  }

  async function pickPath(kind: PickerKind, options: PickOptions): Promise<string | null> {
    for (const command of pickerCommands(kind, options)) {
      const { code, output } = await runProgram(command);
      if (code === null) continue;
      // Each of these programs ends the path with one line end, and a path may hold others.
      const path = output.replace(/\r?\n$/, "");
      return code === 0 && path !== "" ? resolve(path) : null;
    }
    return browseFolders(living(), kind, options);
  }

  return {
    pickFile: ({ filters = [] }) => {
      const endings = filters.flatMap(({ extensions }) => extensions);
      const accept = endings.includes("*") ? [] : endings.map((ending) => `.${ending}`);
      return living().pickFile(accept.join(","));
    },
    pickFolder: (options) => pickPath("folder", options),
    pickSave: (options) => pickPath("save", options),
    ask,
  };
}

async function browseFolders(
  window: LayerWindow,
  kind: PickerKind,
  { title, start }: PickOptions,
): Promise<string | null> {
  const isSave = kind === "save";
  let folder = start ? resolve(isSave ? dirname(start) : start) : homedir();
  let name = isSave && start ? basename(start) : "";
  for (;;) {
    const answer = await window.page("ask", {
      message: title ?? (isSave ? "Save as" : "Choose a folder"),
      detail: folder,
      entries: ["..", ...(await foldersIn(folder))],
      ...(isSave ? { text: name } : {}),
      buttons: ["Cancel", isSave ? "Save" : "Choose this folder"],
      default: 1,
      escape: 0,
    });
    name = answer.text ?? "";
    if (answer.entry !== undefined) folder = join(folder, answer.entry);
    else if (answer.button !== 1) return null;
    else if (!isSave) return folder;
    else if (name !== "" && (await mayWrite(window, resolve(folder, name)))) {
      return resolve(folder, name);
    }
  }
}

async function foldersIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith("."))
    .map((entry) => entry.name)
    .sort((a, b) => a.localeCompare(b));
}

async function mayWrite(window: LayerWindow, path: string): Promise<boolean> {
  if (!existsSync(path)) return true;
  const { button } = await window.page("ask", {
    message: `Replace ${basename(path)}?`,
    detail: "There is a file of this name already.",
    buttons: ["Cancel", "Replace"],
    default: 0,
    escape: 0,
  });
  return button === 1;
}
