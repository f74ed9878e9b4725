import * as v from "valibot";
import { id } from "./building-blocks.ts";

/** What the changes of a feature are compared with. */
export const compareBaseParam = v.variant("kind", [
  v.object({ kind: v.literal("live") }),
  v.object({ kind: v.literal("feature-start") }),
  v.object({ kind: v.literal("checkpoint"), checkpointId: id }),
  v.object({ kind: v.literal("turn"), threadId: id, turnId: id }),
]);
export type CompareBase = v.InferOutput<typeof compareBaseParam>;
