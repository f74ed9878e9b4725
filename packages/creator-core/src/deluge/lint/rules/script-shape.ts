/** Rules on the shape of a script: that it parses, its function and signature, its returns. */
import { defaultValueFor } from "../../signature.ts";
import type {
  Block,
  DelugeParseError,
  FunctionDecl,
  Statement,
  SyntaxNode,
} from "../../syntax-tree.ts";
import type { DelugeToken } from "../../tokenizer.ts";
import type { LintFix } from "../diagnostic.ts";
import { gapBetween, replacement } from "../fixes.ts";
import { enclosingStatement, errorsWithPlainQuotes, runOnQuote } from "../predicates.ts";
import type { LintRule, NodeEntry, RuleContext } from "../rule-context.ts";
import { foreign } from "../rule-factories.ts";

/**
 * Counts reported errors only; echoes and doubtful errors that are passed over don't use it up.
 */
const MAX_SYNTAX_ERRORS = 10;

/**
 * Reports parse errors in order: every certain one up to the limit, but no more than one that is
 * in doubt. `lastEnd` carries the end of the last reported error, by which the echoes that follow
 * it are dropped.
 */
export const syntax: LintRule = {
  id: "DLG000",
  run(ctx) {
    let reported = 0;
    // Far enough below zero that an error at offset 0 isn't taken for an echo: `0 <= -10 + 1` is
    // false, whereas a start value of -1 would drop it.
    let lastEnd = -10;
    let hasUncertain = false;
    // Missing semicolons are left to DLG012, which can also offer a fix.
    const errors = ownErrors(ctx).filter(({ kind }) => kind !== "missing-semicolon");
    for (const [index, error] of errors.entries()) {
      // An error that begins where another ends is its echo.
      if (error.start <= lastEnd + 1) continue;
      const certain = isCertain(error);
      // `lastEnd` stays as it was when a doubtful error is passed over, so the certain echo that
      // outranks it can still be reported in its place.
      if (!certain && (hasUncertain || isEchoed(errors, index))) continue;
      if (reported === MAX_SYNTAX_ERRORS) return;
      // An error of no width is stretched to one character, so that there is something to mark.
      ctx.report("DLG000", error.start, Math.max(error.end, error.start + 1), {
        detail: certain
          ? error.message
          : `${error.message} (Torvel is not sure this is invalid; Creator's compiler decides)`,
        severity: certain ? "error" : "warning",
      });
      reported++;
      lastEnd = error.end;
      hasUncertain ||= !certain;
    }
  },
};

/**
 * Brackets and texts without their end count as certain by their kind, even if the parser did not
 * flag them so.
 */
function isCertain({ kind, certain }: DelugeParseError): boolean {
  return certain === true || kind === "unbalanced" || kind === "unterminated";
}

/** Whether one of an error's echoes is certain, and so says more. */
function isEchoed(errors: readonly DelugeParseError[], index: number): boolean {
  const { end } = errors[index]!;
  // Relies on errors sorted by their start: the walk ends at the first one that begins more than
  // one character after this error's end.
  for (let i = index + 1; i < errors.length && errors[i]!.start <= end + 1; i++) {
    if (isCertain(errors[i]!)) return true;
  }
  return false;
}

/** The parse errors, without those that come from a fault which has a rule of its own. */
function ownErrors(ctx: RuleContext): readonly DelugeParseError[] {
  const runOn = ctx.sig.find((token) => runOnQuote(ctx, token) !== null);
  // From a text that runs on, the tokens no longer match what was meant, so only errors before it
  // are kept. In `f(,b); path = "C:\";` the comma is still reported.
  if (runOn) return ctx.parseErrors.filter((error) => error.start < runOn.start);
  // What goes wrong after a curly quote is gone with it.
  return errorsWithPlainQuotes(ctx);
}

export const noWhile = foreign(
  "DLG001",
  ["while", "do"],
  "use a bounded `for each` over a list and `break` when done",
);

export const noCFor = foreign(
  "DLG002",
  ["c-for", "range-for"],
  "use `for each item in list` or `for each index i in list`",
);

