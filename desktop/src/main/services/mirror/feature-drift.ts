/*
 * Compares the functions named in feature manifests with the live code in the index and reports
 * those that are gone or differ. For each function drift looks up the live hash and leaves the
 * verdict to driftOf. The hash of the draft is passed as a function, so a draft is read only for a
 * shipped function that is still live. Calls to the features service go through attempt, where an
 * error becomes null and yields no drift.
 */
import type { FeatureManifest } from "@torvel/contracts/features/feature-manifest";
import type { DriftItem } from "@torvel/contracts/mirror/drift-item";
import { canonicalHash } from "@torvel/creator-core/hashes/canonical-code";
import type { ServiceContext } from "../../core/service-context.ts";
import type { IndexHandle } from "./index-handle.ts";

/** The functions of features that are no longer in Creator as their feature knows them. */
export function drift(
  { services }: Pick<ServiceContext, "services">,
  handle: IndexHandle,
  workspaceId: string,
): DriftItem[] {
  const features = services.find("features");
  const listed = features && attempt(() => features.listForWorkspace(workspaceId));
  if (!listed) return [];
  const { lastSync } = services.get("workspaces").require(workspaceId);
  // Drift is dated by the last sync; before a first one the current time stands in.
  const detectedAt = lastSync?.at ?? new Date().toISOString();
  return listed.flatMap(({ id: featureId }) => {
    const manifest = attempt(() => features.manifest(featureId));
    if (!manifest) return [];
    return manifest.components.flatMap((component) => {
      if (component.kind !== "function") return [];
      const ref = { kind: "function", name: component.qname } as const;
      const liveHash = handle.rowFor(ref)?.contentHash ?? null;
      const shippedHash = () =>
        attempt(() => {
          const draft = features.readDraft(featureId, component.id);
          return draft === null ? null : canonicalHash(draft);
        });
      const kind = driftOf(manifest, component, liveHash, shippedHash);
      return kind ? [{ ref, featureId, kind, detectedAt }] : [];
    });
  });
}

type FunctionComponent = Extract<FeatureManifest["components"][number], { kind: "function" }>;

function driftOf(
  { shipped }: FeatureManifest,
  { change, base }: FunctionComponent,
  liveHash: string | null,
  shippedHash: () => string | null,
): DriftItem["kind"] | null {
  // Once shipped, the live code is measured against the feature's draft. A draft that is absent or
  // can't be read gives no verdict.
  if (shipped && change !== "delete") {
    if (liveHash === null) return "missing-live";
    const expected = shippedHash();
    return expected !== null && expected !== liveHash ? "shipped-then-changed" : null;
  }
  // Before shipping, the measure is the base the change started from; a new function has none. A
  // shipped deletion also ends here, so its absence is no drift.
  if (shipped || !base || change === "create") return null;
  if (liveHash === null) return "missing-live";
  return base.contentHash !== liveHash ? "live-changed-since-base" : null;
}

/** One feature with a damaged file doesn't hide the others' drift. */
function attempt<T>(read: () => T): T | null {
  try {
    return read();
  } catch {
    return null;
  }
}
