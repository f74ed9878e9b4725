/**
 * Turns the significant tokens of a script into its syntax tree. Every script yields a tree:
 * broken input gives error nodes and a list of problems, and the parser always moves forward.
 *
 * Two readings follow Creator, which saves code with only the parentheses that its own order needs:
 * `&&` binds loosest, `||` tighter, and a prefix `!` or `not` covers a whole comparison;
 * and inside conditions and criteria a single `=` compares.
 */
import type { LineIndex } from "./line-index.ts";
import type * as Tree from "./syntax-tree.ts";
import { type DelugeToken, EOF_TOKEN, isWord } from "./tokenizer.ts";
import { chainHasCriteria } from "./tree.ts";
import {
  ASSIGN_OPS,
  CLIENT_COMMANDS,
  CLOSER,
  COMPARE_OPS,
  isTypeName,
  STATEMENT_KEYWORDS,
  TASK_BLOCKS,
} from "./vocabulary/words.ts";

/** Every word that the parser tests for. */
const PARSER_WORDS = new Map(
  [
    ...STATEMENT_KEYWORDS,
    ...CLIENT_COMMANDS,
    ...TASK_BLOCKS,
    ..."while switch do case default namespace each in index not is null empty".split(" "),
    ..."contains like starts ends with sort by range from to into function".split(" "),
    ..."desc descending asc ascending submit true false ui".split(" "),
  ].map((word) => [word, word]),
);

/** For each first letter (its low five bits) the lengths that parser words have, as bits. */
const WORD_LENGTHS = new Int32Array(32);
// Builds a quick filter for parserWord. The entries `in` and `is` set bit 2 and `index` sets bit 5
// in the slot for `i`, which is 105 & 31 = 9. A capital `I` is 73, and 73 & 31 is 9 too, so both
// cases share a slot.
for (const word of PARSER_WORDS.keys()) {
  const letter = word.charCodeAt(0) & 31;
  // The bits are joined with OR because several words share a first letter. A plain assignment
  // would keep just the length of the last one.
  WORD_LENGTHS[letter] = (WORD_LENGTHS[letter] ?? 0) | (1 << word.length);
}

/** A word in lower case when the parser tests for it, else "". */
function parserWord(text: string): string {
  // The slot is only a first guess: characters that aren't letters can land in it too, so a hit
  // here still has to pass the map below. For an empty text the code is NaN, which `&` turns into
  // slot 0.
  const lengths = WORD_LENGTHS[text.charCodeAt(0) & 31] ?? 0;
  // Shift counts wrap at 32, so without the length test a name of 34 characters would be checked
  // against the bit for length 2. Names that fail here are never lowered or looked up, which saves
  // work for ordinary identifiers.
  if (text.length >= 32 || (lengths & (1 << text.length)) === 0) return "";
  return PARSER_WORDS.get(text.toLowerCase()) ?? "";
}

/** Calls that may name the type of what they hold. */
const TYPED_CONSTRUCTORS: ReadonlySet<string> = new Set(["list", "map", "collection"]);

/** The longest key of a task's parameter, in tokens. */
const MAX_KEY_TOKENS = 5;

/** One parser reads one script, once. */
export class Parser {
  /**
   * Filled in the order of discovery, which isn't the order in the text: an unclosed block is
   * reported at its opening brace after the problems inside it. The caller sorts the list by
   * start.
   */
  readonly errors: Tree.DelugeParseError[] = [];

  /**
   * Indexes into this array are the common currency of the parser: `words`, `partners`, `hasComma`
   * and `lineBreaks` all run parallel to it.
   */
  private readonly tokens: readonly DelugeToken[];
  /** For each token whether a line break stands before it. */
  private readonly lineBreaks: readonly boolean[];
  /**
   * Needed just for problems, which carry a line and a column; tree nodes hold offsets.
   */
  private readonly lines: LineIndex;
  private readonly textLength: number;
  /**
   * One shared object that stands for every position past the last token. describe() recognizes it
   * by identity, so it must not be copied.
   */
  private readonly eof: DelugeToken;

  /** For each token the parser's word, or "". */
  private readonly words: string[];
  /** For each opening bracket the token that closes it, or -1. */
  private readonly partners: Int32Array;
  /** For each opening bracket whether a comma stands directly inside. */
  private readonly hasComma: Uint8Array;

  /**
   * Index of the next token to read. It moves forward only; lookahead goes through an `ahead`
   * offset instead of moving back. It ends at `tokens.length` and doesn't pass it.
   */
  private i = 0;
  /** How many function bodies and namespaces are open. */
  private functionDepth = 0;
  /** Above 0 where a single `=` compares. */
  private equalsCompares = 0;

  /**
   * The two arrays must have the same length and order, and white space, line breaks and comments
   * must already be gone from the tokens, since lookahead counts neighbours directly.
   */
  constructor(
    tokens: readonly DelugeToken[],
    lineBreaks: readonly boolean[],
    lines: LineIndex,
    textLength: number,
  ) {
    this.tokens = tokens;
    this.lineBreaks = lineBreaks;
    this.lines = lines;
    this.textLength = textLength;
    // An empty range at the end of the text, so that a problem reported at this token still has a
    // valid position.
    this.eof = { ...EOF_TOKEN, start: textLength, end: textLength };
    this.words = Array.from({ length: tokens.length }, () => "");
    // -1 means no partner, because 0 is a valid token index.
    this.partners = new Int32Array(tokens.length).fill(-1);
    this.hasComma = new Uint8Array(tokens.length);
    // Must come after the three arrays exist, as it fills them, and before any parsing, as the
    // lookahead reads them.
    this.prepare();
  }

  /**
   * Returns a tree for any input. The program node covers the text from 0 to its full length, so
   * comments before the first or after the last statement lie inside it too.
   */
  parseProgram(): Tree.Program {
    const body: Tree.Statement[] = [];
    while (!this.atEnd()) {
      // Blocks consume their own closing brace, so one that turns up here closes nothing. It is
      // reported and dropped without adding a statement, and parsing goes on behind it.
      if (this.at("}")) {
        const brace = this.next();
        this.error("unbalanced", "Unexpected '}' (no matching '{')", brace.start, brace.end);
      } else {
        // Relies on parseGuarded to consume at least one token; otherwise this loop would not end
        // on broken input.
        body.push(this.parseGuarded());
      }
    }
    return { type: "Program", start: 0, end: this.textLength, body };
  }

  /** One pass over all tokens finds words, bracket partners and commas for the whole parse. */
  private prepare(): void {
    // A stack of the token indexes of the brackets that are still open.
    const openers: number[] = [];
    for (let i = 0; i < this.tokens.length; i++) {
      const token = this.tokens[i]!;
      if (isWord(token)) {
        this.words[i] = parserWord(token.value);
      } else if (token.type === "punctuation") {
        const { value } = token;
        if (value === "(" || value === "[" || value === "{") {
          openers.push(i);
        } else if (value === ")" || value === "]" || value === "}") {
          // The innermost opener is removed even when the kinds differ, so one wrong bracket
          // doesn't spoil the outer ones. In `{ ( ] }` the `]` removes `(` without pairing it, and
          // the `}` still pairs token 0 with token 3.
          const opener = openers.pop();
          // A group that closes with another kind of bracket has no partner.
          if (opener !== undefined && CLOSER[this.tokens[opener]!.value] === value) {
            this.partners[opener] = i;
          }
        } else if (value === "," && openers.length > 0) {
          // The comma counts for the innermost open bracket alone. In `if(f(a, b))` it marks the
          // bracket of `f` at index 3 and not that of `if` at index 1, so parseIf still sees an
          // ordinary condition.
          this.hasComma[openers[openers.length - 1]!] = 1;
        }
      }
    }
  }

