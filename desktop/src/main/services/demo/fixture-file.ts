/**
 * The demo application as the demo's Creator holds it: in memory, and in a file of the user-data
 * folder. Every change replaces the model whole; nobody writes to one that was handed out.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { isJsonObject } from "@torvel/contracts/json-object";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import type { AppModel } from "@torvel/creator-core/model/app-model";
import { messageOf } from "../../core/error-shape.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { FIXTURE_FORMAT, type Seed } from "./seed-model.ts";

export const DEMO_FIXTURE_FILE = "demo-fixture.json";

export function createFixture(
  { paths, log }: Pick<ServiceContext, "paths" | "log">,
  seed: () => Promise<Seed>,
  /** Many changes in a row end in one write. */
  { persistDebounceMs = 100 } = {},
) {
  const path = join(paths.userData, DEMO_FIXTURE_FILE);
  let current: AppModel | null = null;
  let timer: NodeJS.Timeout | null = null;
  /** Writes reach the disk in their order. */
  let saves: Promise<void> = Promise.resolve();

  async function get(): Promise<AppModel> {
    if (current) return current;
    const { model, version } = await seed();
    const text = await readFile(path, "utf8").catch((error: NodeJS.ErrnoException) => {
      if (error.code !== "ENOENT") {
        log.warn("demo fixture could not be loaded", { message: error.message });
      }
      return null;
    });
    // Set meanwhile? Then that is the newer one.
    current ??= (text === null ? null : parsePersisted(text, version)) ?? structuredClone(model);
    return current;
  }

  function set(model: AppModel): void {
    current = model;
    if (timer) clearTimeout(timer);
    timer = setTimeout(save, persistDebounceMs);
  }

  function save(): void {
    timer = null;
    saves = saves.then(async () => {
      const { version } = await seed();
      const record = { format: FIXTURE_FORMAT, seedVersion: version, model: current };
      await atomicWriteFile(path, JSON.stringify(record)).catch((error: unknown) => {
        log.warn("demo fixture not persisted", { message: messageOf(error) });
      });
    });
  }

  /** Settles when everything is on disk. */
  async function flush(): Promise<void> {
    if (timer) {
      clearTimeout(timer);
      save();
    }
    await saves;
  }

  return { get, set, flush };
}

/** Null for a file that is damaged, or that belongs to another build's sample application. */
export function parsePersisted(text: string, seedVersion: string): AppModel | null {
  let record: unknown;
  try {
    record = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isJsonObject(record) || !isJsonObject(record["model"])) return null;
  const isOurs = record["format"] === FIXTURE_FORMAT && record["seedVersion"] === seedVersion;
  const { model } = record;
  return isOurs && Array.isArray(model["functions"]) ? (model as unknown as AppModel) : null;
}
