/** How the window speaks of the kinds of components. Their names and prefixes are the model's. */
import type { ComponentKind, ComponentRef } from "@torvel/creator-core/components/qualified-names";

export {
  parseQname,
  PREFIX_TO_KIND,
  QNAME_PREFIX,
  qnameOf,
} from "@torvel/creator-core/components/qualified-names";
export type { ComponentKind, ComponentRef };

export interface KindMeta {
  /** Inside a sentence. */
  label: string;
  /** As a group's heading. */
  plural: string;
  /** Kinds that are shown together. */
  family: string;
}

export const KIND_META: Record<ComponentKind, KindMeta> = {
  function: { label: "function", plural: "Functions", family: "function" },
  form: { label: "form", plural: "Forms", family: "form" },
  field: { label: "field", plural: "Fields", family: "form" },
  report: { label: "report", plural: "Reports", family: "report" },
  page: { label: "page", plural: "Pages", family: "page" },
  page_snippet: { label: "snippet", plural: "Page snippets", family: "page" },
  workflow: { label: "workflow", plural: "Workflows", family: "workflow" },
  schedule: { label: "schedule", plural: "Schedules", family: "schedule" },
  action: { label: "action", plural: "Actions", family: "workflow" },
  approval: { label: "approval", plural: "Approvals", family: "approval" },
  blueprint: { label: "blueprint", plural: "Blueprints", family: "blueprint" },
  batch: { label: "batch workflow", plural: "Batch workflows", family: "batch" },
  connection: { label: "connection", plural: "Connections", family: "admin" },
  variable: { label: "variable", plural: "Variables", family: "admin" },
};

/** The name people know a component by: a field with its form, a snippet with its page. */
export function displayNameOf({ kind, name, parent }: ComponentRef): string {
  if (!parent) return name;
  if (kind === "field") return `${parent}.${name}`;
  return kind === "page_snippet" ? `${parent}/${name}` : name;
}

export const FUNCTION_RETURN_TYPES = [
  "void",
  "string",
  "int",
  "decimal",
  "bool",
  "map",
  "list",
  "date",
  "datetime",
].map((type) => ({ value: type, label: type }));