export const throwInfo: LintRule = {
  id: "DLG003",
  run(ctx) {
    // A script without a function is treated like a void one.
    const type = ctx.fn?.returnType ?? "void";
    const detail = isVoid(type)
      ? "uncaught exceptions fail the run; callers need try/catch"
      : `callers of this \`${type}\` function must handle the exception (try/catch) or the run fails`;
    for (const { node } of ctx.each("Throw")) {
      ctx.report("DLG003", node.start, node.start + "throw".length, { detail });
    }
  },
};

function isVoid(type: string): boolean {
  return type.toLowerCase() === "void";
}

/**
 * Asks for a return at the end of each non-void function. It looks only at how the last statement
 * ends and does not follow the flow, so an earlier return does not help.
 */
export const fallbackReturn: LintRule = {
  id: "DLG004",
  contexts: ["function", "unknown"],
  run(ctx) {
    for (const fn of functionsOf(ctx)) {
      const { body, returnType, name } = fn;
      // A negative `close` means that the closing brace is absent, and with it the place to report
      // and to insert at.
      if (!body || body.close < 0 || isVoid(returnType)) continue;
      const last = lastStatement(body);
      if (last && (endsWithReturn(last) || triesToReturn(last))) continue;
      ctx.report("DLG004", body.close, body.close + 1, {
        detail: `\`${returnType} ${name}\` — ${whyNoReturn(last)}`,
        fix: appendReturn(ctx, body, last, defaultValueFor(returnType)),
      });
    }
  },
};

/**
 * Takes only functions at the top level of the script; those nested in a function or a namespace
 * are not in the list.
 */
function functionsOf(ctx: RuleContext): FunctionDecl[] {
  return ctx.program.body.filter((statement) => statement.type === "FunctionDecl");
}

function lastStatement(block: Block): Statement | null {
  // Skips empty statements, so in `{ for each a in b { … }; }` the loop is the last statement and
  // not the stray semicolon.
  return block.body.findLast(({ type }) => type !== "Empty") ?? null;
}

/**
 * Whether control can't run past the statement. A `throw` counts like a return. Loops and `try`
 * fall to the default, since a loop may run zero times; the one `try` that is accepted is handled
 * by `triesToReturn`.
 */
function endsWithReturn(statement: Statement | null): boolean {
  switch (statement?.type) {
    case "Return":
    case "Throw":
      return true;
    case "Block":
      return endsWithReturn(lastStatement(statement));
    case "If":
      // Without an `else` the alternate is null and gives false, so `if(a > 0) { return 1; }`
      // alone is not enough, even though its branch returns.
      return (
        endsWithReturn(statement.alternate) &&
        statement.branches.every(({ body }) => endsWithReturn(body))
      );
    default:
      return false;
  }
}

/** Creator accepts a final `try` whose block ends with an `if` that returns on every branch. */
function triesToReturn(statement: Statement): boolean {
  // Only the `try` block is looked at, not the `catch`. A plain `return` as the last statement of
  // that block doesn't qualify; it has to be a complete `if`.
  const last = statement.type === "Try" && statement.block ? lastStatement(statement.block) : null;
  return last?.type === "If" && endsWithReturn(last);
}

function whyNoReturn(last: Statement | null): string {
  switch (last?.type) {
    // A null `last`, from a body with no statement but empty ones, arrives here as undefined.
    case undefined:
      return "the body is empty";
    case "Try":
      return "returns inside try/catch are not enough";
    // An `if` gets here only after `endsWithReturn` has refused it, so at least one branch or the
    // `else` falls short.
    case "If":
      return "not every branch of the final if returns";
    case "ForEach":
      return "the function ends with a loop";
    default:
      return "the last statement is not a return";
  }
}

function appendReturn(
  ctx: RuleContext,
  { close }: Block,
  last: Statement | null,
  value: string,
): LintFix {
  const title = `Append \`return ${value};\``;
  const lineStart = ctx.lines.lineStart(ctx.lines.lineOf(close));
  const braceIndent = ctx.indentAt(close);
  // True when something other than the indent stands before the brace on its line, as in `map F()
  // { … }`. The return then goes right before the brace, and its line break moves the brace to the
  // next line.
  if (lineStart + braceIndent.length < close) {
    return replacement(title, { start: close, end: close }, `return ${value};\n`);
  }
  // With the brace alone on its line, the new line goes in above it. For `string F()`, `{`, `}` on
  // three lines the body is empty, so the indent is the brace's own plus a tab.
  const indent = last ? ctx.indentAt(last.start) : `${braceIndent}\t`;
  return replacement(title, { start: lineStart, end: lineStart }, `${indent}return ${value};\n`);
}

