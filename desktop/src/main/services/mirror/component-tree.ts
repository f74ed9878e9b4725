/** The application as a tree for the explorer: by kind, and once more under the form it belongs to. */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import { byCodeUnits } from "@torvel/creator-core/index/ordering";
import { GLOBAL_NAMESPACE } from "./component-search.ts";
import { flagsOf, type IndexHandle, refOf } from "./index-handle.ts";

interface TreeRow {
  id: number;
  qname: string;
  kind: ComponentKind;
  name: string;
  namespace: string | null;
  parentQname: string | null;
  returnType: string | null;
  flags: string | null;
  ord: number | null;
  changedAt: string | null;
  /** Of fields and reports. */
  type: string | null;
  /** Of fields: with the names of the fields around it. */
  path: string | null;
}

/**
 * The database reads synchronously, so this bounds how long one read holds up the event loop. A
 * larger number means longer pauses, a smaller one more reads.
 */
const ROWS_AT_ONCE = 2500;

/** What a form's own group holds, besides its fields. */
const FORM_GROUPS: readonly [ComponentKind, string][] = [
  ["workflow", "Workflows"],
  ["action", "Actions"],
  ["schedule", "Schedules"],
  ["report", "Reports"],
  ["approval", "Approvals"],
  ["blueprint", "Blueprints"],
  ["batch", "Batch workflows"],
];

/**
 * Each entry holds the kind, the end of the group's id and the label. Workflows and actions have
 * no entry, so they show only under their form.
 */
const LATER_GROUPS: readonly [ComponentKind, string, string][] = [
  ["schedule", "schedules", "Schedules"],
  ["approval", "approvals", "Approvals"],
  ["blueprint", "blueprints", "Blueprints"],
  ["batch", "batch", "Batch workflows"],
  ["connection", "connections", "Connections"],
  ["variable", "variables", "Variables"],
];

/**
 * Made once, since byName calls it for each comparison.
 */
const collator = new Intl.Collator();

export async function buildTree(handle: IndexHandle): Promise<TreeNode[]> {
  const rows = await readRows(handle);
  const byKind = Map.groupBy(rows, ({ kind }) => kind);
  // Grouping keeps the order of the rows, so a form's children stay in the order of the
  // application, while ofKind sorts by name. Rows without a parent gather under null, which no
  // lookup here asks for.
  const children = Map.groupBy(rows, ({ parentQname }) => parentQname);
  const ofKind = (kind: ComponentKind) => byName(byKind.get(kind) ?? [], ({ name }) => name);

  const forms = ofKind("form").map((form) => formNode(form, children.get(form.qname) ?? []));
  const reports = ofKind("report").map((row) => leaf(row, "", row.type));
  const pages = ofKind("page").map((page) => {
    const snippets = (children.get(page.qname) ?? []).map((row) => leaf(row));
    return { ...leaf(page), ...(snippets.length > 0 && { children: snippets }) };
  });
  const groups = [
    functionsGroup(byKind.get("function") ?? []),
    group("group:forms", "Forms", forms),
    group("group:reports", "Reports", reports),
    group("group:pages", "Pages", pages),
    ...LATER_GROUPS.map(([kind, id, label]) =>
      group(
        `group:${id}`,
        label,
        ofKind(kind).map((row) => leaf(row)),
      ),
    ),
  ];
  // An empty group disappears here, so an application without batch workflows has no such entry.
  return groups.filter((node) => node.children?.length !== 0);
}

/** The visible components in the order of the application. Other work goes on between the reads. */
export async function readRows(handle: IndexHandle): Promise<TreeRow[]> {
  // Each read goes on after the last id seen, which needs the rows in id order; the order for
  // display is made only at the end.
  const page = handle.stmt(
    `SELECT id, qname, kind, name, namespace, parent_qname AS parentQname,
       return_type AS returnType, flags, ord, changed_at AS changedAt,
       CASE kind WHEN 'field' THEN attrs_json ->> 'type'
         WHEN 'report' THEN attrs_json ->> 'reportKind' END AS type,
       CASE kind WHEN 'field' THEN attrs_json ->> 'path' END AS path
     FROM components WHERE deleted_at IS NULL AND hidden = 0 AND id > ? ORDER BY id
     LIMIT ${ROWS_AT_ONCE}`,
  );
  const rows: TreeRow[] = [];
  for (;;) {
    // Before the first row is read, -1 stands below the ids, so none is passed over.
    const read = page.all(rows.at(-1)?.id ?? -1) as TreeRow[];
    rows.push(...read);
    // A short read is the last one. With exactly 5000 rows the third read is empty and ends the
    // loop.
    if (read.length < ROWS_AT_ONCE) break;
    await nextTurn();
  }
  // The sort is stable, so rows with the same ord keep their id order; a missing ord counts as 0.
  return rows.sort((a, b) => (a.ord ?? 0) - (b.ord ?? 0));
}

