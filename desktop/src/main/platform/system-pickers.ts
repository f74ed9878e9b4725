/** The commands that open the system's own dialogs for folders and save paths. */
import type { Command } from "./programs.ts";
import type { PickOptions } from "./types.ts";

export type PickerKind = "folder" | "save";

/** The commands to try, best first; each prints the path, or fails when the user cancels. */
export function pickerCommands(
  kind: PickerKind,
  options: PickOptions,
  platform: NodeJS.Platform = process.platform,
  desktop = process.env.XDG_CURRENT_DESKTOP ?? "",
): Command[] {
  // The defaults replace only undefined; an empty start means that no place is suggested.
  const { title = kind === "save" ? "Save as" : "Choose a folder", start = "" } = options;
  if (platform === "darwin") return [appleScript(kind, title, start)];
  if (platform === "win32") return [powerShell(kind, title, start, options)];
  const commands = [zenity(kind, title, start, options), kdialog(kind, title, start, options)];
  // Both commands are returned either way; the desktop only decides which is tried first.
  return desktop.includes("KDE") ? commands.reverse() : commands;
}

function zenity(kind: PickerKind, title: string, start: string, o: PickOptions): Command {
  // "Images" with png and jpg gives --file-filter=Images | *.png *.jpg. Filters are used only when
  // saving.
  const filters = (o.filters ?? []).map(
    ({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions, " ")}`,
  );
  const how = kind === "save" ? ["--save", "--confirm-overwrite", ...filters] : ["--directory"];
  const args = ["--file-selection", `--title=${title}`, ...how];
  return { program: "zenity", args: start ? [...args, `--filename=${start}`] : args };
}

function kdialog(kind: PickerKind, title: string, start: string, o: PickOptions): Command {
  // The same filter reads Images (*.png *.jpg) here, and several are joined by line breaks into
  // one argument.
  const filters = (o.filters ?? []).map(
    ({ name, extensions }) => `${name} (${patterns(extensions, " ")})`,
  );
  const how = kind === "save" ? "--getsavefilename" : "--getexistingdirectory";
  // The start is positional: without the "." a filter would take its place.
  const args = ["--title", title, how, start || "."];
  return {
    program: "kdialog",
    args: kind === "save" && filters.length > 0 ? [...args, filters.join("\n")] : args,
  };
}

/** Title and path reach the script as its arguments. */
function appleScript(kind: PickerKind, title: string, start: string): Command {
  // For /home/a/notes.txt the last slash is at 7, so `cut` is 8: the folder is /home/a/ and the
  // name notes.txt. Without a slash `cut` is 0 and the whole text is the name.
  const cut = start.lastIndexOf("/") + 1;
  const folder = kind === "save" ? start.slice(0, cut) : start;
  // Left out without a folder, as an empty path names no location.
  const place = folder ? " default location (POSIX file (item 2 of argv))" : "";
  const choose =
    kind === "save"
      ? `choose file name with prompt (item 1 of argv) default name (item 3 of argv)${place}`
      : `choose folder with prompt (item 1 of argv)${place}`;
  // Each line gets its own -e; what follows them becomes argv, counted from 1. The folder script
  // ignores the third item.
  const script = ["on run argv", `POSIX path of (${choose})`, "end run"];
  return {
    program: "osascript",
    args: [...script.flatMap((line) => ["-e", line]), title, folder, start.slice(cut)],
  };
}

/** Texts reach the script through its environment. */
function powerShell(kind: PickerKind, title: string, start: string, o: PickOptions): Command {
  // Here the filter reads Images|*.png;*.jpg, and several are joined by another bar.
  const filters = (o.filters ?? []).map(
    ({ name, extensions }) => `${name}|${patterns(extensions, ";")}`,
  );
  // The $env names stay literal in these templates, since only a dollar with a brace is filled in.
  // For saving, the start is split into folder and file name.
  const choose =
    kind === "save"
      ? `$d = New-Object System.Windows.Forms.SaveFileDialog
$d.Title = $env:TORVEL_TITLE
$d.Filter = $env:TORVEL_FILTER
if ($env:TORVEL_START) {
  $d.InitialDirectory = Split-Path $env:TORVEL_START
  $d.FileName = Split-Path $env:TORVEL_START -Leaf
}`
      : `$d = New-Object System.Windows.Forms.FolderBrowserDialog
$d.Description = $env:TORVEL_TITLE
$d.SelectedPath = $env:TORVEL_START`;
  // Output is set to UTF-8 before the path is printed, so names beyond ASCII survive. Cancelling
  // exits with 1, which tells it apart from a chosen path.
  const script = `Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = [Text.Encoding]::UTF8
${choose}
if ($d.ShowDialog() -ne 'OK') { exit 1 }
${kind === "save" ? "$d.FileName" : "$d.SelectedPath"}`;
  return {
    program: "powershell.exe",
    args: ["-NoProfile", "-STA", "-Command", script],
    env: { TORVEL_TITLE: title, TORVEL_START: start, TORVEL_FILTER: filters.join("|") },
  };
}

/**
 * With png and jpg and a semicolon this gives *.png;*.jpg; an empty list gives an empty text.
 */
function patterns(extensions: string[], separator: string): string {
  return extensions.map((extension) => `*.${extension}`).join(separator);
}
