import * as v from "valibot";
import { id } from "../rpc/shared/building-blocks.ts";

/** In the order in which they are always listed. */
export const COMPONENT_KINDS = [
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
] as const;

export const componentKindParam = v.picklist(COMPONENT_KINDS);
export type ComponentKind = v.InferOutput<typeof componentKindParam>;

export const componentRefParam = v.object({
  kind: componentKindParam,
  /**
   * The component's own name: a link name, `Namespace.Name` for a function, the identifier of a page
   * snippet, or a dotted path for a field inside a subform or composite field.
   */
  name: id,
  /**
   * The form of a field, the page of a page snippet. Automation may carry its form here, which takes
   * no part in the qualified name.
   */
  parent: v.optional(v.string()),
});
export type ComponentRef = v.InferOutput<typeof componentRefParam>;
