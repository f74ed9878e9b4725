/**
 * Whether two scripts are the same code. Creator prints a script anew when it saves it, so the text
 * that comes back is rarely the text that was sent. A script's key is a text made from its syntax
 * tree that leaves out what Creator changes, and nothing else: equal keys mean equal code.
 * Programs store and compare the hashes made from keys, so the form of a key must not change.
 */
import { canonicalHash, canonicalTokens } from "../hashes/canonical-code.ts";
import { sha1Hex } from "../hashes/digests.ts";
import { lineFeedsOnly, toLf } from "./line-feeds.ts";
import { parseDelugeFull } from "./parse.ts";
import type * as Tree from "./syntax-tree.ts";
import { tokenizeDeluge } from "./tokenizer.ts";
import { unparen } from "./tree.ts";
import { BUILTIN_FUNCTIONS, BUILTIN_METHODS } from "./vocabulary/methods.ts";

/** The same code, whatever its layout, its comments and Creator's printing. */
export function zohoEquivalent(a: unknown, b: unknown): boolean {
  // Tokens are compared first, so that scripts that don't parse can still be equal. The null check
  // matters: two broken scripts both have the key null and would otherwise pass as the same code.
  if (a === b || haveSameTokens(a, b)) return true;
  const key = zohoKey(a);
  return key !== null && key === zohoKey(b);
}

/** The same code with the same comments. */
export function zohoSame(a: unknown, b: unknown): boolean {
  return a === b || (zohoEquivalent(a, b) && !commentsDiffer(a, b));
}

/** Two scripts share it exactly when `zohoSame` holds. */
export function zohoHash(code: unknown): string {
  const key = zohoKey(code);
  if (key === null) return canonicalHash(code);
  return sha1Hex(`zoho:${key}\0${commentsOf(code).join("\u0001")}`);
}

/** Null for a script that doesn't parse cleanly: nobody can tell what it is. */
export function zohoKey(code: unknown): string | null {
  return keysOf(code, (program) => new Keyer().program(program));
}

/**
 * The keys of the statements, those within other statements included, in one flat list.
 * Null for a script that doesn't parse cleanly.
 */
export function zohoStatementKeys(code: unknown): string[] | null {
  // One unreadable statement makes the whole list null, because `keysOf` guards the entire walk
  // and no partial list gets out.
  return keysOf(code, (program) => {
    const keys: string[] = [];
    for (const statement of program.body) listStatement(statement, new Keyer(), keys);
    return keys;
  });
}

export function commentsDiffer(a: unknown, b: unknown): boolean {
  // Comments are compared by text and order. Where they stand among the statements doesn't count.
  const [left, right] = [commentsOf(a), commentsOf(b)];
  return left.length !== right.length || left.some((comment, index) => comment !== right[index]);
}

/** The comments without the blanks around their lines, as Creator keeps them. */
export function commentsOf(code: unknown): string[] {
  if (typeof code !== "string") return [];
  const comments: string[] = [];
  for (const { type, value } of tokenizeDeluge(lineFeedsOnly(code))) {
    if (type !== "comment") continue;
    // Characters are replaced as in string literals, so a comment that was sent with an emoji
    // equals the one that comes back with `?`.
    const lines = asStored(value).split("\n");
    const comment = lines.map((line) => line.trim()).join("\n");
    if (comment !== "") comments.push(comment);
  }
  return comments;
}

/** Creator can't keep characters beyond the first 65,536 of Unicode. */
function asStored(text: string): string {
  // The `u` flag makes the pattern see a surrogate pair as one character, so an emoji becomes one
  // `?` and not two.
  return text.replace(/[\u{10000}-\u{10ffff}]/gu, "?");
}

function haveSameTokens(a: unknown, b: unknown): boolean {
  const [left, right] = [canonicalTokens(a), canonicalTokens(b)];
  // The lengths must be compared too, since `every` alone would accept a script that is merely the
  // beginning of the other.
  return left.length === right.length && left.every((token, index) => token === right[index]);
}

