/**
 * What a rule sees of a script, and how it reports. One context serves all rules of a run:
 * the node list and the semantics are built when the first rule asks for them.
 */
import type { DelugeParseResult } from "../parse.ts";
import { Semantics } from "../semantics.ts";
import type { FunctionDecl, NodeOf, NodeType, SyntaxNode } from "../syntax-tree.ts";
import { type DelugeToken, firstFrom } from "../tokenizer.ts";
import { forEachChild } from "../tree.ts";
import type {
  LintDiagnostic,
  LintFix,
  LintOptions,
  LintSchema,
  LintSeverity,
  ScriptKind,
} from "./diagnostic.ts";
import { lowerSeverity } from "./severity.ts";

export interface LintRule {
  id: string;
  /** The kinds of script it runs on; absent: every kind but `page_snippet`. */
  contexts?: readonly ScriptKind[];
  /** Runs only when the application's schema is known. */
  needsSchema?: true;
  /** Reports through the context, and keeps no state between runs. */
  run(ctx: RuleContext): void;
}

/** What the engine settled about a rule for this run. */
export interface RuleFacts {
  title: string;
  severity: LintSeverity | "off";
  knowledgeRef?: string | undefined;
}

export interface ReportOptions {
  detail?: string;
  /** Lowers the severity of this one finding; it can't raise it. */
  severity?: LintSeverity;
  fix?: LintFix | undefined;
}

/** A node and its way up to the root. */
export class NodeEntry<N extends SyntaxNode = SyntaxNode> {
  readonly node: N;
  readonly parent: NodeEntry | null;

  constructor(node: N, parent: NodeEntry | null) {
    this.node = node;
    this.parent = parent;
  }

  /** The nodes around this one, root first. Climb `parent` instead where one of them will do. */
  get ancestors(): SyntaxNode[] {
    const ancestors: SyntaxNode[] = [];
    for (let entry = this.parent; entry; entry = entry.parent) ancestors.push(entry.node);
    return ancestors.reverse();
  }
}

export class RuleContext {
  readonly code: string;
  readonly kind: ScriptKind;
  readonly options: LintOptions;
  readonly schema: LintSchema | null;

  readonly program: DelugeParseResult["program"];
  readonly parseErrors: DelugeParseResult["errors"];
  readonly tokens: DelugeParseResult["tokens"];
  /** The significant tokens. */
  readonly sig: DelugeParseResult["sig"];
  readonly comments: DelugeParseResult["comments"];
  readonly lines: DelugeParseResult["lines"];
  /** The first function that the script declares. */
  readonly fn: FunctionDecl | null;

  readonly diagnostics: LintDiagnostic[] = [];

  private readonly factsOf: (id: string) => RuleFacts;
  private semantics: Semantics | null = null;
  private entries: NodeEntry[] | null = null;
  private readonly entriesByType = new Map<NodeType, NodeEntry[]>();

  constructor(
    code: string,
    kind: ScriptKind,
    options: LintOptions,
    parsed: DelugeParseResult,
    factsOf: (id: string) => RuleFacts,
  ) {
    this.code = code;
    this.kind = kind;
    this.options = options;
    this.schema = options.schema ?? null;
    this.program = parsed.program;
    this.parseErrors = parsed.errors;
    this.tokens = parsed.tokens;
    this.sig = parsed.sig;
    this.comments = parsed.comments;
    this.lines = parsed.lines;
    this.fn = parsed.program.body.find((statement) => statement.type === "FunctionDecl") ?? null;
    this.factsOf = factsOf;
  }

  get sem(): Semantics {
    this.semantics ??= new Semantics(this.program, {
      schema: this.schema,
      boundForm: this.options.boundForm,
      recordParams: this.options.recordVariables,
    });
    return this.semantics;
  }

  /** Every node of the script, parents first. */
  get nodes(): readonly NodeEntry[] {
    this.entries ??= this.collectNodes();
    return this.entries;
  }

  /** The nodes of one type, in the order of the script. */
  each<T extends NodeType>(type: T): readonly NodeEntry<NodeOf<T>>[] {
    if (!this.entries) this.entries = this.collectNodes();
    return (this.entriesByType.get(type) ?? []) as unknown as readonly NodeEntry<NodeOf<T>>[];
  }

  text(node: { start: number; end: number }): string {
    return this.code.slice(node.start, node.end);
  }

  /** The comments that begin in a range. */
  commentsIn(start: number, end: number): readonly DelugeToken[] {
    return this.comments.slice(firstFrom(this.comments, start), firstFrom(this.comments, end));
  }

  /** The significant tokens that lie wholly in a range. */
  tokensIn(start: number, end: number): readonly DelugeToken[] {
    const from = firstFrom(this.sig, start);
    let to = firstFrom(this.sig, end);
    if (to > from && this.sig[to - 1]!.end > end) to--;
    return this.sig.slice(from, to);
  }

  /** The first significant token that starts at or after an offset. */
  tokenFrom(offset: number): DelugeToken | null {
    return this.sig[firstFrom(this.sig, offset)] ?? null;
  }

  /** The spaces and tabs that begin the line of an offset. */
  indentAt(offset: number): string {
    const start = this.lines.lineStart(this.lines.lineOf(offset));
    let end = start;
    while (this.code.charAt(end) === " " || this.code.charAt(end) === "\t") end++;
    return this.code.slice(start, end);
  }

  /** Offsets outside the text count as its ends. */
  report(id: string, start: number, end: number, options: ReportOptions = {}): void {
    const { title, severity, knowledgeRef } = this.factsOf(id);
    if (severity === "off") return;
    const from = Math.min(Math.max(start, 0), this.code.length);
    const first = this.lines.position(from);
    const last = this.lines.position(Math.max(from, Math.min(end, this.code.length)));
    const diagnostic: LintDiagnostic = {
      ruleId: id,
      severity: lowerSeverity(severity, options.severity ?? severity),
      message: options.detail ? `${title}: ${options.detail}` : title,
      line: first.line,
      column: first.column,
      endLine: last.line,
      endColumn: last.column,
    };
    if (options.fix) diagnostic.fix = options.fix;
    if (knowledgeRef) diagnostic.knowledgeRef = knowledgeRef;
    this.diagnostics.push(diagnostic);
  }

  private collectNodes(): NodeEntry[] {
    const all: NodeEntry[] = [];
    // A stack of its own: a sum of ten thousand terms is a tree ten thousand nodes deep.
    const pending: NodeEntry[] = [new NodeEntry(this.program, null)];
    let parent: NodeEntry | null = null;
    const children: NodeEntry[] = [];
    const collect = (child: SyntaxNode): void => {
      children.push(new NodeEntry(child, parent));
    };
    for (let entry = pending.pop(); entry; entry = pending.pop()) {
      all.push(entry);
      const sameType = this.entriesByType.get(entry.node.type);
      if (sameType) sameType.push(entry);
      else this.entriesByType.set(entry.node.type, [entry]);
      parent = entry;
      forEachChild(entry.node, collect);
      for (let child = children.pop(); child; child = children.pop()) pending.push(child);
    }
    return all;
  }
}
