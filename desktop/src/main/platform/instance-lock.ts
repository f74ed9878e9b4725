/**
 * One Torvel for each user-data folder. The first instance listens on a local address; a later one
 * reaches it there, which brings the first to the front, and ends. The system itself forgets the
 * lock of an instance that was killed, so nobody has to judge whether a leftover is stale: two
 * starts that judge at the same time would both win.
 */
import { createHash } from "node:crypto";
import { constants } from "node:fs";
import { mkdir, open, realpath, rm } from "node:fs/promises";
import type { FileHandle } from "node:fs/promises";
import { connect, createServer } from "node:net";
import type { Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";

/** macOS: open the file only if nobody else has it open this way. */
const O_EXLOCK = 0x20;

export interface InstanceLock {
  release(): void;
}

/** Null when another instance holds the folder; that one has then been told of this start. */
export async function lockInstance(
  userData: string,
  onSecondStart: () => void,
): Promise<InstanceLock | null> {
  await mkdir(userData, { recursive: true });
  const folder = await realpath(userData);
  const address = addressOf(folder);
  const isMac = process.platform === "darwin";
  const file = isMac ? await lockFile(folder, address) : null;
  for (;;) {
    const server = !isMac || file ? await listen(address, onSecondStart) : null;
    if (server) return lockOf(server, file);
    if (await reaches(address)) return null;
    // The other one is just coming up, or going.
    await sleep(20);
  }
}

function addressOf(folder: string): string {
  const name = `torvel-${createHash("sha256").update(folder).digest("hex").slice(0, 32)}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  // On Linux a name that begins with NUL is no file and ends with its process.
  return process.platform === "linux" ? `\0${name}` : join(tmpdir(), `${name}.sock`);
}

/** On macOS the socket is a file that outlives its process, so a lock decides who may remove it. */
async function lockFile(folder: string, socket: string): Promise<FileHandle | null> {
  const flags = constants.O_RDWR | constants.O_CREAT | constants.O_NONBLOCK | O_EXLOCK;
  try {
    const file = await open(join(folder, "instance.lock"), flags);
    await rm(socket, { force: true });
    return file;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EAGAIN") return null;
    throw error;
  }
}

/** A forgotten file would be closed, and its lock with it. */
const lockedFiles = new Set<FileHandle>();

function lockOf(server: Server, file: FileHandle | null): InstanceLock {
  if (file) lockedFiles.add(file);
  return {
    release() {
      server.close();
      if (file && lockedFiles.delete(file)) void file.close();
    },
  };
}

function listen(address: string, onSecondStart: () => void): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on("error", () => {});
      socket.end();
      onSecondStart();
    });
    server.on("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(null);
      else reject(error);
    });
    server.listen(address, () => resolve(server));
    server.unref();
  });
}

function reaches(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address);
    socket.on("connect", () => {
      socket.end();
      resolve(true);
    });
    socket.on("error", () => resolve(false));
  });
}
