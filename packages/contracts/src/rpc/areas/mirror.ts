/*
 * Defines the read side of the mirror: searching components, walking their call and plan graphs,
 * and looking up usage, history, lint findings and drift. Every call carries a workspace id, and
 * most add a component reference, a name or a query. Parameters are schemas that check values at
 * run time, whereas `MirrorResults` exists only for the compiler, so an answer of the wrong shape
 * is not caught here.
 */
import * as v from "valibot";
import { componentKindParam, componentRefParam } from "../../creator/component-ref.ts";
import type { ComponentRef } from "../../creator/component-ref.ts";
import type { LintDiagnostic } from "../../lint-diagnostic.ts";
import type { ComponentDetail, ComponentHistoryEntry } from "../../mirror/component-detail.ts";
import type { CallGraph, PlanGraph } from "../../mirror/component-graphs.ts";
import type { TreeNode } from "../../mirror/component-tree.ts";
import type { DriftItem } from "../../mirror/drift-item.ts";
import type { IndexStats } from "../../mirror/index-stats.ts";
import type {
  GrepHit,
  MentionSuggestion,
  SearchHit,
  UsageHit,
} from "../../mirror/search-results.ts";
import { id, integer } from "../shared/building-blocks.ts";

/**
 * Named after the field so that the schemas below can use the shorthand.
 */
const workspaceId = id;
/**
 * An absent limit stays absent after parsing, so the handler picks the number of hits.
 */
const limit = v.optional(integer());
/**
 * Absent and empty are different inputs: both pass, and `[]` arrives as an empty list.
 */
const kinds = v.optional(v.array(componentKindParam));

/**
 * Kept apart from the map so that its type can be inferred. `qnames` is required but may be empty,
 * while the other two stay undefined when left out.
 */
const planGraphParam = v.object({
  workspaceId,
  /** The plan's components. */
  qnames: v.array(v.string()),
  contextQnames: v.optional(v.array(v.string())),
  maxNeighbors: v.optional(integer()),
});
/**
 * The shape after parsing, which follows the schema when a field is added there.
 */
export type PlanGraphInput = v.InferOutput<typeof planGraphParam>;

/**
 * Defaults are filled in while parsing: `mirror.callGraph` with only a workspace and a qname comes
 * out with direction "both" and depth 1. Fields without a default, such as `regex` or the `mode`
 * of `mirror.whoUses`, remain undefined and their meaning is left to the handler.
 */
export const mirrorParams = {
  "mirror.callGraph": v.object({
    workspaceId,
    /** Or the bare name of a function. */
    qname: id,
    direction: v.optional(v.picklist(["callers", "callees", "both"]), "both"),
    /** Held to 1 to 3. */
    depth: v.optional(integer(), 1),
  }),
  "mirror.drift": v.object({ workspaceId }),
  "mirror.getComponent": v.object({ workspaceId, ref: componentRefParam }),
  "mirror.grep": v.object({
    workspaceId,
    pattern: v.string(),
    regex: v.optional(v.boolean()),
    caseSensitive: v.optional(v.boolean()),
    limit,
    kinds,
  }),
  "mirror.history": v.object({ workspaceId, ref: componentRefParam }),
  "mirror.lint": v.object({
    workspaceId,
    /** Without `code`: one component's stored findings, or all. */
    qname: v.optional(v.string()),
    code: v.optional(v.string()),
    featureId: v.optional(v.string()),
    componentId: v.optional(v.string()),
  }),
  "mirror.mentions": v.object({
    workspaceId,
    query: v.string(),
    featureId: v.optional(v.string()),
    limit,
  }),
  "mirror.planGraph": planGraphParam,
  "mirror.search": v.object({ workspaceId, query: v.string(), kinds, limit }),
  "mirror.stats": v.object({ workspaceId }),
  "mirror.tree": v.object({ workspaceId }),
  "mirror.whoUses": v.object({
    workspaceId,
    form: id,
    field: v.optional(v.string()),
    mode: v.optional(v.picklist(["read", "write", "any"])),
  }),
};

/** A finding with the component it stands in, where that is not asked for by name. */
export type MirrorLintDiagnostic = LintDiagnostic & { ref?: ComponentRef };

/** What each method answers; one that is not named here answers `unknown`. */
export interface MirrorResults {
  "mirror.callGraph": CallGraph;
  "mirror.drift": DriftItem[];
  "mirror.getComponent": ComponentDetail;
  "mirror.grep": GrepHit[];
  /** Newest first. */
  "mirror.history": ComponentHistoryEntry[];
  "mirror.lint": MirrorLintDiagnostic[];
  "mirror.mentions": MentionSuggestion[];
  "mirror.planGraph": PlanGraph;
  "mirror.search": SearchHit[];
  /** Null while the workspace has no index. */
  "mirror.stats": IndexStats | null;
  "mirror.tree": TreeNode[];
  "mirror.whoUses": UsageHit[];
}
