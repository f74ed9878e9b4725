/**
 * Predicts the text in which Creator stores a script: its layout, only the parentheses that its
 * operator order needs, compound assignments written out, a few fixed spellings.
 * The prediction is always the same code: rewriting that changed it is dropped.
 */
import { zohoKey } from "./equivalence.ts";
import { formatDeluge } from "./formatter.ts";
import { parseDelugeFull } from "./parse.ts";
import type * as Tree from "./syntax-tree.ts";
import { type DelugeToken, firstFrom, tokenizeDeluge } from "./tokenizer.ts";
import { endsInSort } from "./tree.ts";
import { lower } from "./vocabulary/words.ts";

/** Any text gives an answer; one that doesn't parse is only laid out. */
export function zohoSaveForm(code: unknown): string {
  const laidOut = formatDeluge(code);
  const rewritten = rewrite(laidOut);
  return currentPrinterLayout(rewritten ?? laidOut);
}

/** Null when there is nothing to rewrite, or nothing that keeps the code the same. */
function rewrite(laidOut: string): string | null {
  try {
    const { program, errors } = parseDelugeFull(laidOut);
    if (errors.length > 0) return null;
    const form = new SaveForm(laidOut);
    form.program(program);
    const edits = [...form.edits, ...keywordEdits(laidOut)];
    if (edits.length === 0) return null;
    const key = zohoKey(laidOut);
    const rewritten = formatDeluge(applyEdits(laidOut, edits));
    return key !== null && key === zohoKey(rewritten) ? rewritten : null;
  } catch (error) {
    // Nested too deeply for the stack.
    if (error instanceof RangeError) return null;
    throw error;
  }
}

/** Offsets into the text that is edited; an insertion ends where it starts. */
export interface TextEdit {
  start: number;
  end: number;
  text: string;
}

/** Of edits that overlap, the later in the text holds. */
export function applyEdits(text: string, edits: readonly TextEdit[]): string {
  const fromTheEnd = [...edits].sort((a, b) => b.start - a.start || b.end - a.end);
  const parts: string[] = [];
  let from = text.length;
  for (const { start, end, text: replacement } of fromTheEnd) {
    if (end > from) continue;
    parts.push(text.slice(end, from), replacement);
    from = start;
  }
  parts.push(text.slice(0, from));
  return parts.reverse().join("");
}

const COMPARING = 4;
const ADDING = 5;
const MULTIPLYING = 6;
const SIGN = 7;
const POSTFIX = 8;

/** How tightly an expression holds together; in Creator's order `&&` is looser than `||`. */
export function prec(expression: Tree.Expression): number {
  switch (expression.type) {
    case "Ternary":
      return 0;
    case "Binary":
      return operatorPrec(expression.op);
    case "Unary":
      return expression.op === "!" ? 3 : SIGN;
    case "IsNull":
      return COMPARING;
    case "UpdateExpr":
      return POSTFIX;
    default:
      return 9;
  }
}

function operatorPrec(operator: string): number {
  switch (operator) {
    case "&&":
      return 1;
    case "||":
      return 2;
    case "+":
    case "-":
      return ADDING;
    case "*":
    case "/":
    case "%":
      return MULTIPLYING;
    default:
      return COMPARING;
  }
}

/**
 * What surrounds an expression: the lowest level that needs no parentheses there. Two places need
 * none at any level: a whole value, and an item of a list that commas part.
 */
type Place = number;
const WHOLE: Place = -1;
const ITEM: Place = 0;

/** Collects the edits that turn one laid-out text into Creator's spelling. */
export class SaveForm {
  readonly edits: TextEdit[] = [];
  private readonly text: string;
  private readonly tokens: readonly DelugeToken[];

  constructor(text: string) {
    this.text = text;
    this.tokens = parseDelugeFull(text).sig;
  }

  program(program: Tree.Program): void {
    for (const statement of program.body) this.statement(statement);
  }

  private edit(start: number, end: number, text: string): void {
    this.edits.push({ start, end, text });
  }

