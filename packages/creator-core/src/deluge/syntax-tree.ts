/**
 * The syntax tree of a Deluge script. Offsets count UTF-16 code units from 0, ends are exclusive;
 * `open` and `close` are the offsets of brackets, -1 when the script lacks that bracket.
 * Null means that a part is missing from the script; markers that only some nodes carry are undefined.
 *
 * Constructs of other languages (`while`, `?:`, lambdas) have nodes of their own,
 * so that a lint rule can point at them.
 */

interface Span {
  start: number;
  end: number;
}

// Statements

export interface Program extends Span {
  type: "Program";
  body: Statement[];
}

export interface Block extends Span {
  type: "Block";
  body: Statement[];
  close: number;
}

/** A lone `;`. */
export interface Empty extends Span {
  type: "Empty";
}

export interface FunctionDecl extends Span {
  type: "FunctionDecl";
  returnType: string;
  /** With its namespace, as in `Orders.submit`. */
  name: string;
  nameStart: number;
  params: FunctionParam[];
  signatureEnd: number;
  body: Block | null;
  /** Stands inside another function or a `namespace` block. */
  nested: boolean;
}

export interface If extends Span {
  type: "If";
  branches: IfBranch[];
  alternate: Statement | null;
}

export interface ForEach extends Span {
  type: "ForEach";
  /** `for each index i in …` */
  index: boolean;
  variable: Ident | null;
  iterable: Expression | null;
  body: Statement;
}

export interface Try extends Span {
  type: "Try";
  /** Null for a `catch` without a `try`. */
  block: Block | null;
  param: Ident | null;
  handler: Block | null;
}

export interface Return extends Span {
  type: "Return";
  argument: Expression | null;
}

export interface Break extends Span {
  type: "Break";
}

export interface Continue extends Span {
  type: "Continue";
}

export interface Throw extends Span {
  type: "Throw";
  argument: Expression | null;
}

export interface Info extends Span {
  type: "Info";
  argument: Expression | null;
}

export interface Assign extends Span {
  type: "Assign";
  target: Expression;
  operator: string;
  value: Expression | null;
}

export interface ExprStmt extends Span {
  type: "ExprStmt";
  expression: Expression;
}

/** `update Form[criteria] [fields]`, whose target is a `Criteria`, or `update record [fields]`. */
export interface Update extends Span {
  type: "Update";
  target: Expression;
  fields: RecordField[];
  open: number;
  close: number;
}

export interface Delete extends Span {
  type: "Delete";
  target: Expression;
}

/** A command to the browser, such as `hide Name;` or `cancel submit;`. */
export interface Client extends Span {
  type: "Client";
  /** In lower case. */
  name: string;
  args: Expression[];
}

export type ForeignKind = "while" | "switch" | "do" | "case" | "c-for" | "range-for" | "namespace";

/** A statement of another language. */
export interface Foreign extends Span {
  type: "Foreign";
  kind: ForeignKind;
  body: Block | null;
}

export interface ErrorStmt extends Span {
  type: "ErrorStmt";
}

// Expressions

export interface Literal extends Span {
  type: "Literal";
  kind: "string" | "number" | "date" | "bool" | "null";
  /** As written, with quotes and escapes. */
  raw: string;
}

export interface Ident extends Span {
  type: "Ident";
  name: string;
}

export interface Member extends Span {
  type: "Member";
  object: Expression;
  property: Ident;
  /** Written after a colon, as in `input.Name:ui`. */
  qualifier?: true | undefined;
}

export interface Call extends Span {
  type: "Call";
  callee: Ident | Member;
  args: Expression[];
  open: number;
  close: number;
  /** The element type of `List:String()`. */
  typeArg?: string | undefined;
}

/** Records of a form: `Form[criteria] sort by … range from … to …`. */
export interface Criteria extends Span {
  type: "Criteria";
  object: Expression;
  criteria: Expression | null;
  /** Both brackets are absent where `sort by` or `range from` follows a chain that has criteria. */
  open: number;
  close: number;
  sort?: SortKey[] | undefined;
  range?: CriteriaRange | undefined;
}

export interface Binary extends Span {
  type: "Binary";
  /** In lower case; `=` only where it compares. */
  op: string;
  left: Expression;
  right: Expression;
  opStart: number;
}

