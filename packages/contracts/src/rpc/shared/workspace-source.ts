import * as v from "valibot";
import { creatorAppRefParam } from "../../creator/app-ref.ts";
import { id } from "./building-blocks.ts";

/** Where a new workspace comes from. */
export const workspaceSourceParam = v.variant("kind", [
  v.object({
    kind: v.literal("live"),
    accountId: id,
    app: creatorAppRefParam,
    displayName: v.optional(v.string()),
  }),
  v.object({
    kind: v.literal("ds-file"),
    path: id,
    /** As much of it as is known. */
    app: v.optional(v.partial(creatorAppRefParam)),
    displayName: v.optional(v.string()),
  }),
  v.object({ kind: v.literal("demo") }),
]);
export type NewWorkspaceSource = v.InferOutput<typeof workspaceSourceParam>;
