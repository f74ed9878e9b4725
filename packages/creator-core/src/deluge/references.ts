/**
 * What a script reaches outside itself: functions, records, connections, web hosts, mails.
 * A target that is computed while the script runs is listed as such, never left out.
 */
import { parseDelugeFull } from "./parse.ts";
import { type Binding, Semantics } from "./semantics.ts";
import type {
  Assign,
  Call,
  Criteria,
  Delete,
  Expression,
  ForEach,
  Insert,
  Member,
  Program,
  RecordField,
  SyntaxNode,
  Task,
  Update,
} from "./syntax-tree.ts";
import { delugeOfSnippet } from "./snippet-blocks.ts";
import {
  constantOf,
  foldAlternatives,
  type FoldingContext,
  reachingBindings,
} from "./text-folding.ts";
import { memberPath, unparen, walk } from "./tree.ts";
import {
  BUILTIN_METHODS,
  BUILTIN_READS,
  isIntegrationService,
  ROOT_BUILTINS,
  TASKS_WITH_OWN_FIELDS,
  THISAPP_BUILTINS,
} from "./vocabulary/methods.ts";
import { webTarget } from "./web-targets.ts";

/**
 * Handed on whole to `Semantics`, which answers from it whether a name is a form and which form a
 * record belongs to.
 */
export interface ReferenceOptions {
  /** The names of the application's forms. */
  forms?: ReadonlySet<string> | null;
  /** The form whose record `input` holds. */
  boundForm?: string | null;
  /** Variables known to hold records, with their form. */
  recordParams?: Readonly<Record<string, string>>;
}

/**
 * For `other.Orders.close(1)` the target is `Orders.close` and `crossApp` is `other`; calls
 * through `thisapp` have no `crossApp`.
 */
export interface FunctionCall {
  /** The qualified name as written, without `thisapp`. */
  target: string;
  line: number;
  argCount: number;
  /** The other application whose function is called. */
  crossApp?: string;
}

/**
 * Recorded for calls through `thisapp` only, so this list can be shorter than `calls` and must not
 * be matched to it by index.
 */
export interface CallSite {
  target: string;
  line: number;
  /** The call, followed by what its variables depend on. */
  expr: string;
}

/**
 * One entry for each place in the script, not merged by form. An update or delete also carries the
 * fields its criteria read, so `mode` here and `mode` of a field can differ.
 */
export interface FormAccess {
  form: string;
  mode: "read" | "insert" | "update" | "delete";
  line: number;
  fields: { name: string; mode: "read" | "write" }[];
}

/** A target that is settled only when the script runs. */
export interface DynamicEgress {
  /**
   * `integration` is the fallback for a `zoho` service call whose last argument gives neither a
   * constant connection name nor a variable that looks like a connection.
   */
  kind: "url" | "connection" | "integration";
  /** The call or task that uses it, in lower case. */
  via: string;
  line: number;
  expr: string;
  deps: string;
}

/** Lists of texts hold each text once, in the order of the script. */
export interface DelugeReferences {
  /**
   * Calls, call sites, form accesses and dynamic targets keep repeats, since each has its own
   * line.
   */
  calls: FunctionCall[];
  callSites: CallSite[];
  formAccess: FormAccess[];
  connections: string[];
  /** Hosts. */
  urls: string[];
  /** On hosts that many owners share, the host with the path that names one of them. */
  endpoints: string[];
  sendsMail: boolean;
  mailRecipients: string[];
  /**
   * The same recipients with their dependencies added. One variable used twice with different
   * values gives one recipient but two entries here, so the two lists can differ in length.
   */
  mailRecipientSigs: string[];
  smsRecipients: string[];
  smsRecipientSigs: string[];
  dynamicEgress: DynamicEgress[];
  /** Writes to records whose form isn't known. */
  unnamedRecordWrites: number;
  sendTasks: string[];
  /** Built-in functions of `thisapp` that act. */
  builtinActions: string[];
  unknownCalls: string[];
  parseErrors: number;
}

