/** What the App Explorer shows of the application's tree. Everything here only reads its arguments. */
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import { displayNameOf } from "../creator/kinds.ts";
import type { ListRow } from "./tree-keys.ts";

export interface TreeRow extends ListRow {
  node: TreeNode;
}

export interface ExplorerViewModel {
  filtering: boolean;
  rows: readonly TreeRow[];
  /** The nodes whose own name matches the filter. */
  matched: ReadonlySet<string>;
}

const NOTHING: ReadonlySet<string> = new Set();

export interface ExplorerState {
  nodes: readonly TreeNode[];
  query: string;
  /** What the user has open; null until they open or close anything. */
  expanded: ReadonlySet<string> | null;
  /** While a filter decides what is open, what the user opened (true) or closed (false) against it. */
  overrides: ReadonlyMap<string, boolean>;
}

export function explorerViewModel({
  nodes,
  query,
  expanded,
  overrides,
}: ExplorerState): ExplorerViewModel {
  if (wordsOf(query).length === 0) {
    const [first] = nodes;
    const open = expanded ?? new Set(first && [first.id]);
    const rows = flattenTree(nodes, (id) => open.has(id));
    return { filtering: false, rows, matched: NOTHING };
  }
  const found = filterTreeByQuery(nodes, query);
  const isOpen = (id: string) => overrides.get(id) ?? found.expanded.has(id);
  return { filtering: true, rows: flattenTree(found.nodes, isOpen), matched: found.matched };
}

function flattenTree(nodes: readonly TreeNode[], isOpen: (id: string) => boolean): TreeRow[] {
  const rows: TreeRow[] = [];
  const walk = (siblings: readonly TreeNode[], depth: number, parentId: string | null) => {
    for (const [index, node] of siblings.entries()) {
      const children = node.children ?? [];
      const expandable = children.length > 0;
      const expanded = expandable && isOpen(node.id);
      const place = index + 1;
      rows.push({ node, depth, parentId, expandable, expanded, place, siblings: siblings.length });
      if (expanded) walk(children, depth + 1, node.id);
    }
  };
  walk(nodes, 0, null);
  return rows;
}

export interface FilteredTree {
  nodes: TreeNode[];
  /** The nodes that stay for the sake of what they hold. */
  expanded: ReadonlySet<string>;
  matched: ReadonlySet<string>;
}

const COUNT = /^\d+$/;

/**
 * Keeps the components whose name holds every word of the query, and what leads to them. A component
 * that matches alone keeps all it holds, closed.
 */
export function filterTreeByQuery(nodes: readonly TreeNode[], query: string): FilteredTree {
  const words = wordsOf(query);
  const expanded = new Set<string>();
  const matched = new Set<string>();
  const matches = (node: TreeNode) => {
    const text = matchText(node, query);
    return words.every((word) => text.includes(word));
  };
  const filter = (siblings: readonly TreeNode[]): TreeNode[] => {
    const kept: TreeNode[] = [];
    for (const node of siblings) {
      const before = matched.size;
      const children = node.children ? filter(node.children) : [];
      if (matches(node)) matched.add(node.id);
      if (children.length > 0) {
        expanded.add(node.id);
        // A group counts what it holds: now that is what is left of it.
        const counts = !node.ref && node.meta !== undefined && COUNT.test(node.meta);
        const meta = counts && { meta: String(matched.size - before) };
        kept.push({ ...node, children, ...meta });
      } else if (matched.has(node.id)) kept.push(node);
    }
    return kept;
  };
  return { nodes: filter(nodes), expanded, matched };
}

export function wordsOf(query: string): string[] {
  return query
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word !== "");
}

/** A function is found by its namespace too; a field by its form only where the query has a dot. */
function matchText({ ref, label }: TreeNode, query: string): string {
  if (!ref) return "";
  const whole = ref.kind === "function" || query.includes(".");
  return (whole ? displayNameOf(ref) : label).toLowerCase();
}

const FUNCTIONS_GROUP = "group:functions";
const FORMS_GROUP = "group:forms";
const WORKFLOWS_GROUP = "group:workflows";
/** The functions without a namespace. */
const PLAIN_FUNCTIONS = { id: "group:ns:_global", label: "No namespace" };
/** The new group follows the first of these that there is. */
const BEFORE_WORKFLOWS = ["group:pages", "group:reports", FORMS_GROUP, FUNCTIONS_GROUP];

/** Gathers the workflows of all forms in a group of their own, beside where each form holds them. */
export function addWorkflowsGroup(delivered: readonly TreeNode[]): TreeNode[] {
  const nodes = delivered.map(relabelled);
  if (nodes.some(({ id }) => id === WORKFLOWS_GROUP)) return nodes;
  const forms = nodes.find(({ id }) => id === FORMS_GROUP)?.children ?? [];
  const children = forms.flatMap((form): TreeNode[] => {
    const id = `${WORKFLOWS_GROUP}/${form.id}`;
    const workflows = workflowsOf(form).map((each) => ({ ...each, id: `${id}/${each.id}` }));
    if (workflows.length === 0) return [];
    return [
      { id, label: form.label, kind: "group", meta: String(workflows.length), children: workflows },
    ];
  });
  if (children.length === 0) return nodes;
  const total = children.reduce((sum, form) => sum + (form.children?.length ?? 0), 0);
  const before = BEFORE_WORKFLOWS.map((id) => nodes.findIndex((node) => node.id === id));
  const at = before.find((index) => index >= 0) ?? nodes.length - 1;
  return nodes.toSpliced(at + 1, 0, {
    id: WORKFLOWS_GROUP,
    label: "Workflows",
    kind: "group",
    meta: String(total),
    children,
  });
}

function relabelled(node: TreeNode): TreeNode {
  if (node.id === PLAIN_FUNCTIONS.id) return { ...node, label: PLAIN_FUNCTIONS.label };
  if (node.id !== FUNCTIONS_GROUP || !node.children) return node;
  return { ...node, children: node.children.map(relabelled) };
}

function workflowsOf(form: TreeNode): TreeNode[] {
  const groups = (form.children ?? []).filter(
    ({ ref, children }) => !ref && children?.every(({ kind }) => kind === "workflow"),
  );
  return groups.flatMap(({ children = [] }) => children);
}
