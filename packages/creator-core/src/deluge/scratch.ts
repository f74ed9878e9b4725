/**
 * Whether a few lines of Deluge may run in Creator without asking: only when all they do is compute.
 * Whatever the check doesn't know needs a person's approval. The lines run as the body of one
 * function of a fixed name, which Torvel overwrites each time.
 */
import { SCRATCH_CODE_CHAR_CAP } from "@torvel/contracts/scratch-code";
import { PLACEHOLDER } from "../secrets/placeholder-form.ts";
import type { LintSchema } from "./lint/diagnostic.ts";
import { lintDeluge } from "./lint/engine.ts";
import { isClosedComment } from "./literals.ts";
import { parseDelugeFull } from "./parse.ts";
import type * as Tree from "./syntax-tree.ts";
import { type DelugeToken, tokenizeDeluge } from "./tokenizer.ts";
import { memberPath } from "./tree.ts";
import { PURE_METHODS } from "./vocabulary/methods.ts";
import { DELUGE_BUILTIN_ROOTS, DELUGE_KEYWORDS, lower, TASK_BLOCKS } from "./vocabulary/words.ts";

export { SCRATCH_CODE_CHAR_CAP };

/**
 * `checkScript` compares the parsed name with this one, so the head and the check must go on
 * sharing it.
 */
export const SCRATCH_FUNCTION = "Torvel_Scratch.Run";

/**
 * `isScratchFunction` looks for exactly this line. If the wording changes, functions stored with
 * the former text are no longer recognised as Torvel's.
 */
export const SCRATCH_MARKER =
  "// Torvel scratch function. Torvel overwrites it each time the agent checks some Deluge.";

const HEAD = `void ${SCRATCH_FUNCTION}()\n{\n${SCRATCH_MARKER}\n`;

/** The lines of the script before the user's first one. */
export const SCRATCH_HEAD_LINES = HEAD.split("\n").length - 1;

/**
 * Only `syntax` comes without a script. The other kinds come from `refusalsIn` and leave the
 * decision to a person.
 */
export type RefusalKind =
  /** Can't be read or compiled. */
  | "syntax"
  /** Reads or changes records or a form's input. */
  | "records"
  /** Reaches a Zoho service, an account value or the outside. */
  | "outside"
  /** Calls into the application. */
  | "app"
  | "unknown";

export interface ScratchRefusal {
  /** In the user's code, from 1. */
  line: number;
  kind: RefusalKind;
  message: string;
}

/**
 * `ok` tells the cases apart, and `refused` is empty exactly when it is true.
 */
export type ScratchCheck =
  | { ok: true; script: string; refused: [] }
  /** With a script it may run once a person approves it; without one it can't run at all. */
  | { ok: false; script: string | null; refused: ScratchRefusal[] };

export interface ScratchOptions {
  /** Names of the application that no variable may take. */
  appNames?: ReadonlySet<string>;
}

/**
 * Works in stages, each of which relies on the one before: length, then characters and comments,
 * then the parsed script. A stage that refuses ends the check, so code with an unreadable token
 * gets no answer about records or services yet.
 */
export function checkScratchCode(code: string, options: ScratchOptions = {}): ScratchCheck {
  // Measured on the code as sent, before line breaks are changed or comments dropped, and before
  // any token is read.
  if (code.length > SCRATCH_CODE_CHAR_CAP) {
    return cannotRun(
      `Scratch code can be ${SCRATCH_CODE_CHAR_CAP} characters at most. Check one thing at a time.`,
    );
  }
  const refused: ScratchRefusal[] = [];
  // Windows line breaks become plain ones here. A lone carriage return between tokens is left as
  // it is, and `unreadable` then refuses it.
  const body = readableText(code.replaceAll("\r\n", "\n"), refused);
  if (refused.length > 0) return { ok: false, script: null, refused };
  try {
    return checkScript(`${HEAD}${body}\n}\n`, options.appNames ?? new Set());
  } catch (error) {
    // Deep nesting can exhaust the stack while the script is parsed or walked. That becomes a
    // refusal; any other error is passed on.
    if (!(error instanceof RangeError)) throw error;
    return cannotRun("This code is nested too deeply to read.");
  }
}