  // Moving through the tokens

  private peek(ahead = 0): DelugeToken {
    // Past the last token it gives the end token, so callers can look ahead any distance without a
    // bounds check.
    return this.tokens[this.i + ahead] ?? this.eof;
  }

  private atEnd(): boolean {
    return this.i >= this.tokens.length;
  }

  /** No word, string or date has the text of a symbol, so the text alone decides. */
  private at(symbol: string, ahead = 0): boolean {
    return this.peek(ahead).value === symbol;
  }

  private atWord(word: string, ahead = 0): boolean {
    // The stored words are in lower case, so the test ignores the case of the script. Past the end
    // the entry is undefined and the answer is false.
    return this.words[this.i + ahead] === word;
  }

  private next(): DelugeToken {
    const token = this.peek();
    // At the end the index stays where it is and the end token is returned again, however often
    // this is called.
    if (!this.atEnd()) this.i++;
    return token;
  }

  private lastEnd(): number {
    // The end of the last consumed token, 0 before the first. Nodes take their end from here after
    // their parts are read, so they don't include blanks or comments that follow.
    return this.tokens[this.i - 1]?.end ?? 0;
  }

  private breakBefore(ahead = 0): boolean {
    // The end of the code counts as a line break, so a statement that stops there is treated like
    // one that stops at the end of its line.
    return this.lineBreaks[this.i + ahead] ?? true;
  }

  /** The token after the group that opens here; just the next one when the group isn't closed. */
  private skipGroup(): void {
    // With a partner the whole group is jumped over in one step, nested brackets included. Without
    // one it moves by a single token, so an unclosed bracket can't swallow the rest of the script.
    const partner = this.partners[this.i] ?? -1;
    this.i = partner >= 0 ? partner + 1 : Math.min(this.i + 1, this.tokens.length);
  }

  /** Skips to where the next statement may begin. */
  private sync(): void {
    // Remembered so that the token on which recovery starts isn't itself taken for the start of
    // the next statement.
    const from = this.i;
    while (!this.atEnd()) {
      // The semicolon belongs to the broken statement, so it is consumed and the next statement
      // starts clean behind it.
      if (this.at(";")) {
        this.i++;
        return;
      }
      if (this.at("}")) {
        if (this.i === from) this.i++;
        return;
      }
      const word = this.words[this.i]!;
      // A keyword counts as a new start just when it is the first token of a line. In the middle
      // of a line it is more likely part of the broken code and is skipped.
      if (this.i > from && this.breakBefore() && STATEMENT_KEYWORDS.has(word)) return;
      // Braces are jumped over as a group, so semicolons and keywords inside them don't end the
      // skipping early.
      if (this.at("{")) this.skipGroup();
      else this.i++;
    }
  }

  // Reporting

  private error(
    kind: Tree.ParseErrorKind,
    message: string,
    start: number,
    end: number = start,
    certain?: true,
  ): void {
    // Line and column are worked out from the offset here, so callers pass offsets alone.
    const { line, column } = this.lines.position(start);
    // Keeps the range from running backwards when a caller passes an end before the start.
    this.errors.push({ kind, message, line, column, start, end: Math.max(start, end), certain });
  }

  private errorAtToken(message: string): void {
    const { start, end } = this.peek();
    this.error("syntax", message, start, end);
  }

  private unexpected(token = this.peek()): void {
    // A token that the tokenizer could not classify gets its own kind of problem, with the
    // character in the message; anything else is a syntax problem.
    if (token.type === "invalid") {
      const message = `Unexpected character '${token.value}'`;
      this.error("invalid-char", message, token.start, token.end);
    } else {
      this.error("syntax", `Unexpected ${this.describe(token)}`, token.start, token.end);
    }
  }

  private describe(token = this.peek()): string {
    if (token === this.eof) return "end of code";
    // Strings and numbers are named by their kind, so a long string doesn't end up in a message.
    return token.type === "string" || token.type === "number" ? token.type : `'${token.value}'`;
  }

  /** Consumes a symbol and returns its offset; reports it and returns -1 when it is missing. */
  private expect(symbol: string): number {
    // A wrong token is reported but left in place, so the caller can go on with it. Callers store
    // the result as the offset of a closing bracket, where -1 then means that it is missing.
    if (this.at(symbol)) return this.next().start;
    const kind = symbol === "}" || symbol === ")" || symbol === "]" ? "unbalanced" : "syntax";
    const message = `Expected '${symbol}' but found ${this.describe()}`;
    // At the end the problem is placed right behind the last token rather than at the end of the
    // text, which may lie after blank lines or comments.
    if (this.atEnd()) this.error(kind, message, this.lastEnd());
    else this.error(kind, message, this.peek().start, this.peek().end);
    return -1;
  }

  // Statements

  /** A statement that consumes at least one token. */
  private parseGuarded(): Tree.Statement {
    // Guarantees progress for the loops that read statements. If nothing was consumed, the next
    // token is reported, taken and returned as an error statement in place of the empty result.
    const from = this.i;
    const statement = this.parseStatement();
    if (this.i > from || this.atEnd()) return statement;
    const token = this.next();
    this.unexpected(token);
    return { type: "ErrorStmt", start: token.start, end: token.end };
  }

  /**
   * A body may be a block or a single statement without braces, as in `if (a) b = 1;`. Loops and
   * branches share this.
   */
  private parseBody(): Tree.Statement {
    return this.at("{") ? this.parseBlock() : this.parseGuarded();
  }

  private parseBlock(): Tree.Block {
    // Takes the current token as the opening brace without a test, so callers must stand on `{`.
    const open = this.next();
    const body: Tree.Statement[] = [];
    // Stops in front of the closing brace, which is consumed below. The end of the code also stops
    // it, so an unclosed block keeps the statements read so far.
    while (!this.atEnd() && !this.at("}")) body.push(this.parseGuarded());
    let close = -1;
    if (this.atEnd()) {
      // Points to the opening brace, the one place known to belong to the problem; `close` stays
      // -1.
      this.error("unbalanced", "Expected '}' to close the block", open.start, open.end);
    } else {
      close = this.next().start;
    }
    return { type: "Block", start: open.start, end: this.lastEnd(), body, close };
  }

  /** Closes a statement: with its `;`, or with a report of what stands there instead. */
  private endStatement<T extends Tree.Statement>(statement: T, optional = false): T {
    // Called last for a statement. It changes the node it is given, moving its end over the
    // semicolon, and returns the same object.
    if (this.at(";")) {
      statement.end = this.next().end;
    } else if (!optional) {
      // At a line break, a closing brace or the end only the semicolon is missing. Nothing is
      // skipped, and the next statement is read from this very token.
      if (this.atEnd() || this.at("}") || this.breakBefore()) {
        // Marks the last character of the statement: if it ends at offset 12, the range is 11 to
        // 12.
        const end = this.lastEnd();
        const message = "Missing ';' at end of statement";
        this.error("missing-semicolon", message, Math.max(0, end - 1), end);
      } else {
        // Something else on the same line, as in `a = 1 b = 2;`. The `b` is reported once,
        // everything up to and including the `;` is skipped, and the statement is stretched over
        // the skipped text.
        this.unexpected();
        this.sync();
        statement.end = this.lastEnd();
      }
    }
    return statement;
  }

