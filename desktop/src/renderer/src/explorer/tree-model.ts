/** What the App Explorer shows of the application's tree. Everything here only reads its arguments. */
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import { displayNameOf, qnameOf } from "../creator/kinds.ts";
import type { ListRow } from "./tree-keys.ts";

export interface TreeRow extends ListRow {
  node: TreeNode;
}

export interface ExplorerViewModel {
  filtering: boolean;
  rows: readonly TreeRow[];
  /** How many components match the filter. */
  count: number;
  /** The first of them. */
  first: TreeNode | null;
}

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
    return { filtering: false, rows, count: 0, first: null };
  }
  const found = filterTreeByQuery(nodes, query);
  const rows = flattenTree(found.nodes, (id) => overrides.get(id) ?? found.expanded.has(id));
  return { filtering: true, rows, count: found.count, first: found.first };
}

function flattenTree(nodes: readonly TreeNode[], isOpen: (id: string) => boolean): TreeRow[] {
  const rows: TreeRow[] = [];
  const walk = (among: readonly TreeNode[], depth: number, parentId: string | null) => {
    const siblings = among.length;
    let place = 0;
    for (const node of among) {
      place++;
      const { children } = node;
      const expandable = children !== undefined && children.length > 0;
      const expanded = expandable && isOpen(node.id);
      rows.push({ node, depth, parentId, expandable, expanded, place, siblings });
      if (expanded) walk(children, depth + 1, node.id);
    }
  };
  walk(nodes, 0, null);
  return rows;
}

/** The ids from the top down to a component, where the tree first holds it; null when it doesn't. */
export function pathToComponent(nodes: readonly TreeNode[], qname: string): string[] | null {
  for (const { id, ref, children } of nodes) {
    if (ref && qnameOf(ref) === qname) return [id];
    const path = children && pathToComponent(children, qname);
    if (path) return [id, ...path];
  }
  return null;
}

export interface FilteredTree {
  nodes: TreeNode[];
  /** The nodes that stay for the sake of what they hold. */
  expanded: ReadonlySet<string>;
  count: number;
  first: TreeNode | null;
}

const COUNT = /^\d+$/;

/**
 * Keeps the components whose name holds every word of the query, and what leads to them. A component
 * that matches alone keeps all it holds, closed.
 */
export function filterTreeByQuery(nodes: readonly TreeNode[], query: string): FilteredTree {
  const words = wordsOf(query);
  const withForm = query.includes(".");
  const expanded = new Set<string>();
  let count = 0;
  let first: TreeNode | null = null;
  const filter = (siblings: readonly TreeNode[]): TreeNode[] => {
    const kept: TreeNode[] = [];
    for (const node of siblings) {
      const matched = hasWords(matchText(node, withForm), words);
      if (matched) {
        count++;
        first ??= node;
      }
      const before = count;
      const children = node.children ? filter(node.children) : [];
      if (children.length > 0) {
        expanded.add(node.id);
        // A group counts what it holds: now that is what is left of it.
        const counts = !node.ref && node.meta !== undefined && COUNT.test(node.meta);
        kept.push({ ...node, children, ...(counts && { meta: String(count - before) }) });
      } else if (matched) kept.push(node);
    }
    return kept;
  };
  return { nodes: filter(nodes), expanded, count, first };
}

// A loop, since it runs over every component at every key.
function hasWords(text: string, words: readonly string[]): boolean {
  for (const word of words) if (!text.includes(word)) return false;
  return true;
}

export function wordsOf(query: string): string[] {
  return query
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word !== "");
}

/** A function is found by its namespace too; a field by its form only where the query has a dot. */
function matchText({ ref, label }: TreeNode, withForm: boolean): string {
  if (!ref) return "";
  if (ref.kind === "function") return ref.name.toLowerCase();
  return (withForm ? displayNameOf(ref) : label).toLowerCase();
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