/** Its forms, and the namespaces of its functions. */
export function scratchAppNames(schema: Pick<LintSchema, "forms" | "functions">): Set<string> {
  // `Billing.close` gives `Billing`. A name without a dot is taken whole.
  const namespaces = Object.values(schema.functions).map(({ qname }) => qname.split(".", 1)[0]!);
  return new Set([...Object.keys(schema.forms), ...namespaces]);
}

/** Whether Torvel wrote this function, and so may overwrite it. */
export function isScratchFunction(source: string): boolean {
  // Compares whole lines without the white space around them, so other indentation or line endings
  // in the stored source do no harm.
  return source.split(/\r\n?|\n/).some((line) => line.trim() === SCRATCH_MARKER);
}

function cannotRun(message: string): ScratchCheck {
  return { ok: false, script: null, refused: [{ line: 1, kind: "syntax", message }] };
}

/**
 * The code without its comments, each line in its place. What Creator might read otherwise than the
 * check does is refused: it could hide code in a text or a text in code.
 */
function readableText(code: string, refused: ScratchRefusal[]): string {
  let text = "";
  for (const token of tokenizeDeluge(code)) {
    for (const message of unreadable(token)) {
      refused.push({ line: token.line, kind: "syntax", message });
    }
    text += token.type === "comment" ? ` ${token.value.replace(/[^\r\n]+/g, "")}` : token.value;
  }
  // Searches the code as sent, comments included, so a placeholder in a comment is refused as
  // well.
  const secret = PLACEHOLDER.exec(code);
  if (secret) {
    refused.push({
      line: code.slice(0, secret.index).split(/\r\n?|\n/).length,
      kind: "syntax",
      message: "Scratch code can't use secrets. Torvel never puts their values back here.",
    });
  }
  // Comments aren't tested for lone carriage returns, so one from a comment can still be here. It
  // becomes a line break.
  return text.replaceAll("\r", "\n");
}

// eslint-disable-next-line no-control-regex
const CONTROL_CHARACTER = /[\0-\x08\x0b-\x1f\x7f-\x9f\u2028\u2029]/;
/**
 * Needs at least one digit besides the permitted characters: `'10:30'` matches, `'abc'` doesn't.
 * `'1//2'` matches too, which is why `unreadable` looks for `//` separately.
 */
const DATE_LITERAL = /^'(?=.*[0-9])[A-Za-z0-9 :/,-]+'$/;

/**
 * Gives a message for each problem, and none for a token that may stay. One text can have two: a
 * control character and a double backslash before a quote.
 */
function unreadable({ type, value }: DelugeToken): string[] {
  switch (type) {
    case "comment":
      return isClosedComment(value) ? [] : ["This comment is not closed."];
    case "whitespace":
      return /[^ \t]/.test(value) ? ["Use plain spaces and tabs outside text."] : [];
    case "newline":
      return value === "\n" ? [] : ["Use plain line breaks."];
    case "invalid":
      return [`Torvel can't read this character: ${JSON.stringify(value)}.`];
    case "string": {
      const messages: string[] = [];
      // The pattern leaves out the tab and the line feed, so text may run over several lines.
      if (CONTROL_CHARACTER.test(value)) {
        messages.push("Text can only hold printable characters, tabs and line breaks.");
      }
      if (value.includes('\\\\"')) {
        messages.push("Text can't end in a double backslash, or hold one before a quote.");
      }
      return messages;
    }
    case "date":
      return DATE_LITERAL.test(value) && !value.includes("//")
        ? []
        : ["A date in single quotes can only hold date characters."];
    default:
      return [];
  }
}

/**
 * Expects text built from `HEAD`. Parse errors, a wrong shape and lint errors leave no script;
 * only what gets past them is judged by `refusalsIn`, and then the script is kept even when
 * something is refused.
 */
