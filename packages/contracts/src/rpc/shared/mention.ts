import * as v from "valibot";
import { componentRefParam } from "../../creator/component-ref.ts";
import { id } from "./building-blocks.ts";

/** What a message points at. */
export const mentionParam = v.variant("type", [
  v.object({ type: v.literal("component"), ref: componentRefParam }),
  v.object({ type: v.literal("feature"), featureId: id }),
  v.object({ type: v.literal("knowledge"), docId: id }),
  v.object({ type: v.literal("file"), path: id }),
  v.object({
    type: v.literal("special"),
    name: v.picklist(["diff", "errors", "tests", "todos", "plan", "selection", "browser", "live"]),
    /** The selected text, or the name of the function whose live code is meant. */
    arg: v.optional(v.string()),
  }),
]);
export type Mention = v.InferOutput<typeof mentionParam>;
