/**
 * What the names and expressions of one script mean: which name is declared where, and with which type.
 * Types are coarse. `unknown` gives no information; it is never a reason to report something.
 */
import type { LintField, LintFunction, LintSchema } from "./lint/diagnostic.ts";
import type {
  Assign,
  Binary,
  Call,
  Expression,
  ForEach,
  FunctionDecl,
  Member,
  Program,
  SyntaxNode,
  Try,
} from "./syntax-tree.ts";
import { memberPath, unparen, walk } from "./tree.ts";
import { isPrimitiveType, SYSTEM_FIELD_TYPES } from "./vocabulary/fields-and-types.ts";
import { isIntegrationService } from "./vocabulary/methods.ts";
import { lower } from "./vocabulary/words.ts";

export type DelugeType =
  | {
      k:
        | "unknown"
        | "number"
        | "string"
        | "bool"
        | "date"
        | "map"
        /** What a web request or an integration task answers. */
        | "response"
        | "void";
    }
  | { k: "list"; of?: "record_id" | "string" }
  /** Records of a form: a fetch, a record variable or `input`. */
  | { k: "records"; form: string };

interface BindingBase {
  name: string;
  /** The name holds from here; -1 for parameters and `input`. */
  start: number;
  /** The end of the branch or loop around it: after that it may never have run. */
  certainTo: number;
  type: DelugeType;
}

/** One declaration of a name. */
export type Binding = BindingBase &
  (
    | { via: "param" | "input"; node: null }
    | { via: "assign"; node: Assign }
    | { via: "loop"; node: ForEach }
    | { via: "catch"; node: Try }
  );

export interface SemanticsOptions {
  schema?: LintSchema | null | undefined;
  /** The names of the application's forms, where there is no schema. */
  forms?: ReadonlySet<string> | null | undefined;
  /** The form whose record `input` holds. */
  boundForm?: string | null | undefined;
  /** Variables known to hold records, with their form. */
  recordParams?: Readonly<Record<string, string>> | undefined;
}

const UNKNOWN_TYPE: DelugeType = { k: "unknown" };
const NUMBER: DelugeType = { k: "number" };
const STRING: DelugeType = { k: "string" };
const BOOL: DelugeType = { k: "bool" };
const DATE: DelugeType = { k: "date" };
const MAP: DelugeType = { k: "map" };
const LIST: DelugeType = { k: "list" };
const RESPONSE: DelugeType = { k: "response" };
const VOID: DelugeType = { k: "void" };

/** Looks up own keys only: a form may be called `constructor`. */
function entryOf<T>(table: Readonly<Record<string, T>> | undefined, key: string): T | null {
  return table && Object.hasOwn(table, key) ? (table[key] ?? null) : null;
}

export class Semantics {
  /** Every declared name with its declarations, in the order of the script. */
  readonly bindings: ReadonlyMap<string, readonly Binding[]>;

  private readonly declared = new Map<string, Binding[]>();
  private readonly options: SemanticsOptions;

  constructor(program: Program, options: SemanticsOptions = {}) {
    this.options = options;
    this.bindings = this.declared;
    const fn = program.body.find((statement) => statement.type === "FunctionDecl");
    this.declareParams(fn);
    if (options.boundForm) {
      const type: DelugeType = { k: "records", form: options.boundForm };
      const everywhere = { start: -1, certainTo: Infinity };
      this.addBinding({ name: "input", ...everywhere, type, via: "input", node: null });
    }
    this.collect(program);
  }

  isKnownForm(name: string): boolean {
    const { schema, forms } = this.options;
    return schema ? Object.hasOwn(schema.forms, name) : (forms?.has(name) ?? false);
  }

  /** Whether `name[…]` fetches records. Without a list of forms, any undeclared name may be one. */
  isFormTarget(name: string, offset: number): boolean {
    if (this.options.schema || this.options.forms) return this.isKnownForm(name);
    return name !== "input" && !this.isDeclaredAt(name, offset);
  }

  field(form: string, field: string): LintField | null {
    return entryOf(entryOf(this.options.schema?.forms, form)?.fields, field);
  }

  /** A function of the application, by its qualified name in any case. */
  schemaFunction(qname: string): LintFunction | null {
    return entryOf(this.options.schema?.functions, qname.toLowerCase());
  }