export const commentInRecordBlock: LintRule = {
  id: "DLG005",
  run(ctx) {
    if (ctx.comments.length === 0) return;
    // A comment in a multi-line call within an insert lies between the brackets of both. The set
    // keeps it to one finding, worded for the node that comes first.
    const reported = new Set<DelugeToken>();
    for (const entry of ctx.nodes) {
      const block = commentFreeBlock(ctx, entry.node);
      if (!block) continue;
      for (const comment of ctx.commentsIn(block.open, block.close)) {
        if (reported.has(comment)) continue;
        reported.add(comment);
        const detail = `comment inside ${block.what}`;
        const fix = moveCommentAbove(ctx, comment, enclosingStatement(entry));
        ctx.report("DLG005", comment.start, comment.end, { detail, fix });
      }
    }
  },
};

/** The brackets between which Creator refuses comments. */
function commentFreeBlock(
  ctx: RuleContext,
  node: SyntaxNode,
): { open: number; close: number; what: string } | null {
  if (node.type !== "Insert" && node.type !== "Update" && node.type !== "Call") return null;
  const { open, close } = node;
  // A bracket that isn't there has a negative offset, and without both ends there is no range to
  // search.
  if (open < 0 || close < 0) return null;
  if (node.type === "Insert") {
    return { open, close, what: `\`insert into ${node.form?.name ?? "…"} [ … ]\`` };
  }
  if (node.type === "Update") return { open, close, what: "`update … [ … ]`" };
  // A call on a single line may hold comments; only one whose brackets lie on different lines is
  // refused.
  const isMultiLine = ctx.lines.lineOf(open) !== ctx.lines.lineOf(close);
  return isMultiLine ? { open, close, what: "a multi-line call" } : null;
}

/**
 * Moves the comment to a line of its own above the statement, with the statement's indent. Returns
 * undefined where that can't be done, and the finding then has no fix.
 */
function moveCommentAbove(
  ctx: RuleContext,
  comment: DelugeToken,
  statement: Statement | null,
): LintFix | undefined {
  const { code, lines } = ctx;
  // Without a statement the comment's own line stands in, so the test below ends the function in
  // that case too. It also gives up when the comment is on the statement's first line.
  const firstLine = statement ? lines.lineOf(statement.start) : comment.line;
  if (!statement || firstLine === comment.line) return undefined;
  const target = lines.lineStart(firstLine);
  // A text over several lines may end on the statement's first line.
  if (ctx.tokens.some((token) => token.start < target && target < token.end)) return undefined;
  const moved = `${ctx.indentAt(statement.start)}${comment.value.trimEnd()}\n`;
  const lineStart = lines.lineStart(comment.line);
  // `end` lies just past the comment, so the character before it tells the line on which a block
  // comment ends.
  const lastLine = lines.lineOf(comment.end - 1);
  const isAlone =
    lineStart + ctx.indentAt(comment.start).length === comment.start &&
    /^[ \t]*$/.test(code.slice(comment.end, lines.lineEnd(lastLine)));
  let { start, end } = comment;
  let gap = "";
  // A comment with only blanks around it takes its whole lines along, break included, and leaves
  // no empty line. On the last line of the script there is no next line, so the cut runs to the
  // end of the code.
  if (isAlone) {
    start = lineStart;
    end = lastLine < lines.lineCount ? lines.lineStart(lastLine + 1) : code.length;
  } else {
    while (/[ \t]/.test(code.charAt(start - 1))) start--;
    gap = gapBetween(code.charAt(start - 1), code.charAt(end));
  }
  return {
    title: "Move the comment above the statement",
    edits: [
      { start: target, end: target, text: moved },
      { start, end, text: gap },
    ],
  };
}