const MAX_EXPRESSION_LENGTH = 300;
/**
 * Applied after the entries are sorted and joined, so the last entry may be cut in the middle.
 */
const MAX_DEPS_LENGTH = 600;
const MAX_DEPS = 24;
/**
 * Counts levels of bindings: after `d = 1; c = d; b = c; a = b;` the dependencies of `a` list the
 * values of `a`, `b` and `c`, but not that of `d`.
 */
const MAX_DEPTH = 3;
/** Equal dependencies never reach the limit above, so the steps are counted too. */
const MAX_VISITS = 4000;

/**
 * In lower case, because the called name is lowered before the lookup.
 */
const URL_FUNCTIONS: ReadonlySet<string> = new Set(["geturl", "posturl", "openurl"]);
const CONNECTION_NAME = /^\w+$/;

/** The references of any text; code nested too deeply to read has none but a parse error. */
export function extractRefs(code: unknown, options: ReferenceOptions = {}): DelugeReferences {
  // Anything but a string is read as an empty script. From here on `text` takes the place of
  // `code`, because the offsets in the syntax tree refer to it.
  const text = typeof code === "string" ? delugeOfSnippet(code) : "";
  const refs = emptyReferences();
  try {
    const { program, errors, lines } = parseDelugeFull(text);
    // Parse errors don't stop the reading: whatever the parser could make of the script is still
    // searched.
    refs.parseErrors = errors.length;
    new ReferenceReader(text, program, options, refs, (offset) => lines.lineOf(offset)).read();
    return refs;
  } catch (error) {
    // A stack overflow surfaces as a RangeError. The reader may have filled part of `refs` by
    // then, so a fresh empty result is returned instead of half a list. Other errors are passed
    // on.
    if (error instanceof RangeError) return { ...emptyReferences(), parseErrors: 1 };
    throw error;
  }
}

/** An expression as people are shown it: on one line, cut where it gets long. */
export function normExpr(code: string, expression: { start: number; end: number }): string {
  const text = code.slice(expression.start, expression.end);
  // Whitespace is collapsed before the cut, so indentation doesn't use up the limit.
  return text.replace(/\s+/g, " ").trim().slice(0, MAX_EXPRESSION_LENGTH);
}

function emptyReferences(): DelugeReferences {
  return {
    calls: [],
    callSites: [],
    formAccess: [],
    connections: [],
    urls: [],
    endpoints: [],
    sendsMail: false,
    mailRecipients: [],
    mailRecipientSigs: [],
    smsRecipients: [],
    smsRecipientSigs: [],
    dynamicEgress: [],
    unnamedRecordWrites: 0,
    sendTasks: [],
    builtinActions: [],
    unknownCalls: [],
    parseErrors: 0,
  };
}

function addOnce(list: string[], text: string): void {
  // Compares exactly, including case, and keeps the place of the first occurrence.
  if (!list.includes(text)) list.push(text);
}

/**
 * Reads one script in a single pass: `read` hands each node to the method for its type, and these
 * append to the `refs` object the caller passed in. Calling `read` twice would list calls and
 * accesses twice.
 */
class ReferenceReader {
  private readonly code: string;
  private readonly program: Program;
  private readonly sem: Semantics;
  private readonly folding: FoldingContext;
  private readonly refs: DelugeReferences;
  private readonly lineOf: (offset: number) => number;

  constructor(
    code: string,
    program: Program,
    options: ReferenceOptions,
    refs: DelugeReferences,
    lineOf: (offset: number) => number,
  ) {
    this.code = code;
    this.program = program;
    this.refs = refs;
    this.lineOf = lineOf;
    this.sem = new Semantics(program, options);
    // The loops are gathered before any reading, so that every lookup through `folding` has those
    // of the whole script at hand.
    const loops: ForEach[] = [];
    walk(program, (node) => {
      if (node.type === "ForEach") loops.push(node);
    });
    this.folding = { sem: this.sem, loops };
  }