function keysOf<T>(code: unknown, read: (program: Tree.Program) => T): T | null {
  try {
    // Anything but a string is parsed as the empty text. `read` runs within the `try` because the
    // Keyer is recursive as well: it can meet an error node or run out of stack after the parser
    // has finished.
    const { program, errors } = parseDelugeFull(typeof code === "string" ? toLf(code) : "");
    return errors.length === 0 ? read(program) : null;
  } catch (error) {
    // An error node, or code nested too deeply for the stack.
    if (error instanceof UnreadableCode || error instanceof RangeError) return null;
    throw error;
  }
}

/**
 * A class of its own lets `keysOf` turn this failure into null while unexpected errors still reach
 * the caller.
 */
class UnreadableCode extends Error {}

/** Makes keys of nodes; fails on an error node. */
export class Keyer {
  program(program: Tree.Program): string {
    return this.statements(program.body);
  }

  /**
   * A missing block gives `_` and an empty one `{}`, so the two stay apart.
   */
  block(block: Tree.Block | null): string {
    return block ? `{${this.statements(block.body)}}` : "_";
  }

  /** Braces around a single statement make no difference. */
  body(body: Tree.Statement): string {
    // `info x;` and `{ info x; }` both give `{INFO(I:x)}`. A lone statement gets the braces,
    // rather than a block losing them, so that the end of a body stays visible in the key.
    return body.type === "Block" ? this.block(body) : `{${this.stmt(body)}}`;
  }

  stmt(statement: Tree.Statement | null): string {
    if (!statement) return "_";
    switch (statement.type) {
      case "FunctionDecl":
        return this.functionHeader(statement) + this.block(statement.body);
      case "Block":
        return this.block(statement);
      case "If": {
        const branches = statement.branches.map(
          ({ test, body }) => `(${this.expr(test)})${this.body(body)}`,
        );
        const { alternate } = statement;
        // Two branches and an else give `IF(I:a){…}ELIF(I:b){…}ELSE{…}`. An else block that holds
        // an `if` gives `ELSE{IF…}`, which is a different key.
        return `IF${branches.join("ELIF")}${alternate ? `ELSE${this.body(alternate)}` : ""}`;
      }
      case "ForEach":
        return this.loopHeader(statement) + this.body(statement.body);
      case "Try": {
        const { block, handler } = statement;
        return `TRY${this.block(block)}${this.catchHeader(statement)}${this.block(handler)}`;
      }
      case "Return":
        return `RET(${statement.argument ? this.expr(statement.argument) : ""})`;
      case "Throw":
        return `THROW(${this.expr(statement.argument)})`;
      case "Info":
        return `INFO(${this.expr(statement.argument)})`;
      case "Break":
        return "BREAK";
      case "Continue":
        return "CONTINUE";
      case "Empty":
        // `statements` drops empty keys, so stray semicolons leave no trace.
        return "";
      case "Assign": {
        const target = this.expr(statement.target);
        const value = this.expr(statement.value);
        const { operator } = statement;
        if (operator === "=" || !statement.value) return `A(${target}${operator}${value})`;
        // Compound assignments are written out: `o.Total -= a - b` gives
        // `A(I:o.Total=B(-|I:o.Total|B(-|I:a|I:b)))`, the key of `o.Total = o.Total - (a - b)`.
        // The first character of the operator is the arithmetic sign.
        return `A(${target}=B(${operator.charAt(0)}|${target}|${value}))`;
      }
      case "ExprStmt":
        return `E(${this.expr(statement.expression)})`;
      case "Update":
        return `UPDATE(${this.expr(statement.target)}|${this.fields(statement.fields)})`;
      case "Delete":
        return `DEL(${this.expr(statement.target)})`;
      case "Client":
        return `CLIENT(${statement.name}|${this.list(statement.args)})`;
      case "Foreign":
        return `FOREIGN(${statement.kind})${statement.body ? this.block(statement.body) : ""}`;
      case "ErrorStmt":
        throw new UnreadableCode();
    }
  }

