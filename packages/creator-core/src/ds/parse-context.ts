/** What the parser of every section works with. */
import type { DsRange } from "../model/app-model.ts";
import type { DsDiagnostic, DsStrippedSecret } from "../model/parse-result.ts";
import { type DsItem, type DsSource, itemEnd } from "./items.ts";
import { lineOf } from "./scan.ts";

export interface DsContext {
  source: DsSource;
  diagnostics: DsDiagnostic[];
  secrets: DsStrippedSecret[];
  /** Keeps an item that its parser doesn't know as text, and says so. */
  unknown: (item: DsItem, place: string) => void;
}

export function lineAt(context: DsContext, offset: number): number {
  return lineOf(context.source.scan, offset);
}

export function rangeOf(context: DsContext, item: DsItem): DsRange {
  return {
    startLine: lineAt(context, item.start),
    endLine: lineAt(context, Math.max(item.start, itemEnd(item) - 1)),
  };
}