  read(): void {
    // The callback returns nothing and so `walk` goes on into the children. Nested calls and
    // criteria get their own turn, and the methods below needn't descend to find them.
    walk(this.program, (node, ancestors) => {
      const parent = ancestors[ancestors.length - 1];
      if (node.type === "Call") this.readCall(node);
      else if (node.type === "Criteria") this.readCriteria(node, parent);
      else if (node.type === "Member") this.readMember(node, parent);
      else if (node.type === "Assign") this.readAssign(node);
      else if (node.type === "Insert") this.readInsert(node);
      else if (node.type === "Update") this.readUpdate(node);
      else if (node.type === "Delete") this.readDelete(node);
      else if (node.type === "Task") this.readTask(node);
    });
  }

  // Calls

  private readCall(call: Call): void {
    const path = memberPath(call.callee);
    // The lowered names serve for comparison only; `path` keeps the spelling of the script, which
    // is what gets reported. `thisapp.Orders.close` gives the root `thisapp` and the area
    // `orders`.
    const [root = "", area = ""] = path?.map((name) => name.toLowerCase()) ?? [];
    // A callee that isn't a plain chain of names can't be reported, but its parts and arguments
    // are still visited by `read`.
    if (!path) return;
    if (path.length === 1) {
      if (URL_FUNCTIONS.has(root)) this.readAddress(call.args[0], root, call.start);
    } else if (root === "thisapp") {
      this.readThisappCall(call, path.slice(1), area);
    } else if (root === "zoho") {
      // Needs at least three names, as in `zoho.crm.getRecords`: the root, the service and the
      // operation.
      if (path.length > 2 && isIntegrationService(area)) this.readIntegration(call, path);
    } else {
      this.readOtherCall(call, path);
    }
  }

  private readThisappCall(call: Call, path: string[], area: string): void {
    const target = path.join(".");
    // A single name after `thisapp` is never an area, so `thisapp.notifications()` would count as
    // a function of the application.
    const isBuiltin = path.length > 1 && THISAPP_BUILTINS.has(area);
    // Creator writes its own areas in lower case: `Notifications` is an application's namespace.
    // Since nobody can be sure, such a call counts as a built-in action as well.
    if (!isBuiltin || path[0] !== area) {
      const line = this.lineOf(call.start);
      this.refs.calls.push({ target, line, argCount: call.args.length });
      this.refs.callSites.push({
        target,
        line,
        expr: this.signed(normExpr(this.code, call), call),
      });
    }
    // Built-in functions that only read, such as `permissions.isUserInRole`, are left out here.
    if (isBuiltin && !BUILTIN_READS.has(path.at(-1)!.toLowerCase())) {
      addOnce(this.refs.builtinActions, target);
    }
  }

  /** A call into another application, unless it is a method of a value. */
  private readOtherCall(call: Call, path: string[]): void {
    const [root = "", ...names] = path;
    // A root that is built in, declared in the script or the name of a form is a value, and what
    // follows it is a method.
    const isValue =
      ROOT_BUILTINS.has(root.toLowerCase()) ||
      this.sem.isDeclared(root) ||
      this.sem.isFormTarget(root, call.start);
    if (isValue || BUILTIN_METHODS.has(path.at(-1)!.toLowerCase())) return;
    // Only application, namespace and function make a call into another application. `text.doIt`
    // and `a.b.c.d` don't fit that shape and are reported as unknown.
    if (path.length !== 3) {
      addOnce(this.refs.unknownCalls, path.join("."));
      return;
    }
    const line = this.lineOf(call.start);
    const argCount = call.args.length;
    this.refs.calls.push({ target: names.join("."), line, argCount, crossApp: root });
  }