  private statement(statement: Tree.Statement | null): void {
    switch (statement?.type) {
      case "FunctionDecl":
        this.statement(statement.body);
        return;
      case "Block":
        for (const inner of statement.body) this.statement(inner);
        return;
      case "If":
        for (const { test, body } of statement.branches) {
          this.expression(test, WHOLE);
          this.statement(body);
        }
        this.statement(statement.alternate);
        return;
      case "ForEach":
        this.expression(statement.iterable, WHOLE);
        this.statement(statement.body);
        return;
      case "Try":
        this.statement(statement.block);
        this.statement(statement.handler);
        return;
      case "Return":
      case "Throw":
      case "Info":
        this.expression(statement.argument, WHOLE);
        return;
      case "Assign":
        this.assignment(statement);
        return;
      case "ExprStmt":
        this.expression(statement.expression, WHOLE);
        if (statement.expression.type === "Insert") this.dropSemicolon(statement.expression.end);
        return;
      case "Update":
        this.expression(statement.target, WHOLE);
        this.fields(statement.fields);
        return;
      case "Delete":
        this.expression(statement.target, WHOLE);
        return;
      case "Client":
        for (const argument of statement.args) this.expression(argument, ITEM);
    }
  }

  private dropSemicolon(from: number): void {
    let at = from;
    while (this.text.charAt(at) === " " || this.text.charAt(at) === "\t") at++;
    if (this.text.charAt(at) === ";") this.edit(at, at + 1, "");
  }

