/** Rules on text: characters, escapes and regular expressions. */
import type { Call, DelugeParseError, Expression } from "../../syntax-tree.ts";
import { unparen } from "../../tree.ts";
import type { DelugeToken } from "../../tokenizer.ts";
import { replacement } from "../fixes.ts";
import {
  doubledBackslashes,
  errorsWithPlainQuotes,
  globalName,
  isThisappChain,
  lookAlikes,
  looksLikeRegex,
  methodName,
  runOnQuote,
  textOf,
} from "../predicates.ts";
import type { LintRule, RuleContext } from "../rule-context.ts";
import { textParts } from "../text-parts.ts";
import { ASTRAL, PICTO, SMART } from "../word-sets.ts";

export const smartQuotes: LintRule = {
  id: "DLG011",
  run(ctx) {
    const found = lookAlikes(ctx);
    if (found.length === 0) return;
    const isUnclosed = ({ kind }: DelugeParseError): boolean => kind === "unterminated";
    // A quote without its partner would open a text that takes in the rest of the script.
    const errors = errorsWithPlainQuotes(ctx);
    const opensText =
      errors.length > ctx.parseErrors.length ||
      (errors.some(isUnclosed) && !ctx.parseErrors.some(isUnclosed));
    const fix = opensText
      ? undefined
      : {
          title: "Replace look-alike quotes/semicolons with ASCII",
          edits: found.map(({ start, end, value }) => ({
            start,
            end,
            text: SMART[value] ?? value,
          })),
        };
    for (const { start, end, value } of found) {
      ctx.report("DLG011", start, end, { detail: `\`${value}\` outside a string`, fix });
    }
  },
};

export const replaceAllRegex: LintRule = {
  id: "DLG028",
  run(ctx) {
    for (const { node: call } of ctx.each("Call")) {
      const name = methodName(call);
      if ((name !== "replaceall" && name !== "replacefirst") || call.args.length !== 2) continue;
      const [search] = call.args;
      const text = textOf(search);
      if (!search || text === null) continue;
      if (!/[.+*?()$^]/.test(text) || looksLikeRegex(text) || isThisappChain(call)) continue;
      const detail = `"${text}" is read as a regular expression (\`.\`, \`$\`, \`(\` … are special); pass \`true\` as the third argument to replace it literally`;
      const at = { start: call.close, end: call.close };
      const title = "Add `, true` (literal mode)";
      const fix = call.close >= 0 ? replacement(title, at, ", true") : undefined;
      ctx.report("DLG028", search.start, search.end, { detail, fix });
    }
  },
};

export const trailingBackslash: LintRule = {
  id: "DLG031",
  run(ctx) {
    for (const token of ctx.sig) {
      const quote = runOnQuote(ctx, token);
      if (quote === null) continue;
      const detail =
        'the backslash escapes the closing quote; build a trailing backslash with `"5c".hexToText()`';
      ctx.report("DLG031", quote, quote + 2, { detail });
    }
  },
};

export const regexDoubledBackslash: LintRule = {
  id: "DLG056",
  run(ctx) {
    const examined = new Set<number>();
    for (const { node: call } of ctx.each("Call")) {
      const pattern = regexPattern(ctx, call);
      if (!pattern) continue;
      const parts = textParts(pattern, call.start, (name, offset) =>
        ctx.sem.bindings.get(name)?.length === 1 ? ctx.sem.bindingAt(name, offset) : null,
      );
      for (const literal of parts) {
        if (literal?.kind !== "string" || examined.has(literal.start)) continue;
        const { raw, start, end } = literal;
        const pairs = doubledBackslashes(raw);
        if (pairs.length === 0) continue;
        examined.add(start);
        const detail =
          'in Deluge `\\\\` stays two backslashes, so the regex looks for a backslash character; write one backslash (`"\\+1"`, `"^\\d+$"`)';
        const edits = pairs.map((at) => ({ start: start + at, end: start + at + 2, text: "\\" }));
        // One backslash before these would be an escape, or would take in the closing quote.
        const isSafe = pairs.every((at) => /^[^"\\tnr]$/.test(raw.charAt(at + 2)));
        const fix = isSafe ? { title: "Write one backslash", edits } : undefined;
        ctx.report("DLG056", start, end, { detail, fix });
      }
    }
  },
};

const REGEX_CALLS: ReadonlySet<string> = new Set(["matches", "replaceall", "replacefirst"]);

/** The regular expression that a call reads: `text.matches(pattern)` or `matches(text, pattern)`. */
function regexPattern(ctx: RuleContext, call: Call): Expression | null {
  const method = methodName(call);
  const name = method ?? globalName(call);
  if (name === null || !REGEX_CALLS.has(name) || isThisappChain(call)) return null;
  const position = method === null ? 1 : 0;
  const mode = call.args[position + 2];
  const isLiteral = name !== "matches" && mode && ctx.text(unparen(mode)).toLowerCase() === "true";
  return isLiteral ? null : (call.args[position] ?? null);
}

export const astralCharacters: LintRule = {
  id: "DLG060",
  run(ctx) {
    // Most scripts have no such character at all.
    if (!/[\uD800-\uDBFF]/.test(ctx.code)) return;
    const logged = loggedPictographs(ctx);
    for (const token of ctx.tokens) {
      if ((token.type !== "string" && token.type !== "comment") || logged.has(token)) continue;
      const [first, ...others] = token.value.match(ASTRAL) ?? [];
      if (!first) continue;
      const count = others.length + 1;
      const what = count === 1 ? `\`${first}\`` : `${count} characters such as \`${first}\``;
      const place = token.type === "string" ? "text" : "comment";
      const detail = `Creator saves ${what} in this ${place} as \`?\`; use words or a symbol such as ✅ or ⚠️`;
      const start = token.start + token.value.indexOf(first);
      ctx.report("DLG060", start, start + first.length, { detail });
    }
  },
};

/** Texts that the rule on pictographs in logs speaks of. */
function loggedPictographs(ctx: RuleContext): ReadonlySet<DelugeToken> {
  const logged = [
    ...ctx.each("Info").map(({ node }) => node.argument),
    ...ctx.each("Client").flatMap(({ node }) => (node.name === "alert" ? node.args : [])),
  ];
  const texts = logged.flatMap((node) => (node ? ctx.tokensIn(node.start, node.end) : []));
  return new Set(texts.filter(({ type, value }) => type === "string" && value.search(PICTO) >= 0));
}

export const TEXT_RULES: readonly LintRule[] = [
  smartQuotes,
  replaceAllRegex,
  trailingBackslash,
  regexDoubledBackslash,
  astralCharacters,
];
