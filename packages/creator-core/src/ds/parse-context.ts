/** What the parser of every section works with. */
import type { DsRange } from "../model/app-model.ts";
import type { DsDiagnostic, DsStrippedSecret } from "../model/parse-result.ts";
import { redactSecrets, structuralPlaceholder } from "../secrets/placeholders.ts";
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

/** Moves a credential from the export to the vault, and says so. The placeholder takes its place. */
export function takeSecret(context: DsContext, secret: DsStrippedSecret): string {
  const { where, placeholder, line } = secret;
  context.secrets.push(secret);
  context.diagnostics.push({
    severity: "info",
    code: "secret_stripped",
    message: `${where}: value replaced by ${placeholder} (moved to the vault)`,
    line,
  });
  return placeholder;
}

/** Takes out whatever looks like a credential in a text that begins on a line of the export. */
export function takeSecretsIn(
  context: DsContext,
  text: string,
  where: string,
  firstLine: number,
): string {
  return redactSecrets(text, (value, found) =>
    takeSecret(context, {
      placeholder: structuralPlaceholder(value),
      kind: "connector_secret",
      where,
      line: firstLine + found.line - 1,
      value,
    }),
  ).text;
}

export function rangeOf(context: DsContext, item: DsItem): DsRange {
  return {
    startLine: lineAt(context, item.start),
    endLine: lineAt(context, Math.max(item.start, itemEnd(item) - 1)),
  };
}