  expr(node: Tree.Expression | null): string {
    if (!node) return "_";
    switch (node.type) {
      case "Paren":
        // Parentheses can go because the nesting of the keys shows the grouping: `a - (b - c)`
        // gives `B(-|I:a|B(-|I:b|I:c))`, while `a - b - c` gives `B(-|B(-|I:a|I:b)|I:c)`.
        return this.expr(node.expression);
      case "Ident":
        // Other names keep their case, so `total` and `Total` are different variables.
        return `I:${/^zoho$/i.test(node.name) ? "zoho" : node.name}`;
      case "Literal":
        return literalKey(node);
      case "ListLit":
        return `L[${this.list(node.elements)}]`;
      case "MapLit":
        return `M{${node.entries
          .map(({ key, value }) => `${this.expr(key)}:${this.expr(value)}`)
          .join(",")}}`;
      case "Member": {
        const name = isZohoChain(node.object) ? node.property.name.toLowerCase() : null;
        const separator = node.qualifier ? ":" : ".";
        return `${this.expr(node.object)}${separator}${name ?? node.property.name}`;
      }
      case "Call": {
        const type = node.typeArg === undefined ? "" : `<${node.typeArg.toLowerCase()}>`;
        return `C(${this.callee(node.callee)}${type}|${this.list(node.args)})`;
      }
      case "Pair":
        return `P(${this.expr(node.key)}:${this.expr(node.value)})`;
      case "Criteria":
        return this.criteria(node);
      case "Binary": {
        // Within an expression a single `=` compares, so `if (x = 1)` gets the key of `if (x ==
        // 1)`. Assignments are statements and don't come through here.
        const operator = node.op === "=" ? "==" : node.op.toLowerCase();
        return `B(${operator}|${this.expr(node.left)}|${this.expr(node.right)})`;
      }
      case "Unary":
        return `U(${node.op}|${this.expr(node.argument)})`;
      case "IsNull":
        return `NUL(${node.negated ? "!" : ""}${this.expr(node.argument)})`;
      case "InlineIf":
        return `IF(${this.choice(node)})`;
      case "Ternary":
        return `TER(${this.choice(node)})`;
      case "UpdateExpr":
        return `UPD(${node.op}${node.prefix ? "p" : "s"}|${this.expr(node.argument)})`;
      case "Insert": {
        // Creator adds this field to every insert that lacks it.
        const fields = node.fields.filter((field) => !setsAddedUserToLoginUser(field));
        return `INS(${node.form?.name ?? "_"}|${this.fields(fields)})`;
      }
      case "Task":
        // A parameter with several values joins them with `+`, so `to : a, b` gives `to=I:a+I:b`.
        // The order of the parameters counts.
        return `T(${node.task}|${node.params
          .map(({ key, value, more = [] }) => `${key}=${[value, ...more].map(this.one).join("+")}`)
          .join(",")})`;
      case "Lambda":
        return "LAMBDA";
      case "ErrorExpr":
        throw new UnreadableCode();
    }
  }

  functionHeader({ returnType, name, params }: Tree.FunctionDecl): string {
    // The case of types is ignored, but that of parameter names is kept, as the body refers to
    // them by name.
    const list = params.map((param) => `${param.type.toLowerCase()} ${param.name}`).join(",");
    return `FN(${returnType.toLowerCase()}|${name}|${list})`;
  }

  loopHeader({ index, variable, iterable }: Tree.ForEach): string {
    return `FOR${index ? "I" : ""}(${variable?.name ?? "_"}|${this.expr(iterable)})`;
  }

  catchHeader({ param }: Tree.Try): string {
    return `CATCH(${param?.name ?? "_"})`;
  }

  /**
   * An arrow function, because it is handed to `map` by itself; a plain method would lose its
   * `this` there.
   */
  private readonly one = (node: Tree.Expression | null): string => this.expr(node);

  private list(nodes: readonly Tree.Expression[]): string {
    return nodes.map(this.one).join(",");
  }

  private statements(statements: readonly Tree.Statement[]): string {
    return statements
      .map((statement) => this.stmt(statement))
      .filter((key) => key !== "")
      .join(";");
  }

  private fields(fields: readonly Tree.RecordField[]): string {
    return fields.map(({ name, value }) => `${name}=${this.expr(value)}`).join(",");
  }

  private choice({ test, consequent, alternate }: Tree.InlineIf | Tree.Ternary): string {
    return `${this.expr(test)}|${this.expr(consequent)}|${this.expr(alternate)}`;
  }

