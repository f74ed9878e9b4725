/**
 * What the jobs know of Creator and Deluge, as one bundle: a host can run the same jobs over another.
 * The main process hashes, lints and reads signatures with the same functions.
 */
import { lintDeluge } from "../deluge/lint/engine.ts";
import { extractRefs } from "../deluge/references.ts";
import { parseSignature } from "../deluge/signature.ts";
import { DS_PARSER_VERSION, parseDs } from "../ds/parse-document.ts";
import { canonicalHash } from "../hashes/canonical-code.ts";
import {
  type ComponentLink,
  collectEntryPoints,
  type EntryPoints,
  extractComponentLinks,
} from "../index/reachability.ts";
import { renderMirrorFiles } from "../mirror/render.ts";
import type { AppModel } from "../model/app-model.ts";
import type { VerifyRequest, VerifyResult } from "../pipeline/pull-records.ts";
import { redactSecrets } from "../secrets/placeholders.ts";
import { scanSecrets } from "../secrets/scan-secrets.ts";

export interface CoreDeps {
  parserVersion(): string;
  parseDs: typeof parseDs;
  renderMirrorFiles: typeof renderMirrorFiles;
  extractRefs: typeof extractRefs;
  lintDeluge: typeof lintDeluge;
  canonicalHash(code: string): string;
  scanSecrets: typeof scanSecrets;
  redactSecrets: typeof redactSecrets;
  parseSignature: typeof parseSignature;
  extractLinks(code: string): ComponentLink[];
  collectEntryPoints(model: AppModel): EntryPoints;
  /** One result for each request; a request that nobody can check has none. */
  verifyAgainstModel(requests: readonly VerifyRequest[], model: AppModel): VerifyResult[];
}

export function createDefaultCoreDeps(): CoreDeps {
  return {
    parserVersion: () => DS_PARSER_VERSION,
    parseDs,
    renderMirrorFiles,
    extractRefs,
    lintDeluge,
    canonicalHash,
    scanSecrets,
    redactSecrets,
    parseSignature,
    extractLinks: extractComponentLinks,
    collectEntryPoints,
    // Until the checks against a model are built, such requests are answered as unverifiable.
    verifyAgainstModel: () => [],
  };
}

export const defaultCoreDeps = createDefaultCoreDeps();
