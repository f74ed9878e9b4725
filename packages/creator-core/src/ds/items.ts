/**
 * The shape of an export, below its meaning: the inside of every group is a list of items, each a
 * header with an optional group. A reader steps over the groups inside, so reading all items of all
 * groups costs about one more pass over the text.
 */
import { closeOf, type DsScan, scanDs } from "./scan.ts";
import {
  findAssign,
  findColon,
  isOpener,
  skipStringAt,
  skipTrivia,
  splitInlineAssignments,
} from "./values.ts";

/** A text together with its scan. */
export interface DsSource {
  text: string;
  scan: DsScan;
}

export interface DsGroup {
  kind: "{" | "(" | "[";
  /** Offsets of the two brackets. */
  open: number;
  close: number;
}

export interface DsItem {
  start: number;
  /** Empty for a bare group. May span lines when it holds a group itself. */
  header: string;
  body: DsGroup | null;
  /** The offset just after the item's last character. */
  end: number;
}

const LF = 10;
const QUOTE = 34;
const STAR = 42;
const SLASH = 47;

export function sourceOf(text: string): DsSource {
  return { text, scan: scanDs(text) };
}

/** The items between two offsets. */
export function readItems(source: DsSource, from: number, to: number): DsItem[] {
  const { text } = source;
  const items: DsItem[] = [];
  /** The last header without a group: one on a following line may still be its own. */
  let waiting: { item: DsItem; trailing: DsGroup | null } | null = null;

  for (let at = skipTrivia(text, from, to); at < to; at = skipTrivia(text, at, to)) {
    const group = groupAt(source, at, to);
    if (group) {
      at = group.close + 1;
      if (waiting) {
        waiting.item.body = group;
        waiting.item.end = at;
        waiting = null;
      } else {
        items.push({ start: group.open, header: "", body: group, end: at });
      }
      continue;
    }
    if (waiting) settle(source, waiting.item, waiting.trailing);
    const line = readHeaderLine(source, at, to);
    const header = text.slice(at, line.end).trimEnd();
    const settings = splitInlineAssignments(header);
    if (settings) {
      for (const { text: setting, offset } of settings) {
        const start = at + offset;
        items.push({ start, header: setting, body: null, end: start + setting.length });
      }
      waiting = null;
    } else {
      const item = { start: at, header, body: null, end: at + header.length };
      items.push(item);
      waiting = { item, trailing: line.trailing };
    }
    at = line.end;
  }
  if (waiting) settle(source, waiting.item, waiting.trailing);
  return items;
}

/** The group whose opening bracket is at an offset, when it closes before `to`. */
function groupAt(source: DsSource, offset: number, to: number): DsGroup | null {
  if (!isOpener(source.text.charCodeAt(offset))) return null;
  const close = closeOf(source.scan, offset);
  if (close < 0 || close >= to) return null;
  return { kind: source.text.charAt(offset) as DsGroup["kind"], open: offset, close };
}

/**
 * Reads to the end of a header's line. A group on the line is stepped over, and the line then goes on
 * where the group closed. `trailing` is the group that ends the line.
 */
function readHeaderLine(
  source: DsSource,
  from: number,
  to: number,
): { end: number; trailing: DsGroup | null } {
  const { text } = source;
  let trailing: DsGroup | null = null;
  let at = from;
  while (at < to) {
    const char = text.charCodeAt(at);
    if (char === LF) break;
    if (char === QUOTE) {
      trailing = null;
      at = skipStringAt(text, at, to);
    } else if (char === SLASH && text.charCodeAt(at + 1) === SLASH) {
      break;
    } else if (char === SLASH && text.charCodeAt(at + 1) === STAR) {
      const end = text.indexOf("*/", at + 2);
      at = end < 0 ? to : Math.min(end + 2, to);
    } else {
      const group = groupAt(source, at, to);
      if (group) trailing = group;
      else if (char !== 32 && char !== 9 && char !== 13) trailing = null;
      at = group ? group.close + 1 : at + 1;
    }
  }
  return { end: at, trailing };
}

/**
 * `form Orders {` reads like `form Orders` with the group on the next line. In `values = {"a"}` the
 * group is part of the value and stays in the header.
 */
function settle(source: DsSource, item: DsItem, trailing: DsGroup | null): void {
  if (!trailing) return;
  const header = source.text.slice(item.start, trailing.open).trimEnd();
  if (header === "" || findAssign(header) >= 0 || findColon(header) >= 0) return;
  item.header = header;
  item.body = trailing;
}

export function readGroup(source: DsSource, group: DsGroup): DsItem[] {
  return readItems(source, group.open + 1, group.close);
}

/** The text between a group's brackets. */
export function groupInner(source: DsSource, group: DsGroup): string {
  return source.text.slice(group.open + 1, group.close);
}

/** A group's text with its brackets. */
export function groupText(source: DsSource, group: DsGroup): string {
  return source.text.slice(group.open, group.close + 1);
}

export function itemText(source: DsSource, item: DsItem): string {
  return source.text.slice(item.start, itemEnd(item));
}

/** The offset just after an item with its group. */
export function itemEnd(item: DsItem): number {
  return Math.max(item.end, item.body ? item.body.close + 1 : 0);
}

/** Reads a section kept as text: the items of its first group, null when it has no group. */
export function readRawSection(text: string): { source: DsSource; items: DsItem[] } | null {
  const source = sourceOf(text);
  const section = readItems(source, 0, text.length).find((item) => item.body);
  return section?.body ? { source, items: readGroup(source, section.body) } : null;
}