  private callee(callee: Tree.Ident | Tree.Member): string {
    const { name } = callee.type === "Ident" ? callee : callee.property;
    const lower = name.toLowerCase();
    if (callee.type === "Ident") {
      // Built-in functions get the mark `F:` and lose their case, so `IfNull` and `ifnull` agree.
      // An unknown name keeps its case, as it may be a function of the application.
      return BUILTIN_FUNCTIONS.has(lower) ? `F:${lower}` : `I:${name}`;
    }
    // For a method the name alone can decide: `a.SUBSTRING(1)` gives `C(I:a.substring|N:1)`
    // whatever `a` is. `thisapp.Orders.close` and `thisapp.Orders.Close` remain different as long
    // as `close` is no built-in method.
    const ignoresCase = BUILTIN_METHODS.has(lower) || isZohoChain(callee.object);
    return `${this.expr(callee.object)}.${ignoresCase ? lower : name}`;
  }

  private criteria({ object, criteria, sort = [], range }: Tree.Criteria): string {
    const sortKeys = sort.map(({ expr, desc }) => this.expr(expr) + (desc ? " desc" : ""));
    const limits = range ? `${this.expr(range.from)}..${this.expr(range.to)}` : "";
    // `s:` and `r:` stand there even without a sort or range: `Orders[ID == 1]` gives
    // `Q(I:Orders[B(==|I:ID|N:1)]s:r:)`.
    return `Q(${this.expr(object)}[${this.expr(criteria)}]s:${sortKeys.join(",")}r:${limits})`;
  }
}

function literalKey({ kind, raw }: Tree.Literal): string {
  switch (kind) {
    case "string":
      return `S:${asStored(raw)}`;
    case "number":
      // Numbers count as written, not by value: `1` and `1.0` have different keys.
      return `N:${raw}`;
    case "date":
      return `D:${raw}`;
    case "bool":
    case "null":
      return `K:${raw.toLowerCase()}`;
  }
}

/** `zoho`, or members of it: Creator ignores the case of their names. A call ends the chain. */
function isZohoChain(expression: Tree.Expression): boolean {
  // Walks down to the root, through parentheses: `(zoho.a).b` ends at `zoho` and passes, while
  // `zoho.f().b` stops at the call and fails.
  let step = unparen(expression);
  while (step.type === "Member") step = unparen(step.object);
  return step.type === "Ident" && step.name.toLowerCase() === "zoho";
}

function setsAddedUserToLoginUser({ name, value }: Tree.RecordField): boolean {
  // Parentheses are taken off first, since the field may come back as `(zoho.LoginUser)`. An
  // `Added_User` with another value is the script's own choice and stays in the key.
  const user = unparen(value);
  return (
    name.toLowerCase() === "added_user" &&
    user?.type === "Member" &&
    user.property.name.toLowerCase() === "loginuser" &&
    isZohoChain(user.object)
  );
}

/**
 * Adds the header of a compound statement as a key of its own and then the statements inside it,
 * in the order of the script. `if (a) { x = 1; }` adds `IF(I:a)` and `A(I:x=N:1)`. A block adds no
 * key itself, so the list doesn't show how deep a statement stood.
 */
function listStatement(statement: Tree.Statement, keyer: Keyer, keys: string[]): void {
  const list = (inner: Tree.Statement | null): void => {
    if (inner) listStatement(inner, keyer, keys);
  };
  switch (statement.type) {
    case "FunctionDecl":
      keys.push(keyer.functionHeader(statement));
      list(statement.body);
      return;
    case "Block":
      for (const inner of statement.body) list(inner);
      return;
    case "If":
      for (const [index, { test, body }] of statement.branches.entries()) {
        keys.push(`${index === 0 ? "IF" : "ELIF"}(${keyer.expr(test)})`);
        list(body);
      }
      // The key is added just when there is an else part; `list` skips a missing one by itself.
      if (statement.alternate) keys.push("ELSE");
      list(statement.alternate);
      return;
    case "ForEach":
      keys.push(keyer.loopHeader(statement));
      list(statement.body);
      return;
    case "Try":
      keys.push("TRY");
      list(statement.block);
      keys.push(keyer.catchHeader(statement));
      list(statement.handler);
      return;
    case "Empty":
      return;
    default:
      // These statements go in whole, with the same key as in the script's own. The body of a
      // `Foreign` isn't taken apart either but stays within its one key.
      keys.push(keyer.stmt(statement));
  }
}