  isDeclared(name: string): boolean {
    return this.declared.has(name);
  }

  isDeclaredAt(name: string, offset: number): boolean {
    return this.bindingAt(name, offset) !== null;
  }

  isParam(name: string): boolean {
    return this.declared.get(name)?.some((binding) => binding.via === "param") ?? false;
  }

  /** The last declaration of a name before an offset. */
  bindingAt(name: string, offset: number): Binding | null {
    return this.declared.get(name)?.[this.countBefore(name, offset) - 1] ?? null;
  }

  /** Unknown when the branches before an offset leave values of different types. */
  typeAt(name: string, offset: number): DelugeType {
    const bindings = this.declared.get(name) ?? [];
    let type: DelugeType | null = null;
    for (let i = this.countBefore(name, offset) - 1; i >= 0; i--) {
      const binding = bindings[i]!;
      if (!isNull(binding)) {
        if (type && !isSameType(type, binding.type)) return UNKNOWN_TYPE;
        type = binding.type;
      }
      if (offset < binding.certainTo) break;
    }
    return type ?? UNKNOWN_TYPE;
  }

  private countBefore(name: string, offset: number): number {
    const bindings = this.declared.get(name) ?? [];
    // Declarations are found in the order of their start.
    let low = 0;
    let high = bindings.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (holdsAt(bindings[middle]!, offset)) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** The form whose records an expression holds. */
  recordForm(expression: Expression | null | undefined, offset: number): string | null {
    const type = this.typeOf(expression, offset);
    return type.k === "records" ? type.form : null;
  }

  /** The type that an expression has at an offset. */
  typeOf(expression: Expression | null | undefined, offset: number): DelugeType {
    const node = unparen(expression);
    switch (node?.type) {
      case "Literal":
        return LITERAL_TYPES[node.kind];
      case "ListLit":
        return LIST;
      case "MapLit":
        return MAP;
      case "Ident":
        if (this.options.boundForm && node.name.toLowerCase() === "input") {
          return { k: "records", form: this.options.boundForm };
        }
        return this.typeAt(node.name, offset);
      case "Criteria": {
        if (node.open < 0) return this.typeOf(node.object, offset);
        const object = unparen(node.object);
        return object.type === "Ident" && this.isFormTarget(object.name, offset)
          ? { k: "records", form: object.name }
          : UNKNOWN_TYPE;
      }
      case "Member":
        return this.memberType(node, offset);
      case "Call":
        return this.callType(node, offset);
      case "Binary":
        return this.binaryType(node, offset);
      case "Unary":
        return node.op === "!" ? BOOL : this.typeOf(node.argument, offset);
      case "IsNull":
        return BOOL;
      case "InlineIf": {
        const type = this.typeOf(node.consequent, offset);
        return type.k === "unknown" ? this.typeOf(node.alternate, offset) : type;
      }
      case "Insert":
        return NUMBER;
      case "Task":
        return node.task === "invokeurl" || node.task === "invokeapi" ? RESPONSE : UNKNOWN_TYPE;
      default:
        return UNKNOWN_TYPE;
    }
  }

  /** The type of a field's value, as code reads it. */
  fieldValueType(form: string, field: string): DelugeType {
    const system = SYSTEM_FIELD_TYPES.get(field);
    if (system) return { k: system };
    const facts = this.field(form, field);
    if (!facts) return UNKNOWN_TYPE;
    if (facts.lookupForm) return facts.multi ? { k: "list", of: "record_id" } : NUMBER;
    return FIELD_TYPES[facts.dataType] ?? UNKNOWN_TYPE;
  }

  callType(call: Call, offset: number): DelugeType {
    const callee = unparen(call.callee);
    if (callee.type === "Ident") {
      const name = callee.name.toLowerCase();
      if (name === "ifnull") return this.typeOf(call.args[0], offset);
      return FUNCTION_TYPES.get(name) ?? UNKNOWN_TYPE;
    }
    if (callee.type !== "Member") return UNKNOWN_TYPE;
    const path = memberPath(callee);
    const root = path?.[0]?.toLowerCase();
    if (path && root === "thisapp") {
      const fn = this.schemaFunction(path.slice(1).join("."));
      return fn ? returnValueType(fn.returnType, (name) => this.isKnownForm(name)) : UNKNOWN_TYPE;
    }
    if (path && root === "zoho" && path.length >= 3 && isIntegrationService(path[1]!)) {
      return RESPONSE;
    }
    return METHOD_TYPES.get(callee.property.name.toLowerCase()) ?? UNKNOWN_TYPE;
  }

  private memberType(node: Member, offset: number): DelugeType {
    const root = rootName(node);
    if (root?.toLowerCase() === "zoho") {
      const member = memberPath(node)?.[1] ?? "";
      return ZOHO_TYPES.get(member.toLowerCase()) ?? UNKNOWN_TYPE;
    }
    const form = this.recordForm(node.object, offset);
    return form === null ? UNKNOWN_TYPE : this.fieldValueType(form, node.property.name);
  }

  private binaryType(node: Binary, offset: number): DelugeType {
    switch (node.op) {
      case "+":
        return this.sumType(node, offset);
      case "-":
      case "*":
      case "/":
      case "%":
        return NUMBER;
      default:
        return BOOL;
    }
  }

  private sumType(sum: Binary, offset: number): DelugeType {
    // A long sum is nested in its left side, too deeply to follow by calls.
    const added: Expression[] = [];
    let first: Expression = sum;
    while (first.type === "Binary" && first.op === "+") {
      added.push(first.right);
      first = unparen(first.left);
    }
    let type = this.typeOf(first, offset);
    for (const term of added.reverse()) {
      if (type.k === "string") return STRING;
      const right = this.typeOf(term, offset);
      if (right.k === "string") return STRING;
      if (type.k === "number" && right.k === "number") type = NUMBER;
      else type = type.k === "date" ? DATE : UNKNOWN_TYPE;
    }
    return type;
  }

  private addBinding(binding: Binding): void {
    const bindings = this.declared.get(binding.name);
    if (bindings) bindings.push(binding);
    else this.declared.set(binding.name, [binding]);
  }

  private declareParams(fn: FunctionDecl | undefined): void {
    const known = this.options.recordParams ?? {};
    const types = new Map<string, DelugeType>();
    for (const { name, type } of fn?.params ?? []) {
      const isForm = !isPrimitiveType(type) && this.isKnownForm(type);
      types.set(name, isForm ? { k: "records", form: type } : primitiveType(type));
    }
    for (const [name, form] of Object.entries(known)) types.set(name, { k: "records", form });
    for (const [name, type] of types) {
      const everywhere = { start: -1, certainTo: Infinity };
      this.addBinding({ name, ...everywhere, type, via: "param", node: null });
    }
  }

  private collect(program: Program): void {
    walk(program, (node, ancestors) => {
      if (node.type === "Assign") {
        const target = unparen(node.target);
        if (target.type !== "Ident") return;
        const { name } = target;
        const type =
          node.operator === "="
            ? this.typeOf(node.value, node.start)
            : this.typeAt(name, node.start);
        const certainTo = branchEnd(node, ancestors);
        this.addBinding({ name, start: node.end, certainTo, type, via: "assign", node });
      } else if (node.type === "ForEach" && node.variable) {
        const { name } = node.variable;
        const type = node.index ? NUMBER : elementType(this.typeOf(node.iterable, node.start));
        const certainTo = branchEnd(node, ancestors);
        this.addBinding({ name, start: node.start, certainTo, type, via: "loop", node });
      } else if (node.type === "Try" && node.param) {
        const { name, start } = node.param;
        const certainTo = branchEnd(node, ancestors);
        this.addBinding({ name, start, certainTo, type: UNKNOWN_TYPE, via: "catch", node });
      }
    });
  }
}

/** An assignment holds from its very end, so also for a statement that follows without a blank. */
export function holdsAt(binding: Binding, offset: number): boolean {
  return binding.start < offset || (binding.via === "assign" && binding.start === offset);
}

/** The type behind a declared type name; `unknown` for a form's name. */
export function primitiveType(name: string): DelugeType {
  const type = name.toLowerCase();
  return type.startsWith("list:") ? LIST : (DECLARED_TYPES.get(type) ?? UNKNOWN_TYPE);
}

/** What a call of an application's function gives. */
export function returnValueType(returnType: string, isForm: (name: string) => boolean): DelugeType {
  const type = primitiveType(returnType);
  return type.k === "unknown" && isForm(returnType) ? { k: "records", form: returnType } : type;
}

function rootName(member: Member): string | null {
  let step: Expression = member;
  while (step.type === "Member") step = unparen(step.object);
  return step.type === "Ident" ? step.name : null;
}

/** The end of the innermost branch or loop that a node stands in. */
function branchEnd(node: SyntaxNode, ancestors: readonly SyntaxNode[]): number {
  let inner = node;
  for (let i = ancestors.length - 1; i >= 0; i--) {
    const outer = ancestors[i]!;
    if (outer.type === "If" || outer.type === "ForEach" || outer.type === "Try") return inner.end;
    inner = outer;
  }
  return Infinity;
}

/** `x = null;` says nothing of what the variable is for. */
function isNull({ via, node }: Binding): boolean {
  const value = via === "assign" ? unparen(node.value) : null;
  return value?.type === "Literal" && value.kind === "null";
}

function isSameType(a: DelugeType, b: DelugeType): boolean {
  return a.k === b.k && (a.k !== "records" || b.k !== "records" || a.form === b.form);
}

/** What a loop's variable holds. */
function elementType(iterable: DelugeType): DelugeType {
  if (iterable.k === "records") return iterable;
  if (iterable.k !== "list") return UNKNOWN_TYPE;
  if (iterable.of === "record_id") return NUMBER;
  return iterable.of === "string" ? STRING : UNKNOWN_TYPE;
}

const LITERAL_TYPES = {
  string: STRING,
  number: NUMBER,
  date: DATE,
  bool: BOOL,
  null: UNKNOWN_TYPE,
} as const;

const FIELD_TYPES: Readonly<Partial<Record<LintField["dataType"], DelugeType>>> = {
  string: STRING,
  bigint: NUMBER,
  decimal: NUMBER,
  record_id: NUMBER,
  bool: BOOL,
  date: DATE,
  datetime: DATE,
  list: { k: "list", of: "string" },
  record_id_list: { k: "list", of: "record_id" },
  map: MAP,
};

/** Each name in the rows, in lower case, with its row's type. */
function typesByName(rows: readonly (readonly [DelugeType, string])[]): Map<string, DelugeType> {
  return new Map(
    rows.flatMap(([type, names]) =>
      [...lower(names.split(" "))].map((name) => [name, type] as const),
    ),
  );
}

const DECLARED_TYPES = typesByName([
  [NUMBER, "int bigint long float decimal number"],
  [STRING, "string text"],
  [BOOL, "bool boolean"],
  [DATE, "date datetime"],
  [MAP, "map key-value"],
  [LIST, "list"],
  [VOID, "void"],
]);

const ZOHO_TYPES = typesByName([
  [DATE, "currentdate currenttime"],
  [STRING, "loginuser loginuserid adminuser adminuserid appname appuri ipaddress"],
]);

const FUNCTION_TYPES = typesByName([
  [MAP, "map"],
  [LIST, "list"],
  [RESPONSE, "getUrl postUrl"],
  [DATE, "now today"],
  [NUMBER, "len abs min max power"],
]);

const METHOD_TYPES = typesByName([
  [MAP, "toMap"],
  [LIST, "toList getAll keys distinct subList"],
  [
    STRING,
    "toString toText trim toLowerCase toUpperCase subString subText replaceAll replaceFirst",
  ],
  [STRING, "left right mid getPrefix getSuffix getPrefixIgnoreCase getSuffixIgnoreCase proper"],
  [NUMBER, "count size length sum avg toNumber toLong toDecimal indexOf lastIndexOf round"],
  [NUMBER, "daysBetween hoursBetween"],
  [DATE, "toDate toDateTime addDays addDay addHour addMinutes addSeconds addWeek addMonth addYear"],
  [DATE, "subDay subHour subMinutes subSeconds subWeek subMonth subYear"],
  [BOOL, "contains startsWith endsWith isEmpty isNull containKey equalsIgnoreCase"],
]);
