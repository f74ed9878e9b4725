import * as v from "valibot";
import { id } from "../rpc/shared/building-blocks.ts";

export const componentKindParam = v.picklist([
  "function",
  "form",
  "field",
  "report",
  "page",
  "page_snippet",
  "workflow",
  "schedule",
  "action",
  "approval",
  "blueprint",
  "batch",
  "connection",
  "variable",
]);
export type ComponentKind = v.InferOutput<typeof componentKindParam>;

export const componentRefParam = v.object({
  kind: componentKindParam,
  /** A link name; for a function its dotted name. */
  name: id,
  /** The form of a field, the page of a snippet, the form of an approval, blueprint or batch. */
  parent: v.optional(v.string()),
});
export type ComponentRef = v.InferOutput<typeof componentRefParam>;