  /** `zoho.<service>.<operation>(…, connection)` */
  private readIntegration(call: Call, path: string[]): void {
    const via = path.join(".").toLowerCase();
    // A sole argument is not taken for a connection: `zoho.desk.find(1)` leaves `last` undefined
    // and ends up as an `integration`.
    const last = call.args.length > 1 ? call.args.at(-1) : undefined;
    const name = constantOf(last, call.start, this.folding);
    // The pattern also turns away constant texts that can't be a name, such as one with spaces.
    if (name !== null && CONNECTION_NAME.test(name)) {
      addOnce(this.refs.connections, name);
      return;
    }
    const variable = unparen(last);
    // With no constant at hand the variable's own name decides. `my_conn` is reported alone, so
    // that its dependencies describe the connection; otherwise the whole call is reported.
    if (variable?.type === "Ident" && /conn/i.test(variable.name)) {
      this.egress("connection", via, variable);
    } else {
      this.egress("integration", via, call);
    }
  }

  // Records

  private readCriteria(node: Criteria, parent: SyntaxNode | undefined): void {
    // The target of an update or delete is skipped because `readUpdate` and `readDelete` list its
    // fields themselves; otherwise the same criteria would appear as a separate read too.
    const isWritten =
      (parent?.type === "Update" || parent?.type === "Delete") && parent.target === node;
    const criteria = isWritten ? null : this.formCriteria(node);
    if (criteria) this.access(criteria.form, "read", node, this.criteriaFields(node));
  }

  private readMember(node: Member, parent: SyntaxNode | undefined): void {
    // Leaves out qualified names, called methods and assigned fields. In `rec.Total.toString()`
    // the callee `toString` is skipped, while `rec.Total` is visited on its own and counts as a
    // read; `readAssign` records assigned fields as writes.
    const isNoField =
      node.qualifier ||
      (parent?.type === "Call" && parent.callee === node) ||
      (parent?.type === "Assign" && unparen(parent.target) === node) ||
      (parent?.type === "Member" && parent.qualifier);
    const form = isNoField ? null : this.sem.recordForm(node.object, node.start);
    if (form === null) return;
    this.access(form, "read", node, [{ name: node.property.name, mode: "read" }]);
  }

  private readAssign(node: Assign): void {
    const target = unparen(node.target);
    // Assigning to a plain variable touches no record.
    if (target.type !== "Member") return;
    const fields = [{ name: target.property.name, mode: "write" as const }];
    this.write(this.sem.recordForm(target.object, node.start), "update", node, fields);
  }

  private readInsert(node: Insert): void {
    // The form is taken as the script names it, without asking whether it is a known form.
    this.write(node.form?.name ?? null, "insert", node, writtenFields(node.fields));
  }

  private readUpdate(node: Update): void {
    const criteria = this.formCriteria(node.target);
    // Without criteria on a known form, the target may still be a variable that holds a record,
    // whose form is looked up at this point of the script.
    const form = criteria?.form ?? this.sem.recordForm(node.target, node.start);
    const read = criteria ? this.criteriaFields(criteria.node) : [];
    this.write(form, "update", node, [...read, ...writtenFields(node.fields)]);
  }

  private readDelete(node: Delete): void {
    const criteria = this.formCriteria(node.target);
    const read = criteria ? this.criteriaFields(criteria.node) : [];
    // Unlike an update, a delete is tied to a form only through criteria; any other target is
    // counted as unnamed.
    this.write(criteria?.form ?? null, "delete", node, read);
  }

  /**
   * Each write passes through here, so it ends up either as a form access or in the count, never
   * in both.
   */
  private write(
    form: string | null,
    mode: FormAccess["mode"],
    node: SyntaxNode,
    fields: FormAccess["fields"],
  ): void {
    if (form === null) this.refs.unnamedRecordWrites++;
    else this.access(form, mode, node, fields);
  }

  private access(
    form: string,
    mode: FormAccess["mode"],
    node: SyntaxNode,
    fields: FormAccess["fields"],
  ): void {
    this.refs.formAccess.push({ form, mode, line: this.lineOf(node.start), fields });
  }