  private parseStatement(): Tree.Statement {
    // Decides by looking ahead, before anything is consumed. Most keywords can also be names in a
    // script, so each case checks what follows and otherwise falls back to a simple statement.
    const token = this.peek();
    if (token.value === "{") return this.parseBlock();
    if (token.value === ";") {
      this.i++;
      return { type: "Empty", start: token.start, end: token.end };
    }
    if (!isWord(token)) return this.parseSimpleStatement();
    // Must come before the switch, as a declaration starts with a type word and a name and would
    // otherwise be read as a command or an expression.
    if (this.looksLikeFunction()) return this.parseFunction();
    const following = this.peek(1).value;
    // A word followed by `=` or `.` is a variable, even when it is spelled like a keyword: `for =
    // 1;` assigns to `for`.
    const isName = following === "=" || following === ".";
    switch (this.words[this.i]) {
      case "":
        break;
      case "if":
        if (following !== "=") return this.parseIf();
        return this.parseSimpleStatement();
      case "for":
        return isName ? this.parseSimpleStatement() : this.parseFor();
      case "while":
      case "switch":
        // Without an opening bracket behind it, `while` or `switch` is treated as an ordinary
        // name.
        if (following === "(") return this.parseForeignLoop(token);
        return this.parseSimpleStatement();
      case "do":
        return following === "{" ? this.parseDo() : this.parseSimpleStatement();
      case "case":
        if (isName || following === "(") return this.parseSimpleStatement();
        return this.parseCaseLabel();
      case "default":
        return following === ":" ? this.parseCaseLabel() : this.parseSimpleStatement();
      case "namespace":
        // Needs a name and then `{`, which also meets the precondition of parseBlock.
        if (isWord(this.peek(1)) && this.at("{", 2)) return this.parseNamespace();
        return this.parseSimpleStatement();
      case "try":
        return following === "{" ? this.parseTry() : this.parseSimpleStatement();
      case "catch":
        if (following !== "(" && following !== "{") return this.parseSimpleStatement();
        // The problem is reported, but the handler is still parsed, so problems inside it are
        // found and its code is in the tree.
        this.errorAtToken("'catch' without a matching 'try'");
        return this.parseTry();
      case "else": {
        if (following === "=") return this.parseSimpleStatement();
        // The body is parsed for its problems and to get past it, but only its end is kept; the
        // statements in it don't appear in the tree.
        this.errorAtToken("'else' without a matching 'if'");
        this.i++;
        return { type: "ErrorStmt", start: token.start, end: this.parseBody().end };
      }
      case "return":
        return this.parseWithArgument("Return");
      case "throw":
        return isName ? this.parseSimpleStatement() : this.parseWithArgument("Throw");
      case "info":
        // Any assignment operator makes `info` a variable here, not just a plain `=`.
        if (following === "." || ASSIGN_OPS.has(following)) return this.parseSimpleStatement();
        return this.parseWithArgument("Info");
      case "break":
      case "continue": {
        if (isName) return this.parseSimpleStatement();
        const type = this.words[this.i] === "break" ? "Break" : "Continue";
        this.i++;
        return this.endStatement({ type, start: token.start, end: token.end });
      }
      case "update":
        return isWord(this.peek(1)) ? this.parseUpdate() : this.parseSimpleStatement();
      case "delete":
        // Either `delete from X` or a word with a bracket after it, as in `delete X[ID = 1]`.
        // Other uses are read as expressions.
        if (this.atWord("from", 1) || (isWord(this.peek(1)) && this.at("[", 2))) {
          return this.parseDelete();
        }
        return this.parseSimpleStatement();
      case "cancel":
        if (this.atWord("submit", 1) || this.atWord("delete", 1)) return this.parseCancel();
        return this.parseSimpleStatement();
      case "alert":
        if (following === "." || ASSIGN_OPS.has(following)) return this.parseSimpleStatement();
        this.i++;
        return this.endClient(token, [this.parseExpression()]);
    }
    // Reached by words without a case of their own and by plain names. parseCommand returns null
    // before it consumes anything, so the fallback starts at the same token.
    return this.parseCommand(token) ?? this.parseSimpleStatement();
  }

  private parseWithArgument(type: "Return" | "Throw" | "Info"): Tree.Statement {
    const { start } = this.next();
    // When the argument may be left out depends on the word. A semicolon allows it for all three,
    // a closing brace for `return` and `info`, the end of the code for `return` alone. Elsewhere
    // parseExpression runs and reports what is missing.
    const isBare =
      this.at(";") || (type !== "Throw" && this.at("}")) || (type === "Return" && this.atEnd());
    const argument = isBare ? null : this.parseExpression();
    return this.endStatement({ type, start, end: this.lastEnd(), argument });
  }

  /** `word "text";` and the client commands, such as `hide Name, City;`. */
  private parseCommand(token: DelugeToken): Tree.Client | null {
    const following = this.peek(1);
    if (following.type === "string") {
      // All three must hold: a plain identifier, the text on the same line, and the semicolon
      // directly behind it. A looser test would take an identifier with a forgotten semicolon and
      // a string on the next line for a command.
      if (token.type !== "identifier" || this.breakBefore(1) || !this.at(";", 2)) return null;
      this.i++;
      return this.endClient(token, [this.parsePrimary()]);
    }
    if (!isWord(following) || !CLIENT_COMMANDS.has(this.words[this.i]!)) return null;
    const args: Tree.Expression[] = [];
    // The step at the top skips the command word in the first round and the comma in later ones,
    // which is why this is a do loop.
    do {
      this.i++;
      // Criteria are switched off, so an argument is a name with its members or calls, and a `[`
      // after it isn't consumed.
      args.push(this.parsePostfix(false));
    } while (this.at(","));
    return this.endClient(token, args);
  }

  private endClient(command: DelugeToken, args: Tree.Expression[]): Tree.Client {
    const { start, value } = command;
    // Lower case, so that readers of the tree can compare names however the script spells them.
    const name = value.toLowerCase();
    return this.endStatement({ type: "Client", start, end: this.lastEnd(), name, args });
  }

  private parseCancel(): Tree.Client {
    const { start } = this.next();
    // Both words form one command name: `Cancel Submit` becomes `cancel submit`. The caller has
    // already checked the second word.
    const name = `cancel ${this.next().value.toLowerCase()}`;
    return this.endStatement({ type: "Client", start, end: this.lastEnd(), name, args: [] });
  }

  private parseSimpleStatement(): Tree.Statement {
    const first = this.peek();
    const { start } = first;
    // parsePrimary reports closing brackets without consuming them, so they are taken here and get
    // the more exact kind `unbalanced`.
    if (first.value === "}" || first.value === ")" || first.value === "]") {
      this.i++;
      this.error("unbalanced", `Unexpected '${first.value}'`, start, first.end);
      return { type: "ErrorStmt", start, end: first.end };
    }
    const expression = this.parseExpression();
    // Applies when the statement has no usable start at all. An error deeper inside, as in `a +
    // ;`, leaves a binary node with an error node on its right, and the statement is kept.
    if (expression.type === "ErrorExpr") {
      this.sync();
      return { type: "ErrorStmt", start, end: this.lastEnd() };
    }
    const operator = this.peek();
    // Outside conditions and criteria parseExpression stops in front of a single `=`, so the
    // operator is still here to be read as an assignment.
    if (operator.type === "operator" && ASSIGN_OPS.has(operator.value)) {
      this.i++;
      // `a = ;` keeps its assignment node with a null value, so the target is still in the tree.
      const value = this.at(";") ? null : this.parseExpression();
      if (value === null) {
        const message = "Missing value after assignment";
        this.error("syntax", message, operator.start, operator.end, true);
      }
      return this.endStatement({
        type: "Assign",
        start,
        end: this.lastEnd(),
        target: expression,
        operator: operator.value,
        value,
      });
    }
    // A task block and an insert end with their own bracket, so a missing semicolon after them
    // isn't reported.
    const isBlock = expression.type === "Task" || expression.type === "Insert";
    return this.endStatement({ type: "ExprStmt", start, end: this.lastEnd(), expression }, isBlock);
  }