export const missingSemicolon: LintRule = {
  id: "DLG012",
  run(ctx) {
    // Where a bracket is still open, the statement lacks more than its end.
    const unclosed = new Set(
      ctx.parseErrors.filter(({ kind }) => kind === "unbalanced").map(({ start }) => start),
    );
    for (const { kind, start, end } of ctx.parseErrors) {
      if (kind !== "missing-semicolon") continue;
      // Looks for an unclosed bracket reported at the end of the statement or at the next token.
      // In `x = f(a` followed by a line `y = 6;` the bracket error sits on `y`, so a semicolon
      // after `a` would not complete the call and no fix is offered.
      const isWhole = !unclosed.has(end) && !unclosed.has(ctx.tokenFrom(end)?.start ?? end);
      const detail = "add ';' at the end of the statement";
      const fix = isWhole ? replacement("Insert ';'", { start: end, end }, ";") : undefined;
      ctx.report("DLG012", start, end, { detail, fix });
    }
  },
};

/**
 * Signatures are fixed: no default values, and no second function of the same name with another
 * number of parameters.
 */
export const defaultParams: LintRule = {
  id: "DLG019",
  contexts: ["function", "unknown"],
  run(ctx) {
    const paramCounts = new Map<string, number>();
    for (const { name, nameStart, signatureEnd, params } of functionsOf(ctx)) {
      for (const param of params) {
        if (!param.hasDefault) continue;
        const detail = `parameter \`${param.name}\` has a default value`;
        ctx.report("DLG019", param.start, param.end, { detail });
      }
      // A first declaration is compared with its own count and so passes. `F(int a)` and then
      // `f(int a, int b)` gives 1 against 2 and is reported at the second.
      const earlier = paramCounts.get(name.toLowerCase()) ?? params.length;
      if (earlier !== params.length) {
        const detail = `\`${name}\` is declared twice (no overloading)`;
        ctx.report("DLG019", nameStart, signatureEnd, { detail });
      }
      // Keeps the latest count, so each declaration is compared with the one just before it. Two
      // with equal counts are not reported here.
      paramCounts.set(name.toLowerCase(), params.length);
    }
  },
};

const BYTE_ORDER_MARK = "\uFEFF";

export const signatureFirstLine: LintRule = {
  id: "DLG020",
  contexts: ["function", "unknown"],
  run(ctx) {
    const { code, fn } = ctx;
    // Applies only if the function is the first statement. With `x = 1;` before it, moving the
    // text in between would not bring the signature to the top.
    if (!fn?.body || ctx.program.body[0] !== fn) return;
    // A byte order mark has to stay the first character of the script, so neither the finding nor
    // the removal includes it.
    const start = code.startsWith(BYTE_ORDER_MARK) ? 1 : 0;
    const head = code.slice(start, fn.start);
    // Only blanks before the function means that the signature is on the first line already,
    // indented or not.
    if (/^[ \t]*$/.test(head)) return;
    const leading = head.trim();
    const what = leading === "" ? "blank lines" : "comments or headers";
    const detail = `${what} before the signature`;
    // Anything but comments, such as a stray bracket, would be as wrong in the body.
    const fix =
      ctx.sig[0]?.start === fn.start ? moveIntoBody(ctx, fn.body, start, leading) : undefined;
    ctx.report("DLG020", start, fn.start, { detail, fix });
  },
};

/** Takes the text from `start` to the function away, and puts its comments into the body. */
function moveIntoBody(ctx: RuleContext, body: Block, start: number, leading: string): LintFix {
  // Both edits use offsets into the unchanged code, so the insertion is not shifted by what the
  // removal takes away.
  const removal = { start, end: ctx.fn?.start ?? start, text: "" };
  if (leading === "") return { title: "Remove the blank lines", edits: [removal] };
  const [first] = body.body;
  const indent = first ? ctx.indentAt(first.start) : "\t";
  // Each line loses its old indent and any carriage return, and gets that of the first statement.
  // Every piece starts with a line break, because the insertion point is right behind the opening
  // brace.
  const lines = leading.split(/\r?\n/).map((line) => `\n${indent}${line.trim()}`);
  const after = body.start + 1;
  // For `int F() { return 1; }` this is ` return 1; }`, so one more break is added and the code
  // starts on a line below the moved comment.
  const restOfLine = ctx.code.slice(after, ctx.lines.lineEnd(ctx.lines.lineOf(body.start)));
  // Code that follows the brace must not end up in the comment.
  if (restOfLine.trim() !== "") lines.push(`\n${indent}`);
  return {
    title: "Move the leading lines into the body",
    edits: [removal, { start: after, end: after, text: lines.join("") }],
  };
}

