/** Rules on the application's own names: forms, fields and functions. */
import type { Criteria, Ident, SyntaxNode } from "../../syntax-tree.ts";
import { unparen } from "../../tree.ts";
import { PURE_FUNCTIONS, PURE_METHODS } from "../../vocabulary/methods.ts";
import type { LintFix, LintFunction } from "../diagnostic.ts";
import {
  criteriaForm,
  globalName,
  isComparison,
  isThisappChain,
  isZohoChain,
  methodName,
  nodesOf,
  thisappTarget,
} from "../predicates.ts";
import type { LintRule, NodeEntry, RuleContext } from "../rule-context.ts";
import {
  didYouMean,
  fieldDetail,
  formNames,
  functionNames,
  hasField,
  suggestOnce,
  thisappCalls,
  writes,
} from "../schema.ts";
import { FOREIGN_ROOTS } from "../word-sets.ts";

/**
 * Reports a name on the right of a comparison in a criteria when it is both a field of the queried
 * form and a variable or parameter of the script. With a variable `Status`, `Orders[Status ==
 * Status]` compares the field with itself, so the second `Status` is marked.
 */
const criteriaShadow: LintRule = {
  id: "DLG101",
  needsSchema: true,
  run(ctx) {
    // Holds one fix for each name, since a rename covers the whole script and every finding on the
    // name can share it. An undefined entry means that no rename is possible; testing with `has`
    // keeps that answer from being worked out again.
    const fixes = new Map<string, LintFix | undefined>();
    for (const { node: criteria } of ctx.each("Criteria")) {
      const form = criteriaForm(ctx, criteria);
      if (form === null) continue;
      for (const node of nodesOf(criteria.criteria)) {
        if (node.type !== "Binary" || !isComparison(node)) continue;
        const right = unparen(node.right);
        if (right.type !== "Ident" || !hasField(ctx, form, right.name)) continue;
        const { name } = right;
        // A variable counts only if it is declared at the point where the criteria starts, a
        // parameter wherever the criteria stands.
        if (!ctx.sem.isDeclaredAt(name, criteria.start) && !ctx.sem.isParam(name)) continue;
        if (!fixes.has(name)) fixes.set(name, renameFix(ctx, name));
        const detail = `inside ${form}[…] \`${name}\` is the FIELD ${form}.${name}, not your variable`;
        ctx.report("DLG101", node.right.start, node.right.end, { detail, fix: fixes.get(name) });
      }
    }
  },
};

/** Gives a variable a name that no form has as a field. */
function renameFix(ctx: RuleContext, name: string): LintFix | undefined {
  // Where the parser lost its way it may have passed over uses of the name.
  if (ctx.parseErrors.some(({ kind }) => kind !== "missing-semicolon")) return undefined;
  const isParam = ctx.sem.isParam(name);
  const newName = name + (isParam ? "_param" : "_value");
  const forms = formNames(ctx.schema?.forms ?? {});
  // The fields of every form are checked, not just those of the queried one, because the renamed
  // variable may also stand in criteria on other forms and would be shadowed there again. `Total`
  // becomes `Total_value`, or `Total_param` for a parameter.
  const isTaken = ctx.sem.isDeclared(newName) || forms.some((form) => hasField(ctx, form, newName));
  if (isTaken) return undefined;

  const places: { start: number; end: number }[] = [];
  if (isParam) {
    const param = ctx.fn?.params.find((candidate) => candidate.name === name);
    const tokens = param ? ctx.tokensIn(param.start, param.end) : [];
    // A parameter's type stands before its name, so the last matching token is the name even where
    // the type is spelled the same. Without this token there is no fix at all, as renaming the
    // uses alone would cut them off from the parameter.
    const declaration = tokens.findLast((token) => token.value === name);
    if (!declaration) return undefined;
    places.push(declaration);
  }
  // Looks through the whole script and not only the criteria, so that assignments and later reads
  // of the variable follow the new name.
  for (const entry of ctx.each("Ident")) {
    if (entry.node.name === name && namesVariable(ctx, entry)) places.push(entry.node);
  }
  const edits = places.map(({ start, end }) => ({ start, end, text: newName }));
  return { title: `Rename \`${name}\` to \`${newName}\``, edits };
}

