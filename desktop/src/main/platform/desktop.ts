/** What the desktop around the window does for the application. */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { createLoginItem } from "./login-item.ts";
import { PlatformError } from "./platform-error.ts";
import { handOver, runProgram } from "./programs.ts";
import type { Command } from "./programs.ts";
import type { Desktop } from "./types.ts";
import type { LayerWindow } from "./window.ts";

/**
 * Compared with URL.protocol, which is lower case and keeps its colon. A file: address, for one,
 * is refused.
 */
const OPENABLE = new Set(["https:", "http:", "mailto:"]);

export interface DesktopSurroundings {
  name: string;
  front(): LayerWindow | null;
  /** Where the system shows a count on the application's icon, that; else false. */
  setDockBadge(text: string): boolean;
  setTitles(title: string): void;
}

/**
 * The window isn't remembered here: each action that needs one asks front() again, as windows come
 * and go.
 */
export function createDesktop({
  name,
  front,
  setDockBadge,
  setTitles,
}: DesktopSurroundings): Desktop {
  return {
    // Without a window nothing is shown and onClick never runs. Otherwise it runs once at most,
    // when the page answers that the notification was clicked.
    notify(notification, onClick) {
      front()
        ?.page("notify", notification)
        .then((clicked) => clicked && onClick())
        // The page was reloaded or closed, and its notification with it.
        .catch(() => {});
    },
    badge(count) {
      // A count of 3 puts "3" on the icon or, where that returns false, "(3) " before the name in
      // the titles. Zero sends an empty text or the bare name, which clears the earlier count.
      if (!setDockBadge(count > 0 ? String(count) : "")) {
        setTitles(count > 0 ? `(${count}) ${name}` : name);
      }
    },
    keepAwake() {
      const { program, args } = awakeCommand(process.platform);
      // It holds the computer awake until its input ends, so at the latest with this process.
      const child = spawn(program, args, { stdio: ["pipe", "ignore", "ignore"] });
      // An "error" event without a listener would throw in the main process. With these two, a
      // missing program or a broken pipe only means that the computer may fall asleep.
      child.on("error", () => {});
      child.stdin.on("error", () => {});
      // Closing the input is the whole release: the awakeCommand programs wait for its end and
      // then exit.
      return () => child.stdin.end();
    },
    async openExternal(address) {
      // URL.parse gives null for a malformed address instead of throwing. What is opened later is
      // the parsed href, not the raw text, so it is the same address that was checked.
      const url = URL.parse(address);
      if (!url || !OPENABLE.has(url.protocol)) {
        throw new PlatformError("invalid_params", "Only web and mail addresses can be opened");
      }
      const failure = await handOver(openCommand(process.platform, url.href));
      if (failure) throw new PlatformError("internal", `The page did not open: ${failure}`);
    },
    // Problems come back as text here, while openExternal turns the same kind of result into an
    // error.
    async openPath(path) {
      if (!existsSync(path)) return `${path} does not exist`;
      return handOver(openCommand(process.platform, path));
    },
    reveal: (path) => void reveal(path),
    async moveToTrash(path) {
      // The outcome of the command isn't looked at. Success means that the path is gone
      // afterwards, so a path that never existed also gives true.
      await runProgram(trashCommand(process.platform, path));
      return !existsSync(path);
    },
    async copyText(text) {
      const window = front();
      if (!window) throw new PlatformError("conflict", "There is no window to copy from");
      await window.page("copyText", text);
    },
    loginItem: createLoginItem(name, [process.execPath, ...process.argv.slice(1, 2)]),
    // A browser's window has no menu of ours; every shortcut works in the page itself.
    setMenu: () => {},
  };
}

/**
 * The target is an argument of its own, so spaces in it need no quoting. Platforms other than
 * macOS and Windows all get xdg-open.
 */
export function openCommand(platform: NodeJS.Platform, target: string): Command {
  if (platform === "darwin") return { program: "open", args: [target] };
  if (platform === "win32") {
    return { program: "rundll32.exe", args: ["url.dll,FileProtocolHandler", target] };
  }
  return { program: "xdg-open", args: [target] };
}

/** The path goes on as a value: a name may hold quotes. */
export function trashCommand(platform: NodeJS.Platform, path: string): Command {
  if (platform === "darwin") {
    const script = `ObjC.import("Foundation");
function run([path]) {
  const url = $.NSURL.fileURLWithPath(path);
  $.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(url, null, null);
}`;
    return { program: "osascript", args: ["-l", "JavaScript", "-e", script, path] };
  }
  if (platform === "win32") {
    // The text after -Command is parsed as script, so the path travels in an environment variable.
    // On macOS it reaches run() as an argument instead.
    const script = `Add-Type -AssemblyName Microsoft.VisualBasic
[Microsoft.VisualBasic.FileIO.FileSystem]::DeleteDirectory($env:TORVEL_TRASHED, "OnlyErrorDialogs", "SendToRecycleBin")`;
    return {
      program: "powershell.exe",
      args: ["-NoProfile", "-Command", script],
      env: { TORVEL_TRASHED: path },
    };
  }
  return { program: "gio", args: ["trash", path] };
}

async function reveal(path: string): Promise<void> {
  if (process.platform === "darwin") {
    await runProgram({ program: "open", args: ["-R", path] });
  } else if (process.platform === "win32") {
    await runProgram({ program: "explorer.exe", args: [`/select,${path}`] });
  } else {
    // A comma would part the list of addresses.
    const address = pathToFileURL(path).href.replaceAll(",", "%2C");
    // --print-reply makes dbus-send wait for the answer; without it the exit code wouldn't tell
    // whether a file manager took the request.
    const { code } = await runProgram({
      program: "dbus-send",
      args: [
        "--session",
        "--print-reply",
        "--dest=org.freedesktop.FileManager1",
        "/org/freedesktop/FileManager1",
        "org.freedesktop.FileManager1.ShowItems",
        `array:string:${address}`,
        "string:",
      ],
    });
    // The fallback opens the parent folder without selecting the item. "linux" picks xdg-open,
    // whichever other system this is.
    if (code !== 0) await handOver(openCommand("linux", dirname(path)));
  }
}

/** The computer stays awake, its display may sleep. */
export function awakeCommand(platform: NodeJS.Platform): Command {
  // caffeinate holds for as long as cat runs, and cat ends with its input.
  if (platform === "darwin") return { program: "caffeinate", args: ["-i", "cat"] };
  if (platform === "win32") {
    // The number is a string because PowerShell reads the bare hex literal as a negative Int32,
    // which can't be cast to uint32. ReadToEnd then keeps the process alive until its input
    // closes.
    const script = `$state = Add-Type -Name State -Namespace Torvel -PassThru -MemberDefinition '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
$state::SetThreadExecutionState([uint32]"0x80000001") | Out-Null
[Console]::In.ReadToEnd() | Out-Null`;
    return { program: "powershell.exe", args: ["-NoProfile", "-Command", script] };
  }
  return {
    program: "systemd-inhibit",
    args: ["--what=idle:sleep", "--who=Torvel", "--why=Work is running", "--mode=block", "cat"],
  };
}
