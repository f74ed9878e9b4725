/** The export's own items as nested records: how the mirror shows what the model keeps as text. */
import {
  type DsItem,
  type DsSource,
  groupInner,
  groupText,
  readGroup,
  readRawSection,
} from "../ds/items.ts";
import { normaliseScript, SCRIPT_CONTAINERS } from "../ds/parse-workflows.ts";
import {
  asColonPair,
  asKeyValue,
  compactInner,
  type DsTree,
  type DsTreeValue,
  dedentFollowing,
  headerKey,
  lineIndentAt,
  normKey,
  normWs,
  put,
  unquote,
} from "../ds/values.ts";

export type { DsTree, DsTreeValue };

export function itemsToTree(source: DsSource, items: readonly DsItem[]): DsTree {
  const tree: DsTree = {};
  for (const item of items) {
    const { header, body } = item;
    const setting = asKeyValue(header) ?? (body ? null : asColonPair(header));
    if (setting) {
      const value = unquote(setting.value);
      const more = body ? ` ${compactInner(groupText(source, body))}` : "";
      put(tree, normWs(setting.rawKey), value + more);
    } else if (body) {
      put(tree, headerKey(header) || "(group)", groupValue(source, item, body));
    } else if (header !== "") {
      put(tree, headerKey(header), true);
    }
  }
  return tree;
}

function groupValue(source: DsSource, item: DsItem, body: NonNullable<DsItem["body"]>) {
  const inner = groupInner(source, body);
  if (body.kind === "(" && SCRIPT_CONTAINERS.has(normKey(item.header))) {
    return normaliseScript(inner);
  }
  if (body.kind === "[") return compactInner(inner);
  if (!inner.includes("\n")) return groupText(source, body).trim();
  return itemsToTree(source, readGroup(source, body));
}

/** The items inside a text's first group as a tree, or null when it has no group. */
export function textToTree(text: string): DsTree | null {
  const section = readRawSection(text);
  return section && itemsToTree(section.source, section.items);
}

/** A text that can't be read as items stays readable as lines, without the indent of its place. */
export function textToLines(text: string): string[] {
  const indent = lineIndentAt(text, text.length);
  const closing = text.endsWith(indent) && text.slice(text.lastIndexOf("\n") + 1).trim() === "";
  return dedentFollowing(text, closing ? "" : indent).split("\n");
}

export function textToTreeOrLines(text: string): DsTree | string[] {
  return textToTree(text) ?? textToLines(text);
}

/** The member of a tree whose key says the same, whatever its case and blanks. */
export function memberOf(tree: DsTree, key: string): DsTreeValue | undefined {
  const found = Object.keys(tree).find((name) => normKey(name) === key);
  return found === undefined ? undefined : tree[found];
}

export function isTree(value: DsTreeValue | undefined): value is DsTree {
  return typeof value === "object" && !Array.isArray(value);
}