/** Whether a name stands for the variable, not for a field, form, method or function of that name. */
function namesVariable(ctx: RuleContext, entry: NodeEntry<Ident>): boolean {
  const { node } = entry;
  const around = entry.parent?.node;
  // Only the part after the dot is ruled out here. In `Total.x` the name `Total` is the object and
  // can still be the variable.
  if (around?.type === "Member" && around.property === node) return false;
  if (around?.type === "Call" && around.callee === node) return false;
  if (around?.type === "Insert" && around.form === node) return false;
  // `hide Status;` names the field of the open form.
  if (around?.type === "Client" && around.name !== "alert") return false;
  // The name before the brackets is a form if the schema knows it. Otherwise it is taken for a
  // variable and renamed with the rest.
  if (around?.type === "Criteria" && around.object === node) {
    return !ctx.sem.isKnownForm(node.name);
  }
  return !isCriteriaField(ctx, entry);
}

/** In a criteria, what is compared is a field; what it is compared with was meant as the variable. */
function isCriteriaField(ctx: RuleContext, entry: NodeEntry<Ident>): boolean {
  // `child` is the node the climb has just left, so each test below can tell from which side it
  // came up. In `Orders[Status == Status]` the right name stops at the comparison and gives false,
  // while the left one climbs on to the criteria and gives true, so only the right one is renamed.
  let child: SyntaxNode = entry.node;
  for (let outer = entry.parent; outer; outer = outer.parent) {
    const { node } = outer;
    if (node.type === "Binary" && isComparison(node) && node.right === child) return false;
    // An argument is a value, like `p` in `Products.contains(p)`. A name that is part of the
    // callee, like `Products`, climbs on.
    if (node.type === "Call" && node.callee !== child) return false;
    // A name that comes up through the object of a criteria is not in its filter, so the climb
    // goes on to whatever encloses that query.
    if (node.type === "Criteria" && node.object !== child) {
      if (node.range?.from === child || node.range?.to === child) return false;
      const form = criteriaForm(ctx, node);
      // Where the form isn't known the name is taken for a field, which leaves it out of the
      // rename.
      return form === null || hasField(ctx, form, entry.node.name);
    }
    child = node;
  }
  return false;
}

/**
 * Checks names against the schema from three sources: members read from records, names and sort
 * keys in criteria, and the fields that writes set. All of them go through `check`, so they share
 * its conditions.
 */
const unknownField: LintRule = {
  id: "DLG102",
  needsSchema: true,
  run(ctx) {
    // Start positions already reported, so that a name reached by more than one of the loops gives
    // one finding.
    const reported = new Set<number>();
    const check = (form: string, field: string, start: number): void => {
      // Fields of a form the schema doesn't have are passed over, since nothing can be said about
      // them.
      if (!ctx.sem.isKnownForm(form) || hasField(ctx, form, field) || reported.has(start)) return;
      reported.add(start);
      const detail = fieldDetail(ctx, form, field);
      ctx.report("DLG102", start, start + field.length, { detail });
    };

    for (const { node: member, parent } of ctx.each("Member")) {
      // In `rec.foo()` the member is what is called, so its name is a method and no field.
      const isMethod = parent?.node.type === "Call" && parent.node.callee === member;
      if (member.qualifier || isMethod) continue;
      const { name, start } = member.property;
      const object = unparen(member.object);
      const form = ctx.sem.recordForm(object, member.start);
      if (form !== null) {
        check(form, name, start);
      } else if (object.type === "Member") {
        // `order.Customer.Name` reads a field of the record that the lookup names.
        const outer = ctx.sem.recordForm(object.object, member.start);
        // For `rec.Customer.Name` with `rec` a record of Orders, `Customer` is looked up in
        // Orders, and `Name` is then checked against the form that this lookup points to. A lookup
        // to many records is skipped because it doesn't stand for a single record.
        const lookup = outer === null ? null : ctx.sem.field(outer, object.property.name);
        if (lookup?.lookupForm && !lookup.multi) check(lookup.lookupForm, name, start);
      }
    }

    for (const { node: criteria } of ctx.each("Criteria")) {
      const form = criteriaForm(ctx, criteria);
      if (form === null) continue;
      for (const { name, start } of criteriaFields(ctx, criteria)) check(form, name, start);
      for (const { expr } of criteria.sort ?? []) {
        const key = unparen(expr);
        if (key.type === "Ident" && !ctx.sem.isDeclared(key.name)) check(form, key.name, key.start);
      }
    }

    for (const { kind, form, field, start } of writes(ctx)) {
      if (kind !== "assign") check(form, field, start);
    }
  },
};