  /** `Form[…]`, when the name is a form's. */
  private formCriteria(expression: Expression): { form: string; node: Criteria } | null {
    const node = unparen(expression);
    if (node.type !== "Criteria" || node.open < 0) return null;
    const object = unparen(node.object);
    // Whether a name means a form is asked for this position, since a variable may bear the same
    // name.
    if (object.type !== "Ident" || !this.sem.isFormTarget(object.name, node.start)) return null;
    return { form: object.name, node };
  }

  /** In criteria every name that isn't a variable is a field. */
  private criteriaFields({ criteria, sort }: Criteria): FormAccess["fields"] {
    // The set merges repeats: `ID > 1 && ID < 5` gives `ID` once. `isDeclared` takes no position,
    // so a name is judged alike throughout the script.
    const names = new Set(
      this.namesIn(criteria)
        .map(({ name }) => name)
        .filter((name) => !this.sem.isDeclared(name) && !ROOT_BUILTINS.has(name.toLowerCase())),
    );
    for (const { expr } of sort ?? []) {
      const key = unparen(expr);
      // Sort keys are added without the check for variables, and only when they are plain names.
      if (key.type === "Ident") names.add(key.name);
    }
    return Array.from(names, (name) => ({ name, mode: "read" }));
  }

  /** The variables and fields in an expression: no properties, no called names, no inner criteria. */
  private namesIn(expression: Expression | null): { name: string; start: number }[] {
    const names: { name: string; start: number }[] = [];
    if (!expression) return names;
    walk(expression, (node, ancestors) => {
      const parent = ancestors[ancestors.length - 1];
      const isProperty = parent?.type === "Member" && parent.property === node;
      const isCalled = parent?.type === "Call" && parent.callee === node;
      if (node.type === "Ident" && !isProperty && !isCalled) names.push(node);
      // Returning false keeps `walk` out of nested criteria, whose names belong to another form.
      // The expression itself may be criteria and is entered, or `criteriaFields` and `depsOf`
      // could find nothing in one.
      return node.type !== "Criteria" || node === expression;
    });
    return names;
  }

  // Tasks

  private readTask(task: Task): void {
    const { sendTasks, mailRecipients, mailRecipientSigs } = this.refs;
    // Tasks with their own fields are listed in `sendTasks` only when they have no `url`; an
    // `invokeurl` with one is covered by `readAddress`.
    const hasAddress = task.params.some((param) => param.key === "url");
    if (task.task === "sendmail") {
      this.refs.sendsMail = true;
      this.readRecipients(task, ["to", "cc", "bcc"], mailRecipients, mailRecipientSigs);
    } else if (!TASKS_WITH_OWN_FIELDS.has(task.task) || !hasAddress) {
      addOnce(sendTasks, task.task);
    }
    if (task.task === "sendsms") {
      this.readRecipients(task, ["to"], this.refs.smsRecipients, this.refs.smsRecipientSigs);
    }
    for (const { key, value } of task.params) {
      if (key === "connection" && value) this.readConnection(task, value);
      // A `url` parameter counts as an address for these two tasks alone, while `connection` is
      // read for any task.
      const isWeb = task.task === "invokeurl" || task.task === "invokeapi";
      if (key === "url" && isWeb) this.readAddress(value, task.task, task.start);
    }
  }

  private readRecipients(task: Task, keys: string[], texts: string[], signed: string[]): void {
    for (const { key, value, more = [] } of task.params) {
      if (!value || !keys.includes(key)) continue;
      for (const recipient of [value, ...more]) {
        // Taken from the source and not folded, so a literal keeps its quotes and a variable
        // appears by name.
        const text = this.code.slice(recipient.start, recipient.end).trim();
        addOnce(texts, text);
        addOnce(signed, this.signed(text, recipient));
      }
    }
  }

