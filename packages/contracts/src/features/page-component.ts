import * as v from "valibot";
import { id, integer } from "../rpc/shared/building-blocks.ts";
import { changing } from "./component-base.ts";

const embedKind = v.picklist(["form", "report"]);
/** Rows count from 1. */
const row = integer(1);
/** Absent puts the new row at the end, 0 at the top. */
const afterRow = v.optional(integer(0));

/** One edit of a page's layout; they are made in order. */
export const pageLayoutOpSchema = v.variant("op", [
  v.object({ op: v.literal("embedForm"), form: id, afterRow }),
  v.object({ op: v.literal("embedReport"), report: id, afterRow }),
  v.object({ op: v.literal("moveRow"), from: row, to: row }),
  v.object({ op: v.literal("removeElement"), kind: embedKind, name: id }),
]);
export type PageLayoutOp = v.InferOutput<typeof pageLayoutOpSchema>;

export const pageComponentSchema = v.object({
  ...changing("page"),
  name: id,
  displayName: v.optional(v.string()),
  params: v.optional(v.array(v.object({ name: v.string(), type: v.optional(v.string()) })), []),
  scriptFile: v.optional(v.string()),
  snippetFile: v.optional(v.string()),
  layoutOps: v.optional(v.array(pageLayoutOpSchema)),
  /** The page as the draft saw it. Live differs: somebody else changed it meanwhile. */
  previous: v.optional(
    v.object({
      embeds: v.optional(v.array(v.object({ kind: embedKind, name: id }))),
      params: v.optional(v.array(v.string())),
      hasScript: v.optional(v.boolean()),
    }),
  ),
});
export type PageComponent = v.InferOutput<typeof pageComponentSchema>;
