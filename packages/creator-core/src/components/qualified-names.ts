/**
 * Every component of a Creator application has one qualified name, `<prefix>:<name>`. It is the key
 * by which the index, the call graph, features and mentions refer to the component.
 *
 * Names keep their case here; whoever compares them lowers both sides first.
 */

import type { ComponentKind, ComponentRef } from "@torvel/contracts/creator/component-ref";

export type { ComponentKind, ComponentRef };

/** In the order in which kinds are always listed. */
export const QNAME_PREFIX = {
  function: "fn",
  form: "form",
  field: "field",
  report: "report",
  page: "page",
  page_snippet: "snippet",
  workflow: "wf",
  schedule: "sched",
  action: "action",
  approval: "approval",
  blueprint: "blueprint",
  batch: "batch",
  connection: "conn",
  variable: "var",
} as const satisfies Record<ComponentKind, string>;

export const PREFIX_TO_KIND: ReadonlyMap<string, ComponentKind> = new Map(
  Object.entries(QNAME_PREFIX).map(([kind, prefix]) => [prefix, kind as ComponentKind]),
);

/** The fields that every form has without declaring them. */
export const SYSTEM_FIELDS = [
  "ID",
  "Added_Time",
  "Modified_Time",
  "Added_User",
  "Modified_User",
  "Added_User_IP_Address",
  "Modified_User_IP_Address",
] as const;

/** What stands between the parent and the name of the kinds that are named within a parent. */
const PARENT_SEPARATOR: Partial<Record<ComponentKind, string>> = { field: ".", page_snippet: "/" };

export function qnameOf(ref: ComponentRef): string {
  const separator = PARENT_SEPARATOR[ref.kind];
  const scope = separator === undefined ? "" : `${ref.parent ?? "?"}${separator}`;
  return `${QNAME_PREFIX[ref.kind]}:${scope}${ref.name}`;
}

/** The reference that a qualified name stands for; null when the text is not a qualified name. */
export function parseQname(qname: string): ComponentRef | null {
  const colon = qname.indexOf(":");
  const kind = PREFIX_TO_KIND.get(qname.slice(0, Math.max(colon, 0)));
  const rest = qname.slice(colon + 1);
  if (!kind || rest === "") return null;
  const separator = PARENT_SEPARATOR[kind];
  if (separator === undefined) return { kind, name: rest };
  const split = rest.indexOf(separator);
  if (split <= 0) return null;
  return { kind, name: rest.slice(split + 1), parent: rest.slice(0, split) };
}

/** Splits a function's own name, without the prefix `fn:`, at its first dot. */
export function splitFunctionQname(functionQname: string): {
  namespace: string | null;
  name: string;
} {
  const dot = functionQname.indexOf(".");
  if (dot < 0) return { namespace: null, name: functionQname };
  return { namespace: functionQname.slice(0, dot), name: functionQname.slice(dot + 1) };
}