function functionsGroup(functions: readonly TreeRow[]): TreeNode {
  const namespaces = Map.groupBy(functions, ({ namespace }) => namespace ?? GLOBAL_NAMESPACE);
  // The global namespace leaves the sorted names and is added again at the end, so it comes last
  // whatever the others are called. Functions without a namespace fall into it too.
  const own = byName([...namespaces.keys()], (name) => name).filter(
    (name) => name !== GLOBAL_NAMESPACE,
  );
  const nodes = [...own, GLOBAL_NAMESPACE].flatMap((namespace) => {
    const members = namespaces.get(namespace);
    if (!members) return [];
    const leaves = byName(members, ({ name }) => name).map((row) => leaf(row, "", row.returnType));
    const label = namespace === GLOBAL_NAMESPACE ? "Global" : namespace;
    return [group(`group:ns:${namespace}`, label, leaves)];
  });
  // The count is of functions; the default would give the number of namespaces.
  return group("group:functions", "Functions", nodes, String(functions.length));
}

function formNode(form: TreeRow, children: readonly TreeRow[]): TreeNode {
  const fields = children.filter(({ kind }) => kind === "field");
  const groups = [
    group(`group:${form.qname}:fields`, "Fields", fieldNodes(fields), String(fields.length)),
    ...FORM_GROUPS.map(([kind, label]) => {
      const rows = children.filter((row) => row.kind === kind);
      // The form's qname goes before the id because the same component may have a leaf in a top
      // group, and ids must differ over the whole tree. Fields need no prefix, as they appear only
      // here.
      const leaves = rows.map((row) => leaf(row, `${form.qname}/`, row.type));
      return group(`group:${form.qname}:${kind}`, label, leaves);
    }),
  ].filter((node) => node.children?.length !== 0);
  const count = `${fields.length} ${fields.length === 1 ? "field" : "fields"}`;
  return { ...leaf(form, "", count), ...(groups.length > 0 && { children: groups }) };
}

/** The columns of a grid and the parts of a composite field stand under that field. */
function fieldNodes(fields: readonly TreeRow[]): TreeNode[] {
  const nodeByPath = new Map<string, TreeNode>();
  const top: TreeNode[] = [];
  // A parent is found only if it came earlier, so nesting rests on the order of the fields. One
  // that comes before its parent stays at the top.
  for (const field of fields) {
    const path = field.path ?? field.name;
    const node = leaf(field, "", field.type);
    // For the path Address.City the cut gives Address, and the node goes under that field if the
    // map has it. A path without a dot, or with its only dot in front, has no parent.
    const dot = path.lastIndexOf(".");
    const parent = dot > 0 ? nodeByPath.get(path.slice(0, dot)) : undefined;
    // The list is made with the first child, so a plain field has no children property.
    if (parent) (parent.children ??= []).push(node);
    else top.push(node);
    nodeByPath.set(path, node);
  }
  return top;
}

/**
 * Empty meta, flags and change time are left out of the node rather than set to null. The prefix
 * changes the id only; the ref stays that of the component.
 */
export function leaf(row: TreeRow, idPrefix = "", meta: string | null = null): TreeNode {
  const flags = flagsOf(row);
  return {
    id: `${idPrefix}${row.qname}`,
    label: row.name,
    kind: row.kind,
    ref: refOf(row),
    ...(meta && { meta }),
    ...(flags.length > 0 && { flags }),
    ...(row.changedAt && { changedAt: row.changedAt }),
  };
}

export function group(
  id: string,
  label: string,
  children: TreeNode[],
  meta = String(children.length),
): TreeNode {
  return { id, label, kind: "group", meta, children };
}

/** Letter case matters only between names that are the same without it. */
function byName<T>(items: readonly T[], nameOf: (item: T) => string): T[] {
  // The lowercase key is worked out once per item and not at each comparison. For Orders and
  // orders the keys tie, and the names as written decide.
  return items
    .map((item) => ({ item, name: nameOf(item), key: nameOf(item).toLowerCase() }))
    .sort((a, b) => collator.compare(a.key, b.key) || byCodeUnits(a.name, b.name))
    .map(({ item }) => item);
}