  // Functions

  /** A type, a name and a closed parameter list with a body after it. */
  private looksLikeFunction(): boolean {
    // Consumes nothing. Two words in a row are needed, and `x in` is shut out because there the
    // second word is an operator.
    if (!isWord(this.peek(1)) || this.atWord("in", 1)) return false;
    const word = this.words[this.i]!;
    if (word === "not" || word === "in") return false;
    if (STATEMENT_KEYWORDS.has(word) || CLIENT_COMMANDS.has(word)) return false;
    // Index 0 is the type and index 1 the name. For `void math.add(int a) {` the loop steps over
    // `.add` and moves from 2 to 4, where the `(` stands.
    let ahead = 2;
    while (this.at(".", ahead) && isWord(this.peek(ahead + 1))) ahead += 2;
    if (!this.at("(", ahead)) return false;
    // The partner is an absolute index, so the token behind it is found at once whatever the
    // length of the list. The brace directly after it is what tells a declaration from two words
    // and a bracket.
    const close = this.partners[this.i + ahead]!;
    return close >= 0 && this.tokens[close + 1]?.value === "{";
  }

  private parseFunction(): Tree.FunctionDecl {
    const returnType = this.next();
    const nameStart = this.peek().start;
    const name = this.parseDottedName();
    // Read before the body raises the depth, so it describes the surroundings of the function and
    // not the function itself.
    const nested = this.functionDepth > 0;
    this.expect("(");
    const params: Tree.FunctionParam[] = [];
    // Every round makes progress: parseParam consumes at least one token unless it stands on a
    // comma, and the comma is consumed below.
    while (!this.atEnd() && !this.at(")")) {
      const param = this.parseParam();
      if (param) params.push(param);
      if (this.at(",")) this.i++;
    }
    this.expect(")");
    const signatureEnd = this.lastEnd();
    let body: Tree.Block | null = null;
    if (this.at("{")) body = this.parseNestedBlock();
    else this.error("syntax", "Expected '{' after the function signature", signatureEnd);
    return {
      type: "FunctionDecl",
      start: returnType.start,
      end: body?.end ?? signatureEnd,
      returnType: returnType.value,
      name,
      nameStart,
      params,
      signatureEnd,
      body,
      nested,
    };
  }

  private parseNestedBlock(): Tree.Block {
    // Functions and namespaces both raise the depth, so a function declared in either counts as
    // nested. The body must be read between the two changes.
    this.functionDepth++;
    const block = this.parseBlock();
    this.functionDepth--;
    return block;
  }

  private parseDottedName(): string {
    let name = this.next().value;
    // A dot is consumed only with a word behind it, so a trailing dot stays for the caller to deal
    // with.
    while (this.at(".") && isWord(this.peek(1))) {
      this.i++;
      name += `.${this.next().value}`;
    }
    return name;
  }

  private parseParam(): Tree.FunctionParam | null {
    const { start } = this.peek();
    // Collects the words of one parameter; the last is the name and those before it form the type.
    // `List:String names` gives `List:String` and `names`. A single word is a name with an empty
    // type.
    const items: string[] = [];
    let hasDefault = false;
    while (!this.atEnd() && !this.at(",") && !this.at(")")) {
      if (this.at("=")) {
        hasDefault = true;
        this.i++;
        // The default value is parsed to get past it correctly and then dropped; the node records
        // just that there is one.
        this.parseExpression();
      } else if (items.length > 0 && this.at(":")) {
        this.i++;
        // Joins the part after the colon to the item before it, so a typed name stays one item and
        // isn't taken for type and name.
        items.push(`${items.pop()}:${this.next().value}`);
      } else if (items.length > 0 && this.at("-") && isWord(this.peek(1))) {
        this.i++;
        items.push(`${items.pop()}-${this.next().value}`);
      } else {
        items.push(this.next().value);
      }
    }
    const name = items.pop();
    // Happens for an empty place, such as two commas in a row; the caller then adds no parameter.
    if (name === undefined) return null;
    return { type: items.join(" "), name, hasDefault, start, end: this.lastEnd() };
  }

  // Control flow

  private parseIf(): Tree.Statement {
    // With commas it is the function if(condition, a, b), called as a statement.
    const isInline =
      this.at("(", 1) && this.partners[this.i + 1]! >= 0 && this.hasComma[this.i + 1];
    // The bracket must be closed and hold a comma of its own. The simple statement then reaches
    // parseInlineIf through parseWord.
    if (isInline) return this.parseSimpleStatement();
    const { start } = this.next();
    const branches = [this.parseBranch(start)];
    let alternate: Tree.Statement | null = null;
    while (this.atWord("else")) {
      const keywordStart = this.next().start;
      if (!this.atWord("if")) {
        alternate = this.parseBody();
        break;
      }
      // Skips the `if` of an `else if`. The branch starts at its `else`, so `keywordStart` points
      // there.
      this.i++;
      branches.push(this.parseBranch(keywordStart));
    }
    // The statement ends with its last part, the `else` body when there is one.
    const last = alternate ?? branches[branches.length - 1]!.body;
    return { type: "If", start, end: last.end, branches, alternate };
  }

  private parseBranch(keywordStart: number): Tree.IfBranch {
    const test = this.parseCondition();
    return { test, body: this.parseBody(), keywordStart };
  }

  private parseCondition(): Tree.Expression | null {
    if (!this.at("(")) {
      this.errorAtToken("Expected '(' before the condition");
      // With no bracket the words before the body are still read as the condition; a `{` directly
      // here means that there is none.
      return this.at("{") ? null : this.parseExpression();
    }
    this.i++;
    // `()` gives a null test, and nothing is reported for it here.
    const test = this.at(")") ? null : this.parseComparing();
    this.expect(")");
    return test;
  }

  /** An expression in which a single `=` compares. */
  private parseComparing(): Tree.Expression {
    // A counter and not a flag, because conditions and criteria nest. In `if (Form[ID = 1].A = 2)`
    // the count goes 1, 2 and back to 1, so the second `=` still compares after the `]`.
    this.equalsCompares++;
    const expression = this.parseExpression();
    this.equalsCompares--;
    return expression;
  }

  private parseFor(): Tree.Statement {
    const { start } = this.next();
    if (this.atWord("each")) return this.parseForEach(start);
    if (this.at("(")) {
      // The whole header is jumped over unread, so its parts aren't in the tree; only the body is
      // parsed.
      this.skipGroup();
      return this.endForeign("c-for", start);
    }
    if (isWord(this.peek()) && this.atWord("in", 1)) {
      // Skips to the body or to a semicolon without building nodes for the variable or the range.
      while (!this.atEnd() && !this.at("{") && !this.at(";")) this.i++;
      return this.endForeign("range-for", start);
    }
    this.errorAtToken("Expected 'each' after 'for'");
    this.sync();
    return { type: "ErrorStmt", start, end: this.lastEnd() };
  }