/** The names in a criteria that can only be fields. */
function criteriaFields(ctx: RuleContext, { criteria }: Criteria): Ident[] {
  const fields: Ident[] = [];
  // Members and calls put their property or callee in this set before the name itself is tested.
  // That needs `nodesOf` to yield a parent ahead of its children. In `Customer.Name` only
  // `Customer` is left as a field.
  const called = new Set<SyntaxNode>();
  for (const node of nodesOf(criteria)) {
    if (node.type === "Member") called.add(node.property);
    else if (node.type === "Call") called.add(node.callee);
    if (node.type !== "Ident" || called.has(node) || ctx.sem.isDeclared(node.name)) continue;
    const root = node.name.toLowerCase();
    // Only a workflow on many records has the current one in `row`.
    const isRoot = FOREIGN_ROOTS.has(root) && (root !== "row" || ctx.kind === "workflow");
    if (!isRoot) fields.push(node);
  }
  return fields;
}

const unknownForm: LintRule = {
  id: "DLG103",
  needsSchema: true,
  run(ctx) {
    const check = ({ name, start, end }: Ident): void => {
      // The pattern spans the whole name in any letter case: `Input` is let through, `inputs` is
      // not.
      const isRoot = /^(?:input|thisapp|zoho)$/i.test(name);
      // A declared variable may stand before brackets too, so it is not reported as a missing
      // form.
      if (isRoot || ctx.sem.isKnownForm(name) || ctx.sem.isDeclared(name)) return;
      const near = suggestOnce(name, formNames(ctx.schema?.forms ?? {}));
      const detail = `\`${name}\` is not a form in this app${didYouMean(near)}`;
      ctx.report("DLG103", start, end, { detail });
    };
    for (const entry of ctx.each("Criteria")) {
      const object = unparen(entry.node.object);
      if (entry.node.open >= 0 && object.type === "Ident" && !isInTask(entry)) check(object);
    }
    for (const { node } of ctx.each("Insert")) if (node.form) check(node.form);
  },
};

/**
 * Climbs to the root, so a query nested at any depth inside a task counts.
 */
function isInTask(entry: NodeEntry): boolean {
  for (let outer = entry.parent; outer; outer = outer.parent) {
    if (outer.node.type === "Task") return true;
  }
  return false;
}

/** The function as the live application has it, where a feature changes it. */
function liveFunction(ctx: RuleContext, target: string): Pick<LintFunction, "params"> | null {
  const live = ctx.options.liveFunctions ?? {};
  // The live functions have to be keyed in lower case, or the lookup misses them. `Object.hasOwn`
  // keeps a target such as `constructor` from finding what plain objects inherit.
  const key = target.toLowerCase();
  return Object.hasOwn(live, key) ? (live[key] ?? null) : null;
}

/**
 * Compares only the number of arguments with the schema's function, not their types. A function
 * the schema lacks is skipped here; `unknownFunction` deals with it.
 */
const callArity: LintRule = {
  id: "DLG104",
  needsSchema: true,
  run(ctx) {
    for (const { call, target } of thisappCalls(ctx)) {
      const fn = ctx.sem.schemaFunction(target);
      const passed = call.args.length;
      if (!fn || fn.params.length === passed) continue;
      // A call that still fits the live function is left to `signatureRipple`. With 2 parameters
      // live and 3 in the schema, a call with 2 arguments is reported there, one with 1 argument
      // here, and one with 3 by neither.
      if (liveFunction(ctx, target)?.params.length === passed) continue;
      const expected = fn.params.length === 1 ? "1 argument" : `${fn.params.length} arguments`;
      const params = fn.params.map(({ type, name }) => `${type} ${name}`.trim()).join(", ");
      const detail = `\`${fn.qname}\` takes ${expected} (${params}), ${passed} passed`;
      ctx.report("DLG104", call.start, call.end, { detail });
    }
  },
};

