/** What the rules ask about the application's forms, fields and functions. */
import type { Call, Expression } from "../syntax-tree.ts";
import { unparen } from "../tree.ts";
import { SYSTEM_FIELD_SET } from "../vocabulary/fields-and-types.ts";
import { THISAPP_BUILTINS } from "../vocabulary/methods.ts";
import type { DateTrigger, LintField, LintSchema } from "./diagnostic.ts";
import { criteriaForm, thisappTarget } from "./predicates.ts";
import type { RuleContext } from "./rule-context.ts";
import { suggest } from "./suggest.ts";

/** The facts of a form's own fields, by name. */
export function fieldsOf(ctx: RuleContext, form: string): Readonly<Record<string, LintField>> {
  const forms = ctx.schema?.forms;
  return forms && Object.hasOwn(forms, form) ? forms[form]!.fields : {};
}

/** Every form has the system fields too. */
export function hasField(ctx: RuleContext, form: string, field: string): boolean {
  return SYSTEM_FIELD_SET.has(field) || Object.hasOwn(fieldsOf(ctx, form), field);
}

export function fieldDetail(ctx: RuleContext, form: string, field: string): string {
  const detail = `\`${field}\` is not a field of ${form}`;
  return detail + didYouMean(suggest(field, Object.keys(fieldsOf(ctx, form))));
}

/** The end of a detail that offers a near name. */
export function didYouMean(suggestion: string | null): string {
  return suggestion === null ? "" : ` — did you mean \`${suggestion}\`?`;
}

/** Answers once for each record, for as long as its owner keeps it. */
function once<K extends object, V>(build: (record: K) => V): (record: K) => V {
  const known = new WeakMap<K, V>();
  return (record) => {
    let value = known.get(record);
    if (value === undefined) known.set(record, (value = build(record)));
    return value;
  };
}

export const formNames = once((forms: LintSchema["forms"]) => Object.keys(forms));

export const functionNames = once((functions: LintSchema["functions"]) =>
  Object.values(functions).map((fn) => fn.qname),
);

const nearByName = once((_names: readonly string[]) => new Map<string, string | null>());

/** For names of a whole application: many scripts may call the same function that is gone. */
export function suggestOnce(name: string, names: readonly string[]): string | null {
  const known = nearByName(names);
  let near = known.get(name);
  if (near === undefined) known.set(name, (near = suggest(name, names)));
  return near;
}

/** The schedule that runs at the time a field holds. */
export function triggerFor(ctx: RuleContext, form: string, field: string): DateTrigger | null {
  const triggers = ctx.schema?.dateTriggers;
  return triggers?.find((trigger) => trigger.form === form && trigger.field === field) ?? null;
}

export interface ThisappCall {
  call: Call;
  /** The qualified name as written. */
  target: string;
}

/** The calls of the application's functions, without Creator's own areas of `thisapp`. */
export const thisappCalls = once((ctx: RuleContext): readonly ThisappCall[] =>
  ctx.each("Call").flatMap(({ node: call }) => {
    const target = thisappTarget(call);
    if (target === null) return [];
    const area = target.split(".", 1)[0]!.toLowerCase();
    const isOwn = THISAPP_BUILTINS.has(area) && !ctx.sem.schemaFunction(target);
    return isOwn ? [] : [{ call, target }];
  }),
);

/** One field that a statement sets. */
export interface FieldWrite {
  kind: "insert" | "update" | "assign";
  form: string;
  /** Without the part after a point, as in `Address.line1`. */
  field: string;
  /** The name as written. */
  start: number;
  end: number;
  value: Expression | null;
  /** For an assignment, the expression before the field. */
  object: Expression | null;
}

/** The fields that a script sets on records whose form is known. */
export const writes = once((ctx: RuleContext): readonly FieldWrite[] => {
  const found: FieldWrite[] = [];
  for (const { node } of ctx.nodes) {
    if (node.type === "Assign") {
      const target = unparen(node.target);
      if (target.type !== "Member") continue;
      const form = ctx.sem.recordForm(target.object, node.start);
      if (form === null) continue;
      const { name, start, end } = target.property;
      const { value } = node;
      found.push({ kind: "assign", form, field: name, start, end, value, object: target.object });
    } else if (node.type === "Insert" || node.type === "Update") {
      const kind = node.type === "Insert" ? "insert" : "update";
      let form: string | null;
      if (node.type === "Insert") {
        form = node.form && ctx.sem.isKnownForm(node.form.name) ? node.form.name : null;
      } else {
        const target = unparen(node.target);
        form =
          target.type === "Criteria"
            ? criteriaForm(ctx, target)
            : ctx.sem.recordForm(target, node.start);
      }
      if (form === null) continue;
      for (const { name, nameStart: start, value } of node.fields) {
        const field = name.split(".", 1)[0]!;
        found.push({ kind, form, field, start, end: start + name.length, value, object: null });
      }
    }
  }
  return found;
});

/** `input.Field = …`, by which a form's own script sets its fields. */
export function isInputAssign(write: FieldWrite): boolean {
  const object = unparen(write.object);
  return write.kind === "assign" && object?.type === "Ident" && object.name === "input";
}