  private parseForEach(start: number): Tree.ForEach {
    this.i++;
    // `index` is a marker when another word that isn't `in` follows: in `for each index i in x`
    // the variable is `i`. In `for each index in x` it is the variable itself.
    const index = this.atWord("index") && isWord(this.peek(1)) && !this.atWord("in", 1);
    if (index) this.i++;
    let variable: Tree.Ident | null = null;
    if (isWord(this.peek()) && !this.atWord("in")) variable = this.parseIdent();
    else this.errorAtToken("Expected a loop variable after 'for each'");
    let iterable: Tree.Expression | null = null;
    if (this.atWord("in")) {
      this.i++;
      iterable = this.parseExpression();
    } else {
      this.errorAtToken("Expected 'in' in 'for each'");
      // Without `in` the rest up to the body is still tried as the list, so that the body is found
      // where it is expected.
      if (!this.at("{")) iterable = this.parseExpression();
    }
    const body = this.parseBody();
    return { type: "ForEach", start, end: body.end, index, variable, iterable, body };
  }

  /** A `try` with its `catch`, or a `catch` alone. */
  private parseTry(): Tree.Try {
    const { start } = this.peek();
    let block: Tree.Block | null = null;
    if (this.atWord("try")) {
      this.i++;
      // The caller has seen `{` behind `try`, as parseBlock requires.
      block = this.parseBlock();
    }
    let param: Tree.Ident | null = null;
    let handler: Tree.Block | null = null;
    // A `try` without `catch` isn't reported here; the null handler shows it to readers of the
    // tree.
    if (this.atWord("catch")) {
      this.i++;
      if (this.at("(")) {
        this.i++;
        if (isWord(this.peek())) param = this.parseIdent();
        this.expect(")");
      }
      if (this.at("{")) handler = this.parseBlock();
      else this.errorAtToken("Expected '{' after 'catch'");
    }
    return { type: "Try", start, end: this.lastEnd(), block, param, handler };
  }

  // Statements of other languages

  private endForeign(kind: Tree.ForeignKind, start: number): Tree.Foreign {
    // The body is null when no brace follows; a single statement without braces then comes next in
    // the surrounding list.
    const body = this.at("{") ? this.parseBlock() : null;
    return { type: "Foreign", start, end: this.lastEnd(), kind, body };
  }

  private parseForeignLoop(word: DelugeToken): Tree.Foreign {
    const kind = this.atWord("while") ? "while" : "switch";
    this.i++;
    // The condition is jumped over and not kept, as these nodes record just the kind and the body.
    this.skipGroup();
    return this.endForeign(kind, word.start);
  }

  private parseDo(): Tree.Foreign {
    const { start } = this.next();
    const loop = this.endForeign("do", start);
    if (this.atWord("while")) {
      this.i++;
      if (this.at("(")) this.skipGroup();
      if (this.at(";")) this.i++;
      // The node was closed after its body, so its end is moved over the `while` part and the
      // semicolon.
      loop.end = this.lastEnd();
    }
    return loop;
  }

  private parseCaseLabel(): Tree.Foreign {
    const { start } = this.next();
    // Stops at `}` and `;` too, so a label without a colon doesn't run into the code behind it.
    // The statements after a label are read as its siblings, not as its children.
    while (!this.atEnd() && !this.at(":") && !this.at("}") && !this.at(";")) this.i++;
    if (this.at(":")) this.i++;
    return { type: "Foreign", start, end: this.lastEnd(), kind: "case", body: null };
  }

  private parseNamespace(): Tree.Foreign {
    const { start } = this.next();
    // Skips the name, which the node doesn't keep.
    this.i++;
    const body = this.parseNestedBlock();
    return { type: "Foreign", start, end: body.end, kind: "namespace", body };
  }

  // Records

  private parseInsert(): Tree.Insert {
    const { start } = this.next();
    // Skips `into`, which parseWord has checked.
    this.i++;
    let form: Tree.Ident | null = null;
    if (isWord(this.peek())) form = this.parseIdent();
    else this.errorAtToken("Expected a form name after 'insert into'");
    const list = this.parseFieldList("Expected '[' after the form name");
    return { type: "Insert", start, end: this.lastEnd(), form, ...list };
  }

  private parseUpdate(): Tree.Update {
    const { start } = this.next();
    // Criteria are off because the first bracket may be the field list; the lines below decide.
    let target = this.parsePostfix(false);
    // Two groups in a row mean criteria and then fields. In `update Orders[ID = 5][Status = 1]`
    // the `[` at index 2 has its partner at 6, and token 7 is `[`, so the first group is read as
    // criteria. With a single group it is the field list.
    const close = this.at("[") ? this.partners[this.i]! : -1;
    if (close >= 0 && this.tokens[close + 1]?.value === "[") target = this.parseCriteria(target);
    const list = this.parseFieldList("Expected '[' with the fields to update");
    return this.endStatement({ type: "Update", start, end: this.lastEnd(), target, ...list }, true);
  }

  private parseDelete(): Tree.Delete {
    const { start } = this.next();
    if (this.atWord("from")) this.i++;
    const target = this.parsePostfix();
    return this.endStatement({ type: "Delete", start, end: this.lastEnd(), target });
  }

  private parseFieldList(missing: string): Pick<Tree.Insert, "fields" | "open" | "close"> {
    if (!this.at("[")) {
      this.errorAtToken(missing);
      // Offsets of -1 mark a list that isn't there, and the token is left for the caller.
      return { fields: [], open: -1, close: -1 };
    }
    const open = this.next().start;
    const fields: Tree.RecordField[] = [];
    while (!this.atEnd() && !this.at("]")) {
      // A word starts a field, with or without a separator before it, so fields may simply stand
      // on lines of their own.
      if (isWord(this.peek())) {
        fields.push(this.parseField());
        continue;
      }
      const token = this.next();
      // Commas and semicolons between fields are accepted silently; any other token is reported
      // and skipped.
      if (token.value !== "," && token.value !== ";") this.unexpected(token);
    }
    return { fields, open, close: this.expect("]") };
  }

  private parseField(): Tree.RecordField {
    const { start } = this.peek();
    const name = this.parseDottedName();
    let value: Tree.Expression | null = null;
    if (this.at("=")) {
      this.i++;
      value = this.parseExpression();
    } else {
      this.errorAtToken(`Expected '=' after field '${name}'`);
      // Drops the rest of the line at most, so the next field on its own line is still read.
      while (!this.atEnd() && !this.at("]") && !this.breakBefore()) this.i++;
    }
    return { name, nameStart: start, value, start, end: this.lastEnd() };
  }

  // Task blocks

  private parseTask(): Tree.Task {
    const name = this.next();
    const opener = this.next();
    // parseWord lets `sendmail` open with either bracket, so the closer depends on the one that
    // was used.
    const closer = opener.value === "(" ? ")" : "]";
    const params: Tree.TaskParam[] = [];
    while (!this.atEnd() && !this.at(closer)) {
      // 0 means that no key begins here. Such tokens, for example separators, are skipped without
      // a report.
      const length = this.keyLength();
      if (length > 0) params.push(this.parseTaskParam(length, closer));
      else if (this.at("}")) break;
      else this.i++;
    }
    const close = this.expect(closer);
    return {
      type: "Task",
      start: name.start,
      end: this.lastEnd(),
      task: name.value.toLowerCase(),
      params,
      open: opener.start,
      close,
    };
  }