export interface Unary extends Span {
  type: "Unary";
  /** The word `not` is stored as `!`. */
  op: "!" | "-" | "+";
  argument: Expression;
}

export interface UpdateExpr extends Span {
  type: "UpdateExpr";
  op: "++" | "--";
  prefix: boolean;
  argument: Expression;
}

/** `x is null`, `x is not null` and `x is empty`. */
export interface IsNull extends Span {
  type: "IsNull";
  argument: Expression;
  negated: boolean;
}

export interface Paren extends Span {
  type: "Paren";
  expression: Expression;
}

/** `a ? b : c`, which Deluge lacks. */
export interface Ternary extends Span {
  type: "Ternary";
  test: Expression;
  consequent: Expression | null;
  alternate: Expression | null;
  questionStart: number;
}

/** Deluge's own `if(test, consequent, alternate)`. */
export interface InlineIf extends Span {
  type: "InlineIf";
  test: Expression;
  consequent: Expression | null;
  alternate: Expression | null;
}

export interface ListLit extends Span {
  type: "ListLit";
  elements: Expression[];
}

export interface MapLit extends Span {
  type: "MapLit";
  entries: MapEntry[];
}

/** `key: value` among the arguments of a call. */
export interface Pair extends Span {
  type: "Pair";
  key: Expression;
  value: Expression;
}

export interface Insert extends Span {
  type: "Insert";
  form: Ident | null;
  fields: RecordField[];
  open: number;
  close: number;
}

/** A block such as `invokeurl [ … ]` or `sendmail [ … ]`. */
export interface Task extends Span {
  type: "Task";
  /** In lower case. */
  task: string;
  params: TaskParam[];
  open: number;
  close: number;
}

/** `function (…) {…}`, which Deluge lacks. */
export interface Lambda extends Span {
  type: "Lambda";
}

export interface ErrorExpr extends Span {
  type: "ErrorExpr";
}

// Records that belong to a node

export interface FunctionParam extends Span {
  /** The declared type, "" for a bare name. */
  type: string;
  name: string;
  hasDefault: boolean;
}

export interface IfBranch {
  test: Expression | null;
  body: Statement;
  /** Offset of `if`, or of the `else` of an `else if`. */
  keywordStart: number;
}

export interface RecordField extends Span {
  name: string;
  nameStart: number;
  value: Expression | null;
}

export interface TaskParam extends Span {
  /** In lower case, its words joined by one space. */
  key: string;
  keyStart: number;
  value: Expression | null;
  /** Further values after commas. */
  more?: Expression[] | undefined;
}

export interface SortKey {
  expr: Expression;
  desc: boolean;
}

export interface CriteriaRange {
  from: Expression;
  to: Expression | null;
  start: number;
}

export interface MapEntry {
  key: Expression;
  value: Expression;
}

export type Statement =
  | Assign
  | Block
  | Break
  | Client
  | Continue
  | Delete
  | Empty
  | ErrorStmt
  | ExprStmt
  | ForEach
  | Foreign
  | FunctionDecl
  | If
  | Info
  | Return
  | Throw
  | Try
  | Update;

export type Expression =
  | Binary
  | Call
  | Criteria
  | ErrorExpr
  | Ident
  | InlineIf
  | Insert
  | IsNull
  | Lambda
  | ListLit
  | Literal
  | MapLit
  | Member
  | Pair
  | Paren
  | Task
  | Ternary
  | Unary
  | UpdateExpr;

export type SyntaxNode = Program | Statement | Expression;

export type NodeType = SyntaxNode["type"];

/** The node with a given type: `NodeOf<"Call">` is `Call`. */
export type NodeOf<T extends NodeType> = Extract<SyntaxNode, { type: T }>;

export type ParseErrorKind =
  | "syntax"
  | "unbalanced"
  | "missing-semicolon"
  | "invalid-char"
  | "unterminated";

export interface DelugeParseError extends Span {
  kind: ParseErrorKind;
  message: string;
  line: number;
  column: number;
  /** On a `syntax` error that Creator is sure to refuse; others are its compiler's to decide. */
  certain?: true | undefined;
}