const unknownFunction: LintRule = {
  id: "DLG105",
  needsSchema: true,
  run(ctx) {
    const known = functionNames(ctx.schema?.functions ?? {});
    // With no functions in the schema, every call would look unknown.
    if (known.length === 0) return;
    for (const { call, target } of thisappCalls(ctx)) {
      if (ctx.sem.schemaFunction(target)) continue;
      const near = didYouMean(suggestOnce(target, known));
      const detail = `\`${target}\` does not exist in this app or the feature${near}`;
      ctx.report("DLG105", call.start, call.callee.end, { detail });
    }
  },
};

/**
 * Reports calls that fit the live parameter count but no longer the schema's. Nothing is reported
 * when the function is absent from either side or when both counts agree.
 */
const signatureRipple: LintRule = {
  id: "DLG106",
  needsSchema: true,
  run(ctx) {
    for (const { call, target } of thisappCalls(ctx)) {
      const draft = ctx.sem.schemaFunction(target);
      const live = liveFunction(ctx, target);
      if (!draft || !live || live.params.length === draft.params.length) continue;
      if (call.args.length !== live.params.length) continue;
      const detail = `\`${draft.qname}\` changed from ${live.params.length} to ${draft.params.length} parameters in this feature; update this call and ship the callee first`;
      ctx.report("DLG106", call.start, call.end, { detail });
    }
  },
};

const returnValueUnused: LintRule = {
  id: "DLG114",
  // Looks only at calls that form a whole statement, where the result has nowhere to go. Calls to
  // the application's functions are judged by their declared return type, others by the lists of
  // pure functions and methods; this second part needs no schema.
  run(ctx) {
    for (const { node } of ctx.each("ExprStmt")) {
      const call = unparen(node.expression);
      if (call.type !== "Call") continue;
      const target = thisappTarget(call);
      if (target !== null) {
        const fn = ctx.sem.schemaFunction(target);
        if (!fn || fn.returnType.toLowerCase() === "void") continue;
        const detail = `the ${fn.returnType} returned by \`${fn.qname}\` is ignored (Creator accepts this for app functions; assign it if you need the result)`;
        ctx.report("DLG114", call.start, call.end, { detail, severity: "info" });
        // Ends the handling of an application function here, so that its name isn't also looked up
        // among the built-in ones.
        continue;
      }
      const method = methodName(call);
      const name = method ?? globalName(call) ?? "";
      // Functions and methods have separate lists. A method called on a `thisapp` or `zoho` chain
      // is never taken as pure, even if it shares a name with one that is.
      const isPure =
        method === null
          ? PURE_FUNCTIONS.has(name)
          : PURE_METHODS.has(name) && !isThisappChain(call) && !isZohoChain(call);
      if (!isPure) continue;
      const detail = `\`${name}()\` only computes a value; assign or use the result`;
      ctx.report("DLG114", call.start, call.end, { detail });
    }
  },
};

const voidAssigned: LintRule = {
  id: "DLG115",
  needsSchema: true,
  run(ctx) {
    // Calls that are statements of their own, with parentheses stripped, so `(thisapp.a.b());`
    // counts too. They are compared by identity, so `thisappCalls` has to hand out the same node
    // objects.
    const statements = new Set(ctx.each("ExprStmt").map(({ node }) => unparen(node.expression)));
    for (const { call, target } of thisappCalls(ctx)) {
      const fn = ctx.sem.schemaFunction(target);
      if (fn?.returnType.toLowerCase() !== "void" || statements.has(call)) continue;
      const detail = `\`${fn.qname}\` returns nothing (void); call it as a statement`;
      ctx.report("DLG115", call.start, call.end, { detail });
    }
  },
};

/**
 * The rules above are not exported themselves, so a new one takes effect outside this module only
 * once it is listed here.
 */
export const SCHEMA_NAME_RULES: readonly LintRule[] = [
  criteriaShadow,
  unknownField,
  unknownForm,
  callArity,
  unknownFunction,
  signatureRipple,
  returnValueUnused,
  voidAssigned,
];