  /** The number of tokens of the parameter key that begins here, 0 when none does. */
  private keyLength(): number {
    // Counts words and hyphens up to the colon, all on one line. For `a-b: 1` as four tokens
    // before the value it returns 3. The first token may follow a line break; a break later on, or
    // more than five tokens, means no key.
    for (let length = 0; length < MAX_KEY_TOKENS; length++) {
      const isPart = isWord(this.peek(length)) || (length > 0 && this.at("-", length));
      if (!isPart || (length > 0 && this.breakBefore(length))) return 0;
      if (this.at(":", length + 1)) return this.breakBefore(length + 1) ? 0 : length + 1;
    }
    return 0;
  }

  private parseTaskParam(keyLength: number, closer: string): Tree.TaskParam {
    const { start } = this.peek();
    let key = "";
    for (let k = 0; k < keyLength; k++) {
      const { value } = this.next();
      // Hyphens join without blanks and words with one: the tokens `a`, `-`, `b` give `a-b`, while
      // `a`, `b` give `a b`. The result doesn't depend on the spacing in the script.
      key += value === "-" || key === "" || key.endsWith("-") ? value : ` ${value}`;
    }
    // Skips the colon that keyLength has found.
    this.i++;
    const value = this.atParamEnd(closer) ? null : this.parseExpression();
    const more = value ? this.parseFurtherValues(closer) : undefined;
    return { key: key.toLowerCase(), keyStart: start, value, more, start, end: this.lastEnd() };
  }

  private parseFurtherValues(closer: string): Tree.Expression[] | undefined {
    let more: Tree.Expression[] | undefined;
    // A comma right before the closer is left alone; parseTask skips it as a separator.
    while (this.at(",") && !this.at(closer, 1)) {
      this.i++;
      // In `to: a, subject: b` the comma is consumed, but what follows is a key, so the list of
      // values ends.
      if (this.atParamEnd(closer)) break;
      const value = this.parseExpression();
      // The list is created with the first extra value, so it stays undefined for the usual single
      // value.
      (more ??= []).push(value);
      if (value.type === "ErrorExpr") break;
    }
    return more;
  }

  /** On one line `to: a subject: b` the words `a subject` aren't a key, but a value and a key. */
  private atParamEnd(closer: string): boolean {
    // One word and a colon are a key on any line. With longer keys the first word could be the
    // value, so they need a line break before them.
    const length = this.keyLength();
    return this.at(closer) || length === 1 || (length > 1 && this.breakBefore());
  }

  // Expressions, from the loosest operator to the tightest

  private parseExpression(): Tree.Expression {
    // The parts of a ternary are read one level down, so a ternary inside another needs
    // parentheses. A missing middle or last part becomes null without a report here.
    const test = this.parseLogical();
    if (!this.at("?")) return test;
    const questionStart = this.next().start;
    const consequent = this.at(":") ? null : this.parseLogical();
    let alternate: Tree.Expression | null = null;
    if (this.at(":")) {
      this.i++;
      alternate = this.parseLogical();
    }
    return {
      type: "Ternary",
      start: test.start,
      end: this.lastEnd(),
      test,
      consequent,
      alternate,
      questionStart,
    };
  }

  private parseLogical(): Tree.Expression {
    let left = this.parseOr();
    // Arguments are evaluated from left to right, so next() takes the operator before the right
    // side is read. As parseOr reads each side, `a && b || c` becomes `a && (b || c)`.
    while (this.at("&&")) left = binary(left, this.next(), this.parseOr());
    return left;
  }

  private parseOr(): Tree.Expression {
    let left = this.parseNot();
    while (this.at("||")) left = binary(left, this.next(), this.parseNot());
    return left;
  }

  private parseNot(): Tree.Expression {
    // Before `in` or `contains` the word `not` may be part of a two-word operator, so it isn't
    // taken as a prefix at this level.
    const isNegation =
      this.at("!") || (this.atNotPrefix() && !this.atWord("in", 1) && !this.atWord("contains", 1));
    if (!isNegation) return this.parseComparison();
    const { start } = this.next();
    // Calls itself, so `!!a` nests, and it takes a whole comparison: `!a == b` becomes `!(a ==
    // b)`.
    return unary("!", start, this.parseNot());
  }

  /** The word `not` before an operand; else it is a name. */
  private atNotPrefix(): boolean {
    // With a bracket behind it `not` is read as a name, so `not(x)` becomes a call in the tree.
    return this.atWord("not") && !this.at("=", 1) && !this.at(".", 1) && !this.at("(", 1);
  }

  private parseComparison(): Tree.Expression {
    // Comparisons chain to the left: `a == b == c` becomes `(a == b) == c`.
    let left = this.parseAdditive();
    for (;;) {
      const token = this.peek();
      if (token.type === "operator") {
        // The same sign is left for parseSimpleStatement or parseField when the counter is 0.
        const compares =
          COMPARE_OPS.has(token.value) || (token.value === "=" && this.equalsCompares > 0);
        if (!compares) return left;
        left = binary(left, this.next(), this.parseAdditive());
        continue;
      }
      const word = this.words[this.i];
      if (!word) return left;
      const length = this.wordOperatorLength(word);
      if (length > 0) {
        // Built from the lower-case words with one blank, so `NOT  In` is stored as `not in`.
        const value = length === 2 ? `${word} ${this.words[this.i + 1]}` : word;
        this.i += length;
        left = binary(left, { value, start: token.start }, this.parseAdditive());
        continue;
      }
      const tested = word === "is" ? this.parseIsNull(left) : null;
      // `is` without a form that parseIsNull knows isn't consumed and ends the expression.
      if (!tested) return left;
      left = tested;
    }
  }

  /** The tokens of the comparison that begins with this word, 0 when none does. */
  private wordOperatorLength(word: string): number {
    switch (word) {
      case "in":
        // Outside conditions a line that begins with this word starts something new, so the
        // expression before it ends.
        return this.lineEndsHere() ? 0 : 1;
      case "not":
        return this.atWord("in", 1) || this.atWord("contains", 1) ? 2 : 0;
      case "contains":
      case "like":
        // With `(` or `=` behind it the word is a name of a function or a variable, not an
        // operator.
        return this.lineEndsHere() || this.at("(", 1) || this.at("=", 1) ? 0 : 1;
      case "starts":
      case "ends":
        return this.atWord("with", 1) ? 2 : 0;
      default:
        return 0;
    }
  }

  /** A line may end an expression, but not within the brackets of a condition or criteria. */
  private lineEndsHere(): boolean {
    return this.breakBefore() && this.equalsCompares === 0;
  }

  private parseIsNull(argument: Tree.Expression): Tree.IsNull | null {
    const negated = this.atWord("not", 1) && this.atWord("null", 2);
    if (!negated && !this.atWord("null", 1) && !this.atWord("empty", 1)) return null;
    // `is not null` takes three tokens; `is null` and `is empty` take two.
    this.i += negated ? 3 : 2;
    return { type: "IsNull", start: argument.start, end: this.lastEnd(), argument, negated };
  }

  private parseAdditive(): Tree.Expression {
    let left = this.parseMultiplicative();
    // Line breaks aren't looked at, so an expression goes on when the next line starts with `+` or
    // `-`.
    while (this.at("+") || this.at("-")) {
      left = binary(left, this.next(), this.parseMultiplicative());
    }
    return left;
  }

