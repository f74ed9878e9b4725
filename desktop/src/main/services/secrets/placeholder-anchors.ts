/**
 * Placeholders mean something only to the installation that made them. A project file therefore
 * brings lines of its live code along: where the same line stands in this installation's copy, the
 * placeholders in it stand for the same secrets.
 */
import { SECRET_PLACEHOLDER_RE } from "@torvel/contracts/features/secret-placeholder";
import { placeholdersIn } from "@torvel/creator-core/secrets/placeholders";

export interface PlaceholderAnchor {
  qname: string;
  /** Trimmed lines that hold placeholders of the file, each once. */
  lines: readonly string[];
}

export interface AnchorMatch {
  /** From a placeholder of the file to this installation's. */
  map: Map<string, string>;
  /** Placeholders for which no line spoke, or lines that disagree. */
  unmatched: string[];
}

/** `liveOf` gives a component's redacted live code here; null for one that isn't here. */
export function matchAnchors(
  anchors: readonly PlaceholderAnchor[],
  liveOf: (qname: string) => string | null,
): AnchorMatch {
  const candidates = new Map<string, Set<string>>();
  for (const { qname, lines } of anchors) {
    for (const placeholder of lines.flatMap(placeholdersIn)) {
      if (!candidates.has(placeholder)) candidates.set(placeholder, new Set());
    }
    const anchorLines = Map.groupBy(lines, maskPlaceholders);
    const liveLines = Map.groupBy(linesWithPlaceholders(liveOf(qname) ?? ""), maskPlaceholders);
    for (const [form, [line = "", ...twins]] of anchorLines) {
      const [live, ...others] = liveLines.get(form) ?? [];
      if (live === undefined || twins.length > 0 || others.length > 0) continue;
      const here = everyPlaceholder(live);
      for (const [position, placeholder] of everyPlaceholder(line).entries()) {
        const match = here[position];
        if (match !== undefined) candidates.get(placeholder)?.add(match);
      }
    }
  }
  const map = new Map<string, string>();
  const unmatched: string[] = [];
  for (const [placeholder, [match, ...others]] of candidates) {
    if (match === undefined || others.length > 0) unmatched.push(placeholder);
    else map.set(placeholder, match);
  }
  return { map, unmatched };
}

function linesWithPlaceholders(code: string): string[] {
  const lines = code.split("\n").map((line) => line.trim());
  return [...new Set(lines.filter((line) => placeholdersIn(line).length > 0))];
}

/** What two lines have in common when they differ in their placeholders alone. */
function maskPlaceholders(line: string): string {
  return line.replace(SECRET_PLACEHOLDER_RE, "TORVEL_SECRET");
}

/** In their order, repeated ones too. */
function everyPlaceholder(line: string): string[] {
  return line.match(SECRET_PLACEHOLDER_RE) ?? [];
}
