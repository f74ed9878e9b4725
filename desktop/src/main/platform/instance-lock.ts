/**
 * One Torvel for each user-data folder. The first instance listens on a local socket; a later one
 * reaches it there, which brings the first to the front, and ends.
 */
import { createHash } from "node:crypto";
import { mkdir, rename, rm } from "node:fs/promises";
import { connect, createServer } from "node:net";
import type { Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** The longest path that every system takes for a socket. */
const SOCKET_PATH_BYTES = 100;

export function socketPath(userData: string, platform: NodeJS.Platform = process.platform): string {
  const name = `torvel-${createHash("sha256").update(userData).digest("hex").slice(0, 16)}`;
  if (platform === "win32") return `\\\\.\\pipe\\${name}`;
  const path = join(userData, "instance.sock");
  return Buffer.byteLength(path) <= SOCKET_PATH_BYTES ? path : join(tmpdir(), `${name}.sock`);
}

/** Null when another instance holds the folder; that one has then been told of this start. */
export async function lockInstance(
  userData: string,
  onSecondStart: () => void,
): Promise<Server | null> {
  await mkdir(userData, { recursive: true });
  const path = socketPath(userData);
  for (;;) {
    const server = await listen(path, onSecondStart);
    if (server) return server;
    if (await reaches(path)) return null;
    // Left behind by an instance that was killed. Another start may be clearing it away too, so
    // look once more at what was moved: a living socket is put back.
    const aside = `${path}.${process.pid}`;
    const moved = await rename(path, aside).then(
      () => true,
      () => false,
    );
    if (!moved) continue;
    if (await reaches(aside)) {
      await rename(aside, path);
      return null;
    }
    await rm(aside, { force: true });
  }
}

function listen(path: string, onSecondStart: () => void): Promise<Server | null> {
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
    server.listen(path, () => resolve(server));
    server.unref();
  });
}

function reaches(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path);
    socket.on("connect", () => {
      socket.end();
      resolve(true);
    });
    socket.on("error", () => resolve(false));
  });
}