  private parseMultiplicative(): Tree.Expression {
    let left = this.parseUnary();
    while (this.at("*") || this.at("/") || this.at("%")) {
      left = binary(left, this.next(), this.parseUnary());
    }
    return left;
  }

  private parseUnary(): Tree.Expression {
    const token = this.peek();
    if (token.type === "operator") {
      const { value, start } = token;
      // A `!` that gets here stands inside a comparison and covers just its operand: `a == !b`
      // compares `a` with `!b`. One at the start has already been taken by parseNot.
      if (value === "!" || value === "-" || value === "+") {
        this.i++;
        return unary(value, start, this.parseUnary());
      }
      if (value === "++" || value === "--") {
        this.i++;
        const argument = this.parseUnary();
        return { type: "UpdateExpr", start, end: argument.end, op: value, prefix: true, argument };
      }
    } else if (this.atNotPrefix()) {
      this.i++;
      return unary("!", token.start, this.parseUnary());
    }
    return this.parsePostfix();
  }

  /** A primary with its members, calls and criteria. */
  private parsePostfix(allowCriteria = true): Tree.Expression {
    // Wraps the expression once per round, so the outermost node is the last suffix: `a.b(c)`
    // becomes a call whose callee is the member `a.b`.
    let expression = this.parsePrimary();
    for (;;) {
      const token = this.peek();
      const { value } = token;
      const { start } = expression;
      const isPath = expression.type === "Ident" || expression.type === "Member";
      // `:ui` after a name or a member is read as a member with the qualifier set. Other colons
      // are left for maps, pairs and ternaries.
      const isControl = value === ":" && isPath && this.atWord("ui", 1);
      if (isControl || (value === "." && isWord(this.peek(1)))) {
        this.i++;
        const property = this.parseIdent();
        expression = {
          type: "Member",
          start,
          end: property.end,
          object: expression,
          property,
          qualifier: isControl || undefined,
        };
      } else if (value === "(" && isPath) {
        // Calls follow names and members only, so a second bracket as in `f(a)(b)` isn't read as
        // another call.
        expression = this.parseCall(expression as Tree.Ident | Tree.Member, undefined);
      } else if (value === ":" && this.atTypedConstructor(expression)) {
        this.i++;
        // The type name is consumed while the arguments are evaluated, so parseCall already stands
        // on its `(`.
        expression = this.parseCall(expression as Tree.Ident, this.next().value);
      } else if (value === "[" && isPath && allowCriteria) {
        expression = this.parseCriteria(expression);
      } else if ((value === "++" || value === "--") && !this.breakBefore()) {
        // On a new line `++` or `--` belongs to the next statement, hence the test for a break.
        const { end } = this.next();
        const argument = expression;
        expression = { type: "UpdateExpr", start, end, op: value, prefix: false, argument };
      } else if (
        expression.type === "Member" &&
        this.atSortOrRange() &&
        chainHasCriteria(expression)
      ) {
        // Here the sort or range follows a member and not the closing bracket, so a criteria node
        // without a bracket carries it: its criteria are null and its offsets -1.
        expression = this.parseSortAndRange({
          type: "Criteria",
          start,
          end: expression.end,
          object: expression,
          criteria: null,
          open: -1,
          close: -1,
          sort: undefined,
          range: undefined,
        });
      } else {
        return expression;
      }
    }
  }

  /** `List:String()`; in the map `{total: sum(a)}` the same signs mean a key and a value. */
  private atTypedConstructor(expression: Tree.Expression): boolean {
    return (
      expression.type === "Ident" &&
      TYPED_CONSTRUCTORS.has(expression.name.toLowerCase()) &&
      !this.breakBefore() &&
      isTypeName(this.peek(1).value) &&
      this.at("(", 2)
    );
  }

  private parseCall(callee: Tree.Ident | Tree.Member, typeArg: string | undefined): Tree.Call {
    // Takes the bracket without a test; parsePostfix has seen it.
    const open = this.next().start;
    const args = this.parseArguments();
    const close = this.expect(")");
    const { start } = callee;
    return { type: "Call", start, end: this.lastEnd(), callee, args, open, close, typeArg };
  }

  private parseArguments(): Tree.Expression[] {
    const args: Tree.Expression[] = [];
    while (!this.atEnd() && !this.at(")")) {
      if (this.at(",")) {
        // Seen at the start or after another comma: in `f(a,,b)` the first comma ends `a` and the
        // second is reported here, then `b` is read as usual.
        const comma = this.next();
        this.error("syntax", "Empty argument", comma.start, comma.end, true);
        continue;
      }
      const argument = this.parseArgument();
      args.push(argument);
      // Moves to the next comma or closing bracket, so one broken argument doesn't hide the ones
      // after it.
      if (argument.type === "ErrorExpr") this.skipArgument();
      if (this.at(",")) {
        const comma = this.next();
        if (this.at(")")) this.error("syntax", "Trailing comma", comma.start, comma.end);
      } else if (!this.at(")")) {
        this.errorAtToken(`Expected ',' or ')' but found ${this.describe()}`);
        break;
      }
    }
    return args;
  }

  private parseArgument(): Tree.Expression {
    const key = this.parseExpression();
    // A colon makes a pair. Inside an expression it would have been used up by a ternary or a
    // typed constructor, so one that is left belongs to the argument.
    if (!this.at(":")) return key;
    this.i++;
    const value = this.parseExpression();
    return { type: "Pair", start: key.start, end: value.end, key, value };
  }

  private skipArgument(): void {
    while (!this.atEnd() && !this.at(",") && !this.at(")") && !this.at(";") && !this.at("}")) {
      // Groups are jumped over whole, so commas inside them don't count as the end of the
      // argument.
      if (this.at("(") || this.at("[") || this.at("{")) this.skipGroup();
      else this.i++;
    }
  }

  private parseCriteria(object: Tree.Expression): Tree.Criteria {
    const open = this.next().start;
    // `[]` gives null criteria. Otherwise the counter is raised, so `[ID = 5]` is a comparison.
    const criteria = this.at("]") ? null : this.parseComparing();
    // Whatever the expression left before the bracket is reported token by token. A `;` or `}`
    // ends this, so a missing `]` doesn't reach into later statements.
    while (!this.atEnd() && !this.at("]") && !this.at(";") && !this.at("}")) {
      this.unexpected(this.next());
    }
    const close = this.expect("]");
    return this.parseSortAndRange({
      type: "Criteria",
      start: object.start,
      end: this.lastEnd(),
      object,
      criteria,
      open,
      close,
      sort: undefined,
      range: undefined,
    });
  }

  private atSortOrRange(): boolean {
    return (
      (this.atWord("sort") && this.atWord("by", 1)) ||
      (this.atWord("range") && this.atWord("from", 1))
    );
  }

  private parseSortAndRange(criteria: Tree.Criteria): Tree.Criteria {
    // The two parts may come in either order and more than once. Sort keys add up, while a later
    // range replaces the earlier one.
    while (this.atSortOrRange()) {
      // Kept before the two words are skipped, because the range node starts at its first word.
      const { start } = this.peek();
      const isSort = this.atWord("sort");
      this.i += 2;
      if (isSort) (criteria.sort ??= []).push(...this.parseSortKeys());
      else criteria.range = this.parseRange(start);
      criteria.end = this.lastEnd();
    }
    return criteria;
  }