  private readConnection(task: Task, value: Expression): void {
    const names = foldAlternatives(value, task.start, this.folding);
    const isLiteral = unparen(value).type === "Literal";
    for (const name of names) {
      // A literal is listed as written. Folded texts must look like a name, since they may be
      // incomplete.
      if (isLiteral || CONNECTION_NAME.test(name)) addOnce(this.refs.connections, name);
    }
    // Several possible names are each listed, and the connection is still reported as dynamic: if
    // `c` is "crm" in one branch and "books" in the other, both names and one dynamic entry
    // result.
    const isConstant = isLiteral || (names.length === 1 && CONNECTION_NAME.test(names[0]!));
    if (!isConstant) this.egress("connection", task.task, value);
  }

  private readAddress(value: Expression | null | undefined, via: string, offset: number): void {
    if (!value) return;
    let dynamic = false;
    for (const text of foldAlternatives(value, offset, this.folding)) {
      const target = webTarget(text);
      if (target.host) addOnce(this.refs.urls, target.host);
      if (target.endpoint) addOnce(this.refs.endpoints, target.endpoint);
      // One unsettled alternative is enough to report the address as dynamic, yet the hosts known
      // from the others stay listed. Two constant hosts from two branches give two hosts and no
      // dynamic entry.
      dynamic ||= target.dynamic;
    }
    if (dynamic) this.egress("url", via, value);
  }

  private egress(kind: DynamicEgress["kind"], via: string, expression: Expression): void {
    // The line is that of the expression, which in a task spread over several lines can lie below
    // the task's first line.
    const line = this.lineOf(expression.start);
    const expr = normExpr(this.code, expression);
    this.refs.dynamicEgress.push({ kind, via, line, expr, deps: this.depsOf(expression) });
  }

  /** A text with what its variables depend on: it changes when the target may have changed. */
  private signed(text: string, expression: Expression): string {
    const deps = this.depsOf(expression);
    // With `x = 1` before it, `thisapp.Orders.close(x, 2)` becomes `thisapp.Orders.close(x, 2) ⟨x
    // = 1⟩`.
    return deps === "" ? text : `${text} ⟨${deps}⟩`;
  }

  /** Where the variables of an expression got their values, in a stable order. */
  private depsOf(expression: Expression): string {
    const entries = new Set<string>();
    let visits = 0;
    const follow = (from: Expression, offset: number, followed: readonly Binding[]): void => {
      for (const { name } of this.namesIn(from)) {
        const reaching = reachingBindings(name, offset, this.folding, followed);
        // Counted before the check and even for known entries, because repeats cost time without
        // making the set grow.
        visits += reaching.length;
        for (const binding of reaching) {
          // Both counts only rise, so once a limit is passed the outer calls of `follow` stop at
          // their next binding too.
          if (entries.size > MAX_DEPS || visits > MAX_VISITS) return;
          const { value, text } = this.originOf(binding);
          entries.add(`${name} ${text}`);
          if (value && followed.length + 1 < MAX_DEPTH) {
            // The names in the value are looked up where it was assigned, not where it is used, so
            // a later change to them doesn't count.
            follow(value, binding.node!.start, [...followed, binding]);
          }
        }
      }
    };
    follow(expression, expression.start, []);
    // Sorting makes the text independent of the order in which bindings are found.
    return [...entries].sort().join("; ").slice(0, MAX_DEPS_LENGTH);
  }

  private originOf(binding: Binding): { value: Expression | null; text: string } {
    if (binding.via === "assign" && binding.node.value) {
      // The operator is kept so that `x = 1` and `x += 1` give different entries.
      const { operator, value } = binding.node;
      return { value, text: `${operator} ${normExpr(this.code, value)}` };
    }
    if (binding.via === "loop" && binding.node.iterable) {
      const value = binding.node.iterable;
      return { value, text: `in ${normExpr(this.code, value)}` };
    }
    // Other bindings have no expression to follow, so only their kind is noted.
    return { value: null, text: `(${binding.via})` };
  }
}

function writtenFields(fields: readonly RecordField[]): FormAccess["fields"] {
  // A part of a composite field counts as the whole field: `Address.city` gives `Address`.
  return fields.map(({ name }) => ({ name: name.split(".", 1)[0]!, mode: "write" }));
}