function checkScript(script: string, appNames: ReadonlySet<string>): ScratchCheck {
  const { program, errors, lines } = parseDelugeFull(script);
  const ownLine = (line: number): number => Math.max(1, line - SCRATCH_HEAD_LINES);
  const broken = (problems: readonly { line: number; message: string }[]): ScratchCheck => ({
    ok: false,
    script: null,
    refused: problems.map(({ line, message }) => ({
      line: ownLine(line),
      kind: "syntax",
      message,
    })),
  });
  if (errors.length > 0) return broken(errors);
  // The script must still be the one function that the head opened. Code such as `} void more() {`
  // would close it early and leave the last brace to a second function.
  const [declared, ...others] = program.body;
  if (
    declared?.type !== "FunctionDecl" ||
    others.length > 0 ||
    declared.name !== SCRATCH_FUNCTION ||
    declared.params.length > 0 ||
    !declared.body
  ) {
    return cannotRun(
      "Send statements only, with no function around them. Torvel adds the function.",
    );
  }
  // Lint findings of a lower severity don't stop the code.
  const faults = lintDeluge(script).filter(({ severity }) => severity === "error");
  if (faults.length > 0) return broken(faults);

  const lineOf = (offset: number): number => ownLine(lines.lineOf(offset));
  const refused = refusalsIn(declared.body, lineOf, appNames);
  return refused.length > 0 ? { ok: false, script, refused } : { ok: true, script, refused: [] };
}

/**
 * A copy, so that the changes below don't reach the shared list. `readCallee` looks names up in
 * lower case, so entries must be in lower case too.
 */
const METHODS = new Set(PURE_METHODS);
for (const name of lower(
  // Markup, files and records.
  `xmlEncode xmlDecode isFile toXML toXmlList executeXPath getFileContent getFileName getFileSize
  getFileType count sum avg maximum minimum getAll`.split(/\s+/),
)) {
  METHODS.delete(name);
}
for (const name of lower(
  // Scratch code holds no records, so these change its own collections only.
  `put putAll add addAll remove removeAll removeElement removeKey clear sort sortKey
  reverse`.split(/\s+/),
)) {
  METHODS.add(name);
}

/**
 * Functions that may be called without approval. A name in neither this list nor `REQUESTS` is
 * refused as `unknown`, so adding one here lets it run unattended.
 */
const FUNCTIONS = lower(
  `ifnull isnull isBlank isEmpty isNumber isText isDate Map List leftpad rightpad len abs ceil floor
  round min max power sqrt exp log now today randomNumber average hexToText textToHex toNumber
  toString toDate toDateTime toTime toList toMap trim replaceAll encodeUrl base64Encode base64Decode
  getJSON daysBetween days360 find length subString matches`.split(/\s+/),
);

/**
 * Refused either way; the list only gives these calls the kind `outside` in place of `unknown`.
 */
const REQUESTS = lower(["getUrl", "postUrl", "openUrl"]);

/**
 * Holds for exactly `zoho.` and one of these names. A method may follow, as in
 * `zoho.currentdate.addDay(1)`, where the value is judged as the object of the call.
 */
const ZOHO_VALUES = lower(
  "currentdate currenttime currentdatetime timezone appname appLinkName".split(" "),
);

/** Names that hold a value without an assignment. */
const VALUES = lower(["now", "today"]);

/**
 * `readName` accepts an assigned name before it looks at `ROOTS`. Names kept out here can't become
 * variables and so hide what they otherwise stand for.
 */
const RESERVED = lower([
  ...DELUGE_KEYWORDS,
  ...DELUGE_BUILTIN_ROOTS,
  ...TASK_BLOCKS,
  ...VALUES,
  ..."and or not like contains is function namespace".split(" "),
]);

/** Roots that reach beyond the code, with what a name or a path that begins there does. */
const ROOTS: Readonly<Record<string, { kind: RefusalKind; does: string }>> = {
  thisapp: { kind: "app", does: "calls into the app" },
  zoho: { kind: "outside", does: "reaches a Zoho service or an account value" },
  input: { kind: "records", does: "reads a form's input" },
};