  private assignment({ target, operator, value }: Tree.Assign): void {
    const before = this.edits.length;
    this.expression(target, WHOLE);
    // A comment in the target can't stand twice.
    const hasComment = /\/[/*]/.test(this.text.slice(target.start, target.end));
    if (operator === "=" || !value || hasComment) {
      this.expression(value, WHOLE);
      return;
    }
    const ownEdits = this.edits.slice(before).map((edit) => ({
      ...edit,
      start: edit.start - target.start,
      end: edit.end - target.start,
    }));
    const targetText = applyEdits(this.text.slice(target.start, target.end), ownEdits);
    const sign = operator.charAt(0);
    const at = this.tokens[firstFrom(this.tokens, target.end)]!.start;
    this.edit(at, at + operator.length, `= ${targetText} ${sign}`);
    const place = operatorPrec(sign) + 1;
    if (value.type !== "Paren" && needsParens(value, place)) {
      this.edit(value.start, value.start, "(");
      this.expression(value, WHOLE);
      this.edit(value.end, value.end, ")");
    } else {
      this.expression(value, place);
    }
  }

  private expression(node: Tree.Expression | null, place: Place): void {
    switch (node?.type) {
      case "Paren":
        this.parens(node, place);
        return;
      case "ListLit":
        this.items(node.elements);
        return;
      case "MapLit":
        for (const { key, value } of node.entries) this.items([key, value]);
        return;
      case "Member":
        this.member(node);
        return;
      case "Call":
        this.call(node);
        return;
      case "Pair":
        this.items([node.key, node.value]);
        return;
      case "Criteria":
        this.expression(node.object, POSTFIX);
        this.expression(node.criteria, WHOLE);
        // The parser reads these up to the first operator looser than a sum.
        for (const { expr } of node.sort ?? []) this.expression(expr, ADDING);
        this.expression(node.range?.from ?? null, ADDING);
        this.expression(node.range?.to ?? null, ADDING);
        return;
      case "Binary": {
        const level = prec(node);
        this.expression(node.left, level);
        this.expression(node.right, level + 1);
        return;
      }
      case "Unary":
        // A `!` within a sum or behind a comparison covers one value only, not a comparison.
        this.expression(node.argument, place > COMPARING ? SIGN : prec(node));
        return;
      case "IsNull":
        this.expression(node.argument, ADDING);
        return;
      case "UpdateExpr":
        this.expression(node.argument, POSTFIX);
        return;
      case "InlineIf":
      case "Ternary":
        this.items([node.test, node.consequent, node.alternate]);
        return;
      case "Insert":
        this.insert(node);
        return;
      case "Task":
        for (const { key, keyStart, value, more = [] } of node.params) {
          if (key === "attachments" && this.text.startsWith(key, keyStart)) {
            this.edit(keyStart, keyStart + 1, "A");
          }
          this.items([value, ...more]);
        }
    }
  }

  /** Keeps the outermost of nested pairs where one is needed. */
  private parens(outer: Tree.Paren, place: Place): void {
    const pairs = [outer];
    let inner = outer.expression;
    while (inner.type === "Paren") {
      pairs.push(inner);
      inner = inner.expression;
    }
    if (inner.type === "ErrorExpr") return;
    const isNeeded = needsParens(inner, place);
    // A blank in place of a parenthesis: `-(-a)` must not become `--a`.
    for (const { start, end } of isNeeded ? pairs.slice(1) : pairs) {
      this.edit(start, start + 1, " ");
      this.edit(end - 1, end, " ");
    }
    this.expression(inner, isNeeded ? WHOLE : place);
  }

  private items(items: readonly (Tree.Expression | null)[]): void {
    for (const item of items) this.expression(item, ITEM);
  }

  private member({ object, property }: Tree.Member): void {
    if (object.type !== "Ident" || object.name.toLowerCase() !== "zoho") {
      this.expression(object, POSTFIX);
      return;
    }
    this.spell(object, "zoho");
    this.spell(property, property.name.toLowerCase());
  }

  private call({ callee, args }: Tree.Call): void {
    if (callee.type === "Member") {
      this.member(callee);
      if (callee.property.name.toLowerCase() === "getall") this.spell(callee.property, "getall");
    } else if (callee.name === "map") {
      this.spell(callee, "Map");
    }
    this.items(args);
  }

  private spell({ start, end, name }: Tree.Ident, spelling: string): void {
    if (name !== spelling) this.edit(start, end, spelling);
  }

  private insert({ fields, close }: Tree.Insert): void {
    this.fields(fields);
    if (close < 0 || fields.some(({ name }) => name.toLowerCase() === "added_user")) return;
    this.edit(close, close, "\nAdded_User = zoho.loginuser\n");
  }

  private fields(fields: readonly Tree.RecordField[]): void {
    for (const { value } of fields) this.expression(value, ITEM);
  }
}

function needsParens(inner: Tree.Expression, place: Place): boolean {
  return prec(inner) < place || (place !== WHOLE && endsInSort(inner));
}

const STATEMENT_KEYWORDS = lower(
  `if else for each while return info try catch insert into delete from update break continue throw
  void in sort by range to desc`.split(/\s+/),
);

/** Creator writes the keywords of statements in lower case, but leaves `True` and `NULL`. */
export function keywordEdits(text: string): TextEdit[] {
  const edits: TextEdit[] = [];
  for (const { type, value, start, end } of parseDelugeFull(text).sig) {
    if (type !== "keyword" && type !== "builtin") continue;
    const word = value.toLowerCase();
    if (word === value || !STATEMENT_KEYWORDS.has(word)) continue;
    if (type === "keyword" || word === "info") edits.push({ start, end, text: word });
  }
  return edits;
}

/** Where Creator puts `catch`, and a comment behind a statement: no token changes. */
export function currentPrinterLayout(text: string): string {
  const tokens = tokenizeDeluge(text);
  const edits: TextEdit[] = [];
  let indent = "";
  let beginsLine = true;
  let last: DelugeToken | null = null;
  // For each open brace whether it stands alone, as that of a block does.
  const openBlocks: boolean[] = [];
  for (const [i, token] of tokens.entries()) {
    const { type, value, start, end } = token;
    if (type === "newline") {
      indent = "";
      beginsLine = true;
    } else if (type === "whitespace") {
      if (beginsLine) indent = value;
    } else {
      if (value === "{") openBlocks.push(beginsLine && tokens[i + 1]?.type === "newline");
      const closesBlock = value === "}" && (openBlocks.pop() ?? true);
      if (beginsLine && closesBlock && catchFollows(tokens, i + 1, indent)) {
        edits.push({ start: end, end: end + 1, text: "" });
      } else if (!beginsLine && last?.value === ";" && value.startsWith("//")) {
        edits.push({ start: last.end, end: start, text: `\n${indent}` });
      }
      beginsLine = false;
      last = token;
    }
  }
  return edits.length === 0 ? text : applyEdits(text, edits);
}

/** `catch (` on the next line, behind the same white space. */
function catchFollows(tokens: readonly DelugeToken[], from: number, indent: string): boolean {
  const at = from + (indent === "" ? 1 : 2);
  return (
    tokens[from]?.value === "\n" &&
    (indent === "" || tokens[from + 1]?.value === indent) &&
    tokens[at]?.value === "catch" &&
    tokens[at + 2]?.value === "("
  );
}
