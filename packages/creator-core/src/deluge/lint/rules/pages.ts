/** Rules on page scripts and HTML snippets. */
import { snippetRegions } from "../../snippet-blocks.ts";
import type { Expression } from "../../syntax-tree.ts";
import { isWord, tokenizeDeluge } from "../../tokenizer.ts";
import { unparen } from "../../tree.ts";
import { replacement } from "../fixes.ts";
import { methodNode, receiver } from "../predicates.ts";
import type { LintRule } from "../rule-context.ts";

/**
 * Finds a `<` that starts markup by looking at the token after it, then reports from there to the
 * end of the line.
 */
const pageScriptHtml: LintRule = {
  id: "DLG043",
  contexts: ["page_script"],
  run(ctx) {
    // End of the last reported span. Later `<` tokens on that line start below it, so `<div
    // class="x"><b>a</b>` gives one finding, not four.
    let reportedTo = 0;
    for (const [index, token] of ctx.sig.entries()) {
      const next = ctx.sig[index + 1];
      // The next token has to touch the sign, which rules out `a < 5`.
      if (token.value !== "<" || token.start < reportedTo || next?.start !== token.end) continue;
      const isBlock = next.value.startsWith("%");
      if (!isBlock && !isWord(next) && !/^[/!]/.test(next.value)) continue;
      // `a <b` compares; a tag begins its line.
      const before = ctx.code.slice(ctx.lines.lineStart(token.line), token.start);
      // Only tags have to begin the line; in `x = y <%= z %>` the `<%` is reported although code
      // precedes it.
      if (!isBlock && /[^ \t]/.test(before)) continue;
      reportedTo = ctx.lines.lineEnd(token.line);
      const detail = "markup and <% %> belong in the HTML snippet element";
      ctx.report("DLG043", token.start, reportedTo, { detail });
    }
  },
};

const snippetLineComment: LintRule = {
  id: "DLG044",
  contexts: ["page_snippet"],
  run(ctx) {
    for (const { codeStart, codeEnd, output, wrapper } of snippetRegions(ctx.code)) {
      // Output blocks hold an expression and wrapper blocks only a brace, so neither is checked
      // for a trailing comment.
      if (output || wrapper) continue;
      // A line comment ends at its line's end, so only the last token can run up to the `%>`.
      const comment = tokenizeDeluge(ctx.code.slice(codeStart, codeEnd)).at(-1);
      if (comment?.type !== "comment" || !comment.value.startsWith("//")) continue;
      const start = codeStart + comment.start;
      const end = start + comment.value.trimEnd().length;
      const text = comment.value.slice(2).trim().replaceAll("*/", "* /");
      const detail = "this // comment runs up to %>; end it with a line break or use /* … */";
      const fix = replacement("Rewrite as /* … */", { start, end }, `/* ${text} */`);
      ctx.report("DLG044", start, end, { detail, fix });
    }
  },
};

const snippetWrapper: LintRule = {
  id: "DLG045",
  contexts: ["page_snippet"],
  run(ctx) {
    // Output blocks are left out first, so a `<%= a %>` at either end doesn't count as the first
    // or last block.
    const blocks = snippetRegions(ctx.code).filter(({ output }) => !output);
    const first = blocks.find(({ wrapper }) => !wrapper);
    if (!first) return;
    // The `!` holds because `first` was found, so `blocks` has at least one entry.
    const codeOf = (index: number): string => {
      const { codeStart, codeEnd } = blocks.at(index)!;
      return ctx.code.slice(codeStart, codeEnd).trim();
    };
    // Both tests may look at the same block, as in `<%{ x = 1; }%>`. Otherwise the first code
    // block must open the brace and the last one close it; the finding marks only the first block
    // that isn't a wrapper.
    if (codeOf(0).startsWith("{") && codeOf(-1).endsWith("}")) return;
    const detail = "wrap the snippet in <%{%> … <%}%> so its <% %> blocks execute";
    ctx.report("DLG045", first.start, first.end, { detail });
  },
};

const pageInputAssignment: LintRule = {
  id: "DLG046",
  contexts: ["page_script"],
  run(ctx) {
    for (const { node } of ctx.each("Assign")) {
      const target = unparen(node.target);
      // Only a direct member of `input` matches: in `input.A.b = 1` the object is `input.A`, so
      // nothing is reported.
      if (target.type !== "Member" || !isInput(target.object)) continue;
      const detail = `\`input.${target.property.name}\` is read-only; copy it into a local variable`;
      ctx.report("DLG046", target.start, target.end, { detail });
    }
  },
};

function isInput(expression: Expression): boolean {
  const node = unparen(expression);
  return node.type === "Ident" && node.name === "input";
}

/**
 * Kept in lower case, because the method name is lowered before the lookup.
 */
const MISSING_COLLECTION_METHODS: ReadonlySet<string> = new Set(["add", "remove", "keys"]);

const pageCollectionMethods: LintRule = {
  id: "DLG047",
  contexts: ["page_script"],
  run(ctx) {
    // Types are compared without regard to case, while variable names keep their spelling. With no
    // `pageVariables` option the set is empty and the rule stops.
    const collections = new Set(
      Object.entries(ctx.options.pageVariables ?? {})
        .filter(([, type]) => type.toLowerCase() === "collection")
        .map(([name]) => name),
    );
    if (collections.size === 0) return;
    for (const { node: call } of ctx.each("Call")) {
      const method = methodNode(call);
      if (!method || !MISSING_COLLECTION_METHODS.has(method.name.toLowerCase())) continue;
      const object = unparen(receiver(call));
      let name: string | null = null;
      if (object?.type === "Ident") {
        // After `rows = List();` the name is a local and may use these methods. The `input.rows`
        // form below skips this check.
        const isPageVariable =
          collections.has(object.name) && !ctx.sem.isDeclaredAt(object.name, call.start);
        if (isPageVariable) name = object.name;
      } else if (object?.type === "Member" && isInput(object.object)) {
        if (collections.has(object.property.name)) name = `input.${object.property.name}`;
      }
      if (name === null) continue;
      const detail = `\`${name}\` is a COLLECTION page variable; build a local List()/Map() and assign it at the end`;
      ctx.report("DLG047", method.start, call.end, { detail });
    }
  },
};

export const PAGE_RULES: readonly LintRule[] = [
  pageScriptHtml,
  snippetLineComment,
  snippetWrapper,
  pageInputAssignment,
  pageCollectionMethods,
];
