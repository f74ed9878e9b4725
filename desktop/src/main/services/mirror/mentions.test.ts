import type { FeatureManifest } from "@torvel/contracts/features/feature-manifest";
import { canonicalHash } from "@torvel/creator-core/hashes/canonical-code";
import { beforeEach, expect, test } from "vitest";
import type { FeaturesService } from "../features/features-service.ts";
import type { KnowledgeService } from "../knowledge/knowledge-service.ts";
import { mirrorServiceModule } from "./mirror-module.ts";
import type { MirrorService } from "./mirror-service.ts";
import { createMirrorContext, pullInto, WORKSPACE_ID as workspaceId } from "./test-mirror.ts";

const SHIPPED = { at: "2026-01-01", runId: "run_1", target: "live" };

let mirror: MirrorService;
let features: Partial<FeaturesService>;
let knowledge: Partial<KnowledgeService>;
let manifest: Partial<FeatureManifest>;

beforeEach(async () => {
  const { ctx, root } = createMirrorContext();
  await pullInto(root);
  mirrorServiceModule.register(ctx);
  mirror = ctx.services.get("mirror");
  manifest = { components: [], references: [] };
  features = {
    listForWorkspace: () => [
      { id: "f1", displayId: "001", title: "Loyalty points", status: "draft" },
    ],
    // Reads the variable at each call, so a test can put another manifest in place after the
    // service is registered.
    manifest: () => manifest as FeatureManifest,
    readDraft: () => null,
  };
  knowledge = {
    pack: () => ({
      docs: [{ id: "d1", title: "Orders in Deluge", tags: ["form"], summary: "…", tokensEst: 5 }],
    }),
    searchProjectDocs: async () => [{ path: "docs/orders.md", title: "" }],
  };
  ctx.services.provide("features", features as FeaturesService);
  ctx.services.provide("knowledge", knowledge as KnowledgeService);
});

/**
 * The fields in more come last and win, so a test can turn the modification into a creation or add
 * a base.
 */
const fn = (qname: string, more: object = {}) => ({
  id: qname,
  kind: "function" as const,
  change: "modify" as const,
  dependsOn: [],
  qname,
  file: "a.deluge",
  ...more,
});

test("an @ offers a few things of each kind, or many of the one asked for", async () => {
  manifest.components = [fn("Orders.Update_Status")] as FeatureManifest["components"];
  const ask = (query: string, options?: { featureId?: string; limit?: number }) =>
    mirror.mentions(workspaceId, query, options);
  // A set keeps the order of first appearance, so this also checks the order in which the groups
  // are shown.
  const groups = async (...args: Parameters<typeof ask>) => [
    ...new Set((await ask(...args)).map(({ group }) => group)),
  ];

  // A bare @ has no terms, so the search adds no components of its own; the feature's function
  // comes from its manifest.
  expect(await groups("@", { featureId: "f1" })).toEqual(["suggested", "features", "special"]);
  expect((await ask("@", { featureId: "f1" }))[0]?.id).toBe("fn:Orders.Update_Status");
  // No feature id means no suggestions, neither the label 001 Loyalty points nor the name of a
  // special matches, and so three groups are absent.
  expect(await groups("@orders")).toEqual([
    "functions",
    "forms",
    "fields",
    "reports",
    "knowledge",
    "files",
  ]);
  expect(await groups("form:o")).toEqual(["forms"]);
  expect(await groups("feat:points")).toEqual(["features"]);

  // Before the slash stands the form, after it the text to look for among its fields.
  const fields = await ask("orders/st");
  expect(fields.map(({ label }) => label)).toContain("Orders.Status");
  expect(fields.every(({ group }) => group === "fields")).toBe(true);
  const [live] = await ask("LIVE:update_status");
  expect(live?.mention).toEqual({ type: "special", name: "live", arg: "Orders.Update_Status" });

  // An error in one source must not reach the caller. The limit of 50 leaves room for the group,
  // so its absence comes from the error and not from the cut.
  knowledge.pack = () => {
    throw new Error("no pack");
  };
  expect(await groups("@orders", { limit: 50 })).not.toContain("knowledge");
});

test("drift of the functions that features change", () => {
  const name = "Orders.Update_Status";
  const code = mirror.functionSource(workspaceId, name)!;
  const drift = (component: object, shipped = false, draft: string | null = null) => {
    features.readDraft = () => draft;
    manifest = { components: [component] as FeatureManifest["components"] };
    if (shipped) manifest.shipped = SHIPPED;
    return mirror.drift(workspaceId).map(({ kind }) => kind);
  };
  // The hash of the live code itself, so a function with this base counts as unchanged.
  const base = { contentHash: canonicalHash(code), pulledAt: "" };

  expect(drift(fn(name, { base }))).toEqual([]);
  expect(drift(fn(name, { base: { ...base, contentHash: "old" } }))).toEqual([
    "live-changed-since-base",
  ]);
  expect(drift(fn("Gone.away", { base }))).toEqual(["missing-live"]);
  expect(drift(fn("Not.yet_made", { change: "create" }))).toEqual([]);

  // Doubled line breaks leave the canonical hash as it was, so layout alone is no drift.
  expect(drift(fn(name), true, code.replaceAll("\n", "\n\n"))).toEqual([]);
  // The last character, the closing brace, is taken off and put back after one more statement,
  // which does change the hash.
  expect(drift(fn(name), true, `${code.slice(0, -1)}\tinfo 1;\n}`)).toEqual([
    "shipped-then-changed",
  ]);
  expect(drift(fn("Gone.away"), true)).toEqual(["missing-live"]);
  // It was to go, and it went.
  expect(drift(fn("Gone.away", { base, change: "delete" }), true)).toEqual([]);
});
