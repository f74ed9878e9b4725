/** Compacted copies of a database, made while it is in use. */
import { createRequire } from "node:module";
import { Worker } from "node:worker_threads";
import { openSqlite } from "@torvel/creator-core/files/open-sqlite";

/** Blocks until the copy is written. */
export function vacuumInto(source: string, destination: string): void {
  const connection = openSqlite(source, { readonly: true });
  try {
    connection.pragma("busy_timeout = 5000");
    connection.prepare("VACUUM INTO ?").run(destination);
  } finally {
    connection.close();
  }
}

// The same in a thread of its own, with a look at the copy. As a text it needs no file that every
// build must ship.
const WORKER = `
  const { driver, source, destination } = require("node:worker_threads").workerData;
  function read(path, work) {
    const connection = new (require(driver))(path, { readonly: true });
    try {
      connection.pragma("busy_timeout = 5000");
      return work(connection);
    } finally {
      connection.close();
    }
  }
  read(source, (connection) => connection.prepare("VACUUM INTO ?").run(destination));
  const verdict = read(destination, (copy) => copy.pragma("quick_check(5)", { simple: true }));
  if (verdict !== "ok") throw new Error("the new backup did not pass its integrity check");
`;

/** Fails for a copy that is not sound. */
export async function vacuumIntoAside(source: string, destination: string): Promise<void> {
  const driver = createRequire(import.meta.url).resolve("better-sqlite3");
  const worker = new Worker(WORKER, { eval: true, workerData: { driver, source, destination } });
  await new Promise<void>((resolve, reject) => {
    worker.once("error", reject);
    worker.once("exit", (code) => {
      if (code === 0) resolve();
      else reject(new Error(`backup worker exited with ${code}`));
    });
  });
}
