import { createHash } from "node:crypto";
import type { AppModel } from "@torvel/creator-core/model/app-model";

/** Goes up when the fixture file is laid out anew. */
export const FIXTURE_FORMAT = 1;

export interface Seed {
  /** Shared: whoever changes it works on a copy. */
  model: AppModel;
  /** Another build's sample application has another version. */
  version: string;
}

/** The sample application. It is built on first use: who never opens the demo never pays for it. */
export function createSeed(build: () => Promise<AppModel> = buildSample): () => Promise<Seed> {
  let seed: Promise<Seed> | null = null;
  return () => {
    seed ??= build().then((model) => ({ model, version: versionOf(model) }));
    return seed;
  };
}

async function buildSample(): Promise<AppModel> {
  const { buildAcmeOpsModel } = await import("@torvel/creator-core/demo/sample-application");
  return buildAcmeOpsModel();
}

function versionOf(model: AppModel): string {
  const text = `${FIXTURE_FORMAT}:${JSON.stringify(model)}`;
  return createHash("sha256").update(text).digest("hex").slice(0, 16);
}