/** Why the statements can't run unattended, in the order in which they run. */
function refusalsIn(
  body: Tree.Block,
  lineOf: (offset: number) => number,
  appNames: ReadonlySet<string>,
): ScratchRefusal[] {
  const refused: ScratchRefusal[] = [];
  // One set for the whole script, in exact case. A variable assigned in one branch of an `if`
  // counts as assigned in all that follows, and `X` isn't known after `x = 1`.
  const assigned = new Set<string>();

  function refuse(node: { start: number }, kind: RefusalKind, message: string): void {
    refused.push({ line: lineOf(node.start), kind, message });
  }

  // A refused name isn't added, so later uses are judged again: `Orders = 1; info Orders;` gives
  // two refusals when `Orders` is a form.
  function declare(variable: Tree.Ident): void {
    const { name } = variable;
    if (RESERVED.has(name.toLowerCase())) {
      refuse(variable, "unknown", `\`${name}\` can't be a variable name.`);
    } else if (appNames.has(name)) {
      refuse(variable, "unknown", `\`${name}\` is a name in this app. Use another variable name.`);
    } else {
      assigned.add(name);
    }
  }

  function visitBody(statement: Tree.Statement): void {
    if (statement.type === "Block") for (const inner of statement.body) visit(inner);
    else visit(statement);
  }

  function visit(statement: Tree.Statement): void {
    switch (statement.type) {
      case "Empty":
      case "Break":
      case "Continue":
        return;
      case "Info":
      case "Return":
        read(statement.argument);
        return;
      case "ExprStmt": {
        const { expression } = statement;
        // `Insert` and `Task` are let through to `read` only because it refuses them with a more
        // fitting kind and message.
        if (/^(?:Call|Insert|Task)$/.test(expression.type)) read(expression);
        else refuse(statement, "unknown", "A statement here is an assignment or a call.");
        return;
      }
      case "Assign":
        assign(statement);
        return;
      case "If":
        for (const branch of statement.branches) {
          read(branch.test);
          visitBody(branch.body);
        }
        if (statement.alternate) visitBody(statement.alternate);
        return;
      case "ForEach":
        // Read before the loop variable is declared, so `for each i in i` doesn't count `i` as
        // assigned.
        read(statement.iterable);
        if (statement.variable) declare(statement.variable);
        visitBody(statement.body);
        return;
      case "Try":
        if (statement.block) visitBody(statement.block);
        // Declared ahead of the handler, which may then read it.
        if (statement.param) declare(statement.param);
        if (statement.handler) visitBody(statement.handler);
        return;
      case "Update":
      case "Delete":
        refuse(statement, "records", `\`${statement.type.toLowerCase()}\` changes records.`);
        return;
      default:
        refuse(statement, "unknown", "Torvel doesn't allow this statement in scratch code.");
    }
  }

  function assign({ target, operator, value }: Tree.Assign): void {
    // The value comes before the target, as `x = x + 1` must not find an `x` that only this
    // statement assigns.
    read(value);
    if (target.type !== "Ident") {
      const message = "Only a variable can be assigned to. This could change a record.";
      refuse(target, "records", message);
      return;
    }
    // `y += 1` needs an earlier `y`. The target is declared even after this refusal, so later uses
    // of `y` don't repeat the complaint.
    if (operator !== "=" && !assigned.has(target.name)) {
      refuse(target, "unknown", `\`${target.name}\` isn't assigned earlier in this code.`);
    }
    declare(target);
  }

  /** Answers whether nothing in the expression was refused. */
  function read(expression: Tree.Expression | null): boolean {
    // Callers use the answer to report a fault once: if the object of a field or method was
    // refused, they add nothing about the name behind it.
    const before = refused.length;
    if (expression) readInto(expression);
    return refused.length === before;
  }

  function readInto(node: Tree.Expression): void {
    switch (node.type) {
      case "Literal":
        return;
      case "Ident":
        readName(node);
        return;
      case "ListLit":
        node.elements.forEach(read);
        return;
      case "MapLit":
        for (const { key, value } of node.entries) {
          read(key);
          read(value);
        }
        return;
      case "Binary":
        read(node.left);
        read(node.right);
        return;
      case "Unary":
      case "IsNull":
        read(node.argument);
        return;
      case "Paren":
        read(node.expression);
        return;
      case "InlineIf":
        read(node.test);
        read(node.consequent);
        read(node.alternate);
        return;
      case "Member":
        readMember(node);
        return;
      case "Call":
        // Arguments are judged even if the callee turns out to be refused, and their refusals come
        // first.
        node.args.forEach(read);
        readCallee(node);
        return;
      case "Criteria":
        // What stands inside the brackets isn't judged as well; one refusal covers the whole
        // expression.
        refuse(node, "records", "This reads records with `[…]`.");
        return;
      case "Insert":
        refuse(node, "records", "`insert into` adds a record.");
        return;
      case "Task":
        refuse(node, "outside", `\`${node.task}\` reaches outside Creator or sends something.`);
        return;
      default:
        // A kind of expression without a case above lands here, so anything new in the syntax tree
        // needs approval until it gets one.
        refuse(node, "unknown", "Torvel doesn't allow this expression in scratch code.");
    }
  }

  function readName(node: Tree.Ident): void {
    const { name } = node;
    if (assigned.has(name) || VALUES.has(name.toLowerCase())) return;
    const root = ROOTS[name.toLowerCase()];
    if (root) {
      refuse(node, root.kind, `\`${name}\` ${root.does}.`);
    } else {
      const message = `\`${name}\` isn't assigned earlier in this code, and Torvel doesn't know it.`;
      refuse(node, "unknown", message);
    }
  }

  function readMember(node: Tree.Member): void {
    const path = memberPath(node);
    // Without a path the object is judged by itself. The field is refused only if the object
    // wasn't, so reading one gives a refusal in either case.
    if (!path) {
      if (read(node.object)) {
        refuse(node, "records", `\`.${node.property.name}\` reads a field of a record.`);
      }
      return;
    }
    const [first = "", second = ""] = path;
    const root = ROOTS[first.toLowerCase()];
    const isZohoValue =
      first.toLowerCase() === "zoho" &&
      path.length === 2 &&
      !node.qualifier &&
      ZOHO_VALUES.has(second.toLowerCase());
    if (isZohoValue) return;
    // Puts back the colon of a qualified name: the path joined as `a.b.c` is shown as `a.b:c`.
    const written = node.qualifier ? path.join(".").replace(/\.(?=\w+$)/, ":") : path.join(".");
    if (root) refuse(node, root.kind, `\`${written}\` ${root.does}.`);
    else if (assigned.has(first))
      refuse(node, "records", `\`${written}\` reads a field of a record.`);
    else refuse(node, "unknown", `Torvel doesn't know \`${written}\`. It could be another app.`);
  }

  // The object is judged before the method name. In `zoho.crm.getRecords()` the refusal of
  // `zoho.crm` is the only one, while `1.compress()` has an accepted object and is refused for its
  // method.
  function readCallee(call: Tree.Call): void {
    const { callee } = call;
    if (callee.type === "Ident") {
      const name = callee.name.toLowerCase();
      if (REQUESTS.has(name)) {
        refuse(call, "outside", `\`${callee.name}\` reaches outside Creator.`);
      } else if (!FUNCTIONS.has(name)) {
        refuse(call, "unknown", `Torvel doesn't know the function \`${callee.name}\`.`);
      }
    } else if (callee.qualifier) {
      refuse(call, "unknown", "Torvel doesn't allow this call in scratch code.");
    } else if (read(callee.object) && !METHODS.has(callee.property.name.toLowerCase())) {
      refuse(call, "unknown", `Torvel doesn't know the method \`${callee.property.name}\`.`);
    }
  }

  visitBody(body);
  return refused;
}
