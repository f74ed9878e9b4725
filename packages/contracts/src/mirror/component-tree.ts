import type { ComponentKind, ComponentRef } from "../creator/component-ref.ts";

/** A node of the application's tree. */
export interface TreeNode {
  /** Unique within the tree: a form's report stands twice, under two ids. */
  id: string;
  label: string;
  kind: ComponentKind | "group";
  /** Groups have none. */
  ref?: ComponentRef;
  /** Short text beside the label. */
  meta?: string;
  flags?: string[];
  changedAt?: string;
  children?: TreeNode[];
}
