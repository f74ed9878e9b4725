/** Reads pages: their ZML markup, the scripts inside it and the reports it embeds. */
import type { DsPage, DsPageParam, DsPageSnippet } from "../model/app-model.ts";
import { type DsGroup, type DsItem, groupInner, readGroup } from "./items.ts";
import { type DsContext, rangeOf } from "./parse-context.ts";
import { definedOnly } from "./records.ts";
import {
  asKeyValue,
  decodeEscapes,
  lineIndentAt,
  normKey,
  splitTopLevel,
  stripTabs,
  unquote,
} from "./values.ts";

const PAGE_HEADER = /^page\s+(\w+)\s*(?:\(([^]*)\))?$/i;
const SNIPPET_TAG = /<(dspZml|dsp)(?=[\s>/])/g;
const REPORT_TAG = /<report(?=[\s>/])/g;
const CDATA_START = "<![CDATA[";
const CDATA_END = "]]>";

const ENTITIES: Readonly<Record<string, string>> = {
  "&lt;": "<",
  "&gt;": ">",
  "&quot;": '"',
  "&apos;": "'",
  "&amp;": "&",
};

/** A script inside a page's markup; the offsets are those of the code within its CDATA brackets. */
export interface SnippetSpan {
  id: string;
  kind: DsPageSnippet["kind"];
  start: number;
  end: number;
}

export function parsePages(context: DsContext, items: DsItem[]): DsPage[] {
  const pages: DsPage[] = [];
  for (const item of items) {
    const header = PAGE_HEADER.exec(item.header.trim());
    if (header?.[1] === undefined || item.body?.kind !== "{") {
      context.unknown(item, "pages");
      continue;
    }
    const params = splitTopLevel(header[2] ?? "").map(parsePageParam);
    pages.push(parsePage(context, header[1], params, item, item.body));
  }
  return pages;
}

function parsePage(
  context: DsContext,
  linkName: string,
  params: DsPageParam[],
  item: DsItem,
  group: DsGroup,
): DsPage {
  let displayName: string | undefined;
  let script: string | undefined;
  let content = { zml: "", snippets: [] as DsPageSnippet[], embeddedReports: [] as string[] };
  for (const part of readGroup(context.source, group)) {
    const setting = part.body ? null : asKeyValue(part.header);
    if (setting?.key === "displayname") {
      displayName = unquote(setting.value);
    } else if (setting?.key === "content") {
      const isLiteral = /^"[^]*"$/.test(setting.value);
      content = decodePageContent(isLiteral ? setting.value.slice(1, -1) : setting.value);
    } else if (part.body?.kind === "{" && normKey(part.header) === "script") {
      const indent = lineIndentAt(context.source.text, part.start);
      const tabs = indent.split("\t").length;
      script = normalisePageScript(groupInner(context.source, part.body), tabs);
    } else {
      context.unknown(part, `pages › ${linkName}`);
    }
  }
  const range = rangeOf(context, item);
  return definedOnly<DsPage>({ linkName, displayName, params, ...content, range, script });
}

function parsePageParam(text: string): DsPageParam {
  const words = text.split(/\s+/);
  const name = words.pop() ?? "";
  return words.length > 0 ? { name, type: words.join(" ") } : { name };
}

/** A page's script without the indent that the export gives it. */
export function normalisePageScript(inner: string, tabs: number): string {
  const lines = inner.split("\n");
  if (lines[0]?.trim() === "") lines.shift();
  while (lines.at(-1)?.trim() === "") lines.pop();
  return lines.map((line) => stripTabs(line, tabs)).join("\n");
}

/** Reads the inside of a content literal, whose escapes are still encoded. */
export function decodePageContent(
  literal: string,
): Pick<DsPage, "zml" | "snippets" | "embeddedReports"> {
  const zml = decodeEscapes(literal);
  const snippets = findSnippetSpans(zml).map(({ id, kind, start, end }) => ({
    id,
    kind,
    code: decodeCdataEntities(zml.slice(start, end)),
  }));
  return { zml, snippets, embeddedReports: findEmbeddedReports(zml) };
}

export function findSnippetSpans(zml: string): SnippetSpan[] {
  const spans: SnippetSpan[] = [];
  SNIPPET_TAG.lastIndex = 0;
  for (let tag = SNIPPET_TAG.exec(zml); tag; tag = SNIPPET_TAG.exec(zml)) {
    const tagEnd = endOfTag(zml, tag.index);
    if (tagEnd < 0) break;
    SNIPPET_TAG.lastIndex = tagEnd;
    const id = attributeOf(zml.slice(tag.index, tagEnd), "id");
    const cdata = zml.indexOf(CDATA_START, tagEnd);
    const start = cdata + CDATA_START.length;
    const end = cdata < 0 ? -1 : zml.indexOf(CDATA_END, start);
    if (id === null || end < 0) continue;
    const closing = zml.slice(tagEnd, cdata).includes(`</${tag[1]}>`);
    if (closing) continue;
    spans.push({ id, kind: tag[1] === "dspZml" ? "zml" : "html", start, end });
    SNIPPET_TAG.lastIndex = end + CDATA_END.length;
  }
  return spans;
}

function findEmbeddedReports(zml: string): string[] {
  const reports = new Set<string>();
  for (const tag of zml.matchAll(REPORT_TAG)) {
    const end = endOfTag(zml, tag.index);
    if (end < 0) break;
    const linkName = attributeOf(zml.slice(tag.index, end), "linkName");
    if (linkName !== null) reports.add(linkName);
  }
  return [...reports];
}

/** The offset just after the tag that opens at `start`; a `>` in an attribute's value doesn't end it. */
export function endOfTag(zml: string, start: number): number {
  let quote = "";
  for (let at = start; at < zml.length; at += 1) {
    const char = zml.charAt(at);
    if (quote !== "") {
      if (char === quote) quote = "";
    } else if (char === ">") {
      return at + 1;
    } else if (char === '"' || char === "'") {
      quote = char;
    }
  }
  return -1;
}

function attributeOf(tag: string, name: string): string | null {
  // A hyphen before the name would be another attribute, such as data-id.
  const attribute = new RegExp(`(?<![\\w-])${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag);
  return attribute ? (attribute[1] ?? attribute[2] ?? "") : null;
}

/** One pass: an entity that spells another one, such as `&amp;lt;`, is decoded once. */
function decodeCdataEntities(text: string): string {
  return text.replace(/&(?:lt|gt|quot|apos|amp);/g, (entity) => ENTITIES[entity] ?? entity);
}

/** The markup with a note in place of each script, which has a file of its own. */
export function zmlWithSnippetMarkers(zml: string): string {
  let marked = "";
  let from = 0;
  for (const { id, start, end } of findSnippetSpans(zml)) {
    marked += `${zml.slice(from, start)}<!-- torvel:snippet ${id} (snippets/${id}.deluge) -->`;
    from = end;
  }
  return marked + zml.slice(from);
}
