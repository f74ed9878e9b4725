/** Report columns as features name them, and the copies that an application's layouts keep of them. */
import { columnText } from "../ds/write-components.ts";
import {
  DEVICES,
  type DsRawSection,
  type DsReport,
  type DsReportColumn,
} from "../model/app-model.ts";

const COLUMN = /^\s*([A-Za-z_]\w*(?:\.[A-Za-z_]\w*)*)(?:\s+as\s+(?:"([^"]*)"|'([^']*)'))?\s*$/i;

/** Reads `Order.Order_Number as "Order #"`; null for any other text. */
export function parseReportColumn(text: string): DsReportColumn | null {
  const [, field, quoted, singleQuoted] = COLUMN.exec(text) ?? [];
  if (field === undefined) return null;
  const label = quoted ?? singleQuoted;
  return { field, ...(label !== undefined && { label }) };
}

/**
 * Puts the report's columns into the field lists of the web, phone and tablet layouts. Answers the
 * same list when nothing changed.
 */
export function syncReportQuickview(
  sections: DsRawSection[],
  report: Pick<DsReport, "linkName" | "columns">,
): DsRawSection[] {
  const synced = sections.map((section) => {
    if (!DEVICES.some((device) => device === section.name)) return section;
    const text = withColumns(section.text, report);
    return text === section.text ? section : { name: section.name, text };
  });
  return synced.some((section, index) => section !== sections[index]) ? synced : sections;
}

function withColumns(text: string, report: Pick<DsReport, "linkName" | "columns">): string {
  const lines = text.split("\n");
  const start = lines.findIndex((line) => line.trim() === `report ${report.linkName}`);
  if (start < 0) return text;
  const next = lines.findIndex((line, index) => index > start && /^\s*report \S+\s*$/.test(line));
  const end = next < 0 ? lines.length : next;
  const fields = lines.findIndex(
    (line, index) =>
      index > start &&
      index + 1 < end &&
      line.trim() === "fields" &&
      lines[index + 1]?.trim() === "(",
  );
  if (fields < 0) return text;
  const open = fields + 1;
  const indent = /^\s*/.exec(lines[open] ?? "")?.[0] ?? "";
  const close = lines.indexOf(`${indent})`, open + 1);
  if (close < 0 || close >= end) return text;
  const columns = report.columns.map((column) => `${indent}\t${columnText(column)}`);
  return [...lines.slice(0, open + 1), ...columns, ...lines.slice(close)].join("\n");
}