export const noDatetimeType: LintRule = {
  id: "DLG021",
  contexts: ["function", "unknown"],
  run(ctx) {
    const report = (what: string, start: number): void => {
      // Any spelling, such as `Datetime`, has the same length, so the span fits without reading
      // the code.
      const span = { start, end: start + "datetime".length };
      const fix = replacement("Use `date`", span, "date");
      ctx.report("DLG021", span.start, span.end, { detail: `${what} → \`date\``, fix });
    };
    // Unlike `functionsOf`, this also reaches nested functions.
    for (const { node: fn } of ctx.each("FunctionDecl")) {
      // A declaration starts with its return type, which makes its start the start of the type.
      if (isDatetime(fn.returnType)) report("return type `datetime`", fn.start);
      for (const { name, type, start } of fn.params) {
        if (!isDatetime(type)) continue;
        // Searches from the parameter's own start, so that an earlier `datetime` in the signature
        // isn't found instead.
        report(`parameter \`${name}\` typed \`datetime\``, ctx.code.indexOf(type, start));
      }
    }
  },
};

/**
 * Compares the whole type, so `list:datetime` is left as it is.
 */
function isDatetime(type: string): boolean {
  return type.toLowerCase() === "datetime";
}

export const noSwitch = foreign(
  "DLG025",
  ["switch", "case"],
  "chain `if / else if`, or map keys to values with a Map",
);

/**
 * Gathers three forms that share one remedy, a function standing on its own: namespace blocks,
 * lambdas, and functions declared inside another. For the first two only the keyword is marked.
 */
export const noNamespace: LintRule = {
  id: "DLG042",
  run(ctx) {
    for (const { node } of ctx.each("Foreign")) {
      if (node.kind !== "namespace") continue;
      const detail = "create one function per editor entry (`void NS.Name(…)`)";
      ctx.report("DLG042", node.start, node.start + "namespace".length, { detail });
    }
    for (const { node } of ctx.each("Lambda")) {
      const detail = "Deluge has no lambdas";
      ctx.report("DLG042", node.start, node.start + "function".length, { detail });
    }
    for (const entry of ctx.each("FunctionDecl")) {
      const { name, nested, start, signatureEnd } = entry.node;
      // The functions of a namespace block are nested too.
      if (!nested || !isInFunction(entry)) continue;
      ctx.report("DLG042", start, signatureEnd, {
        detail: `\`${name}\` is declared inside another function`,
      });
    }
  },
};

function isInFunction(entry: NodeEntry): boolean {
  // Starts at the parent, since the entry is itself a function declaration and would otherwise
  // always match. The walk goes all the way up, so blocks and `if` statements in between don't
  // hide the outer function.
  for (let outer = entry.parent; outer; outer = outer.parent) {
    if (outer.node.type === "FunctionDecl") return true;
  }
  return false;
}

const UPDATE_HEADER = /^\/\/\s*Torvel AI (?:Updated|Created):/i;

export const headerComment: LintRule = {
  id: "HS002",
  contexts: ["function", "unknown"],
  run(ctx) {
    const { fn, lines } = ctx;
    // Infinity lets a function without a body fail the line test below. A function whose brace is
    // on the last line, such as one written on a single line, is exempt by the same test.
    const next = fn?.body ? lines.lineOf(fn.body.start) + 1 : Infinity;
    if (!fn || next > lines.lineCount) return;
    // Only the line directly below the opening brace is read; a header further down does not
    // count.
    const text = ctx.code.slice(lines.lineStart(next), lines.lineEnd(next));
    if (UPDATE_HEADER.test(text.trim())) return;
    const detail =
      "add `// Torvel AI Updated: <Month D, YYYY h:mm:ssAM TZ>` as the first body line";
    ctx.report("HS002", fn.nameStart, fn.signatureEnd, { detail });
  },
};

export const SCRIPT_SHAPE_RULES: readonly LintRule[] = [
  syntax,
  noWhile,
  noCFor,
  throwInfo,
  fallbackReturn,
  commentInRecordBlock,
  missingSemicolon,
  defaultParams,
  signatureFirstLine,
  noDatetimeType,
  noSwitch,
  noNamespace,
  headerComment,
];