  private parseSortKeys(): Tree.SortKey[] {
    const keys: Tree.SortKey[] = [];
    for (;;) {
      // Reads no comparison, so the direction word and the comma stay for this loop. Without a
      // direction word `desc` is false.
      const expr = this.parseAdditive();
      const desc = this.atWord("desc") || this.atWord("descending");
      if (desc || this.atWord("asc") || this.atWord("ascending")) this.i++;
      keys.push({ expr, desc });
      if (!this.at(",")) return keys;
      this.i++;
    }
  }

  private parseRange(start: number): Tree.CriteriaRange {
    const from = this.parseAdditive();
    if (!this.atWord("to")) {
      this.errorAtToken("Expected 'to' in 'range from … to …'");
      // The range keeps its lower end with a null upper one, and the unexpected token is not
      // consumed.
      return { from, to: null, start };
    }
    this.i++;
    return { from, to: this.parseAdditive(), start };
  }

  // Primaries

  private parseIdent(): Tree.Ident {
    // Takes the token as it is, so callers check first that a word stands here.
    const { start, end, value } = this.next();
    return { type: "Ident", start, end, name: value };
  }

  private parsePrimary(): Tree.Expression {
    const token = this.peek();
    const { type, start, end, value } = token;
    switch (type) {
      case "string":
      case "number":
      case "date":
        this.i++;
        // The text is kept raw, without converting it to a value.
        return { type: "Literal", start, end, kind: type, raw: value };
      case "identifier":
      case "keyword":
      case "builtin":
      case "type":
        return this.parseWord(token);
      case "punctuation":
        if (value === "(") return this.parseParen();
        if (value === "{") return this.parseBraces();
        // Closing brackets, commas and semicolons are reported but not consumed, as a surrounding
        // list, call or block may need them. A stray `[`, `.` or `:` goes on to the end of the
        // method and is consumed.
        if (value !== "[" && value !== "." && value !== ":") {
          this.unexpected();
          return { type: "ErrorExpr", start, end: start };
        }
    }
    if (this.atEnd()) {
      // Placed behind the last token, like the other problems at the end of the code.
      const at = this.lastEnd();
      this.error("syntax", "Unexpected end of code", at);
      return { type: "ErrorExpr", start: at, end: at };
    }
    // Tokens that can't begin an operand are consumed, so the caller makes progress.
    this.i++;
    this.unexpected(token);
    return { type: "ErrorExpr", start, end };
  }

  private parseWord(token: DelugeToken): Tree.Expression {
    const { start, end, value } = token;
    // A word gets its special reading only with the right token behind it. Otherwise it ends as a
    // plain name, so variables may be spelled like these words.
    const word = this.words[this.i]!;
    switch (word) {
      case "":
        break;
      case "true":
      case "false":
      case "null":
        this.i++;
        return { type: "Literal", start, end, kind: word === "null" ? word : "bool", raw: value };
      case "if":
        if (this.at("(", 1)) return this.parseInlineIf();
        break;
      case "insert":
        if (this.atWord("into", 1)) return this.parseInsert();
        break;
      case "function":
        if (this.at("(", 1)) return this.parseLambda();
        break;
      default:
        if (TASK_BLOCKS.has(word)) {
          if (this.at("[", 1) || (word === "sendmail" && this.at("(", 1))) return this.parseTask();
        }
    }
    this.i++;
    return { type: "Ident", start, end, name: value };
  }

  private parseInlineIf(): Tree.InlineIf {
    const word = this.next();
    this.i++;
    // The first argument is a condition, so a single `=` compares in it; in the other two it
    // doesn't, unless an outer condition has raised the counter.
    const test = this.parseComparing();
    const consequent = this.parseNextArgument();
    // Not tried when the second argument is missing. Both cases give null and lead to the one
    // report below, placed on the word `if`.
    const alternate = consequent && this.parseNextArgument();
    if (!alternate) {
      const message = "if(condition, value_if_true, value_if_false) needs three arguments";
      this.error("syntax", message, word.start, word.end);
    }
    this.expect(")");
    const { start } = word;
    return { type: "InlineIf", start, end: this.lastEnd(), test, consequent, alternate };
  }

  private parseNextArgument(): Tree.Expression | null {
    if (!this.at(",")) return null;
    this.i++;
    return this.parseExpression();
  }

  private parseLambda(): Tree.Lambda {
    const { start } = this.next();
    // Parameters and body are jumped over unread, so nothing inside them is in the tree or among
    // the problems, apart from unclosed brackets that the skipping can't pass.
    this.skipGroup();
    if (this.at("{")) this.skipGroup();
    return { type: "Lambda", start, end: this.lastEnd() };
  }

  private parseParen(): Tree.Paren {
    const open = this.next();
    // `()` gives an error node without width. The counter is left as it is, so `=` also compares
    // in parentheses within a condition.
    const expression: Tree.Expression = this.at(")")
      ? { type: "ErrorExpr", start: open.end, end: open.end }
      : this.parseExpression();
    if (expression.type === "ErrorExpr" && this.at(")")) {
      this.error("syntax", "Empty parentheses", open.start, open.end);
    }
    this.expect(")");
    return { type: "Paren", start: open.start, end: this.lastEnd(), expression };
  }

  /** A list `{a, b}` or a map `{a: b}`. */
  private parseBraces(): Tree.ListLit | Tree.MapLit {
    const { start } = this.next();
    // `{}` is read as an empty list, as nothing tells it from an empty map.
    if (this.at("}")) {
      return { type: "ListLit", start, end: this.next().end, elements: [] };
    }
    // The first expression decides: a colon behind it makes a map and anything else a list, so it
    // is read before the kind is known and handed on as the first key or element.
    const first = this.parseExpression();
    if (this.at(":")) {
      const entries = [this.parseEntry(first)];
      // The key is read first and passed in, just as for the first entry, so parseEntry always
      // starts at the colon.
      while (this.atFurtherElement()) entries.push(this.parseEntry(this.parseExpression()));
      this.expect("}");
      return { type: "MapLit", start, end: this.lastEnd(), entries };
    }
    const elements = [first];
    while (this.atFurtherElement()) elements.push(this.parseExpression());
    this.expect("}");
    return { type: "ListLit", start, end: this.lastEnd(), elements };
  }

  /** Consumes a comma; a comma before the closing brace ends the list too. */
  private atFurtherElement(): boolean {
    if (!this.at(",")) return false;
    // The loop conditions that call this move the parser. In `{a, b,}` the last comma is consumed
    // and the answer is false, so a trailing comma isn't reported.
    this.i++;
    return !this.at("}");
  }

  private parseEntry(key: Tree.Expression): Tree.MapEntry {
    // A missing colon is reported, and the value is read from the same token, so the entry stays
    // in the map.
    if (this.at(":")) this.i++;
    else this.errorAtToken("Expected ':' in map literal");
    return { key, value: this.parseExpression() };
  }
}

/**
 * The operator needs just a text and an offset, so comparisons of two words can pass a small
 * object instead of a token.
 */
function binary(
  left: Tree.Expression,
  op: Pick<DelugeToken, "value" | "start">,
  right: Tree.Expression,
): Tree.Binary {
  // The range runs from the start of the left side to the end of the right one; `opStart` marks
  // the operator between them.
  return {
    type: "Binary",
    start: left.start,
    end: right.end,
    op: op.value,
    left,
    right,
    opStart: op.start,
  };
}

function unary(op: Tree.Unary["op"], start: number, argument: Tree.Expression): Tree.Unary {
  // Starts at the operator and ends with its argument. The word `not` arrives here as `!`, so both
  // spellings give the same node.
  return { type: "Unary", start, end: argument.end, op, argument };
}
