/**
 * Where a draft sends a secret that its base doesn't: by its placeholder, or through a variable that
 * carries it. A push asks the user about each such use, so a doubtful case counts as a use.
 */
import {
  forEachPlaceholderUse,
  newPlaceholderUses,
  type PlaceholderUse,
  placeholdersIn,
} from "../secrets/placeholders.ts";
import { lineFeedsOnly } from "./line-feeds.ts";
import { type DelugeParseResult, parseDelugeFull } from "./parse.ts";
import type { Expression, Ident, SyntaxNode } from "./syntax-tree.ts";
import { rootIdent, unparen, walk } from "./tree.ts";
import { lower } from "./vocabulary/words.ts";

export interface SecretUse extends PlaceholderUse {
  /** The variable through which the secret reaches the line. */
  via?: string;
}

const MUTATORS = lower(
  "put putAll add addAll insert insertAll set append appendAll concat".split(" "),
);

/** What a request answers is not the secret that was sent with it. */
const HTTP_CALL = lower(["getUrl", "postUrl"]);
const HTTP_TASK = lower(["invokeurl", "invokeapi"]);

/** A chain of assignments written from bottom to top takes a pass for each step. */
const MAX_PASSES = 10;

/** The base is the live code with its secrets redacted, or "" for a new component. */
export function newSecretUses(base: string, draft: string): SecretUse[] {
  const text = lineFeedsOnly(draft);
  const uses: SecretUse[] = newPlaceholderUses(lineFeedsOnly(base), text);
  if (placeholdersIn(text).length === 0) return uses;
  const changed = changedLines(base, text);
  const parsed = changed.size > 0 ? parseOrNull(text) : null;
  if (!parsed) return uses;

  const carried = secretsByVariable(parsed.program);
  if (carried.size === 0) return uses;
  const lines = text.split("\n");
  const known = new Set(uses.map(({ placeholder, line }) => `${placeholder} ${line}`));
  forEachRead(parsed.program, (name) => {
    const placeholders = carried.get(name.name.toLowerCase());
    if (!placeholders) return;
    const line = parsed.lines.lineOf(name.start);
    if (!changed.has(line)) return;
    for (const placeholder of placeholders) {
      const use = `${placeholder} ${line}`;
      if (known.has(use)) continue;
      known.add(use);
      uses.push({ placeholder, line, text: normalLine(lines[line - 1] ?? ""), via: name.name });
    }
  });
  return uses;
}

/**
 * The lines of the draft, counted from 1, that the base doesn't have. A moved or indented line is
 * old; the second copy of a line is new.
 */
export function changedLines(base: string, draft: string): Set<number> {
  const left = new Map<string, number>();
  for (const line of lineFeedsOnly(base).split("\n").map(normalLine)) {
    left.set(line, (left.get(line) ?? 0) + 1);
  }
  const changed = new Set<number>();
  for (const [index, line] of lineFeedsOnly(draft).split("\n").map(normalLine).entries()) {
    const count = left.get(line) ?? 0;
    if (count > 0) left.set(line, count - 1);
    else changed.add(index + 1);
  }
  return changed;
}

function normalLine(line: string): string {
  return line.replace(/\s+/g, " ").trim();
}

/** Null for code nested too deeply for the stack. */
function parseOrNull(text: string): DelugeParseResult | null {
  try {
    return parseDelugeFull(text);
  } catch {
    return null;
  }
}

/** A value on its way into a variable: the placeholders written in it, and the variables it reads. */
interface Flow {
  into: string;
  sources: readonly ({ placeholder: string } | { variable: string })[];
}

/** The placeholders that each variable may hold, by its name in lower case. */
function secretsByVariable(program: SyntaxNode): Map<string, Set<string>> {
  const flows = flowsIn(program);
  const carried = new Map<string, Set<string>>();
  for (let pass = 0, grew = true; grew && pass < MAX_PASSES; pass++) {
    grew = false;
    for (const { into, sources } of flows) {
      for (const source of sources) {
        const placeholders =
          "placeholder" in source ? [source.placeholder] : (carried.get(source.variable) ?? []);
        for (const placeholder of placeholders) {
          const held = carried.get(into) ?? new Set();
          if (held.has(placeholder)) continue;
          carried.set(into, held.add(placeholder));
          grew = true;
        }
      }
    }
  }
  return carried;
}

/** Assignments first, then what collections take in, then loops. */
function flowsIn(program: SyntaxNode): Flow[] {
  const assignments: Flow[] = [];
  const mutations: Flow[] = [];
  const loops: Flow[] = [];
  walk(program, (node) => {
    if (node.type === "Assign" && node.value) {
      const target = unparen(node.target);
      if (target.type === "Ident") assignments.push(flow(target.name, [node.value]));
    } else if (node.type === "Call" && node.callee.type === "Member") {
      const { object, property } = node.callee;
      const root = MUTATORS.has(property.name.toLowerCase()) ? rootIdent(object) : null;
      if (root !== null) mutations.push(flow(root, node.args));
    } else if (node.type === "ForEach" && node.variable && node.iterable) {
      loops.push(flow(node.variable.name, [node.iterable]));
    }
  });
  return [...assignments, ...mutations, ...loops];
}

function flow(into: string, values: readonly Expression[]): Flow {
  const sources: ({ placeholder: string } | { variable: string })[] = [];
  for (const value of values) {
    walk(value, (node, ancestors) => {
      if (isRequest(node)) return false;
      if (node.type === "Literal" && node.kind === "string") {
        forEachPlaceholderUse(node.raw, (placeholder) => sources.push({ placeholder }));
      } else if (node.type === "Ident" && !isProperty(node, ancestors)) {
        sources.push({ variable: node.name.toLowerCase() });
      }
      return true;
    });
  }
  return { into: into.toLowerCase(), sources };
}

function isRequest(node: SyntaxNode): boolean {
  if (node.type === "Task") return HTTP_TASK.has(node.task);
  return (
    node.type === "Call" &&
    node.callee.type === "Ident" &&
    HTTP_CALL.has(node.callee.name.toLowerCase())
  );
}

function isProperty(name: Ident, ancestors: readonly SyntaxNode[]): boolean {
  const parent = ancestors.at(-1);
  return parent?.type === "Member" && parent.property === name;
}

/** Every name but members and the targets of plain assignments. */
function forEachRead(program: SyntaxNode, visit: (name: Ident) => void): void {
  const written = new Set<SyntaxNode>();
  walk(program, (node, ancestors) => {
    if (node.type === "Assign" && node.operator === "=") written.add(unparen(node.target));
    else if (node.type === "Ident" && !written.has(node) && !isProperty(node, ancestors)) {
      visit(node);
    }
  });
}
