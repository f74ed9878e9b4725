/** Rules on writing records, and on what the application does around a write. */
import type { Expression, Ident, Insert } from "../../syntax-tree.ts";
import { memberPath, unparen } from "../../tree.ts";
import type { LintField } from "../diagnostic.ts";
import { replacement } from "../fixes.ts";
import { criteriaForm, isEquality, methodName, nodesOf, receiver, textOf } from "../predicates.ts";
import type { LintRule, RuleContext } from "../rule-context.ts";
import {
  fieldsOf,
  type FieldWrite,
  isInputAssign,
  thisappCalls,
  triggerFor,
  writes,
} from "../schema.ts";
import { suggest } from "../suggest.ts";
import { NOTES_TYPES, READONLY_TYPES } from "../word-sets.ts";

/**
 * Compares the fields that an insert gives with the mandatory fields of its form and puts the
 * absent ones into one finding, not one for each field. A mandatory field that has a default
 * counts as filled.
 */
const insertMandatory: LintRule = {
  id: "DLG117",
  needsSchema: true,
  run(ctx) {
    for (const { node } of ctx.each("Insert")) {
      if (!node.form) continue;
      // A dotted name counts for the part before its first dot, so `Name.first_name = "A"`
      // satisfies a mandatory `Name`.
      const given = new Set(node.fields.map(({ name }) => name.split(".", 1)[0]));
      const missing = Object.entries(fieldsOf(ctx, node.form.name))
        .filter(([name, field]) => field.mandatory && !field.hasDefault && !given.has(name))
        .map(([name]) => `\`${name}\``);
      if (missing.length === 0) continue;
      const detail = `${node.form.name} requires ${missing.join(", ")}`;
      ctx.report("DLG117", node.start, node.form.end, { detail });
    }
  },
};

const writeReadonly: LintRule = {
  id: "DLG118",
  needsSchema: true,
  run(ctx) {
    for (const write of writes(ctx)) {
      const field = ctx.sem.field(write.form, write.field);
      // A falsy `field` skips the check, so a write to a field without a schema entry ends at the
      // `continue` below.
      const what = field && whyReadonly(field, write);
      if (!what) continue;
      const detail = `${write.form}.${write.field} is a ${what} and can't be set from Deluge`;
      ctx.report("DLG118", write.start, write.end, { detail });
    }
  },
};

/**
 * Returns the noun that completes "is a … and can't be set from Deluge", or null when the write is
 * allowed. The subform test comes first and holds for updates and assignments only; an insert into
 * a subform falls through to the test by type.
 */
function whyReadonly(field: LintField, write: FieldWrite): string | null {
  const type = field.type.toLowerCase();
  if (write.kind !== "insert" && (field.subform || type === "grid")) {
    return "subform (not updatable)";
  }
  // A form's own script may fill the notes that the form shows.
  const isOwnNote = NOTES_TYPES.has(type) && isInputAssign(write);
  // The lookup uses the lowercased type, while the message keeps the spelling of the schema.
  return READONLY_TYPES.has(type) && !isOwnNote ? `${field.type} field` : null;
}

/**
 * Two places can name a choice: a value written to a field, and a value that a criteria compares a
 * field with. Both end in `checkChoice`.
 */
const choiceNotConfigured: LintRule = {
  id: "DLG119",
  needsSchema: true,
  run(ctx) {
    for (const { form, field, value } of writes(ctx)) checkChoice(ctx, form, field, value);
    for (const { node: criteria } of ctx.each("Criteria")) {
      const form = criteriaForm(ctx, criteria);
      if (form === null) continue;
      for (const node of nodesOf(criteria.criteria)) {
        // Only an equality names a whole choice; other operators are passed over.
        if (node.type !== "Binary" || !isEquality(node)) continue;
        const left = unparen(node.left);
        // A name that the script declares is a variable and not a field of the form. The field
        // must also stand on the left, so `"Open" == Status` is not looked at.
        if (left.type !== "Ident" || ctx.sem.isDeclared(left.name)) continue;
        checkChoice(ctx, form, left.name, node.right);
      }
    }
  },
};

/** Reports a text that is almost a choice of the field. */
function checkChoice(
  ctx: RuleContext,
  form: string,
  field: string,
  value: Expression | null,
): void {
  const choices = ctx.sem.field(form, field)?.choices ?? [];
  const text = textOf(value);
  // The match is exact and heeds case, so with the choice `Open` a text `open` goes on to the
  // suggestion. An empty text is never reported.
  if (!value || !text || choices.includes(text)) return;
  const near = suggest(text, choices);
  // Without a near choice nothing is reported, because only a likely slip of spelling is meant
  // here, not every unknown text.
  if (near === null) return;
  const detail = `"${text}" is not a choice of ${form}.${field} — did you mean "${near}"?`;
  ctx.report("DLG119", value.start, value.end, { detail });
}

const insertSkipsWorkflows: LintRule = {
  id: "DLG120",
  needsSchema: true,
  run(ctx) {
    const workflows = ctx.schema?.formWorkflows ?? {};
    for (const { node } of ctx.each("Insert")) {
      const form = node.form?.name ?? "";
      // `hasOwn` keeps a form named like an inherited property, such as `constructor`, from
      // finding a value that the schema never gave.
      const entry = Object.hasOwn(workflows, form) ? workflows[form] : undefined;
      // An entry with both events gives "On Validate / On Success", with one just that name.
      // Without an entry the text stays empty and the insert is skipped below.
      const events = [entry?.onValidate && "On Validate", entry?.onSuccess && "On Success"];
      const skipped = events.filter((event) => event).join(" / ");
      const calls = (entry?.calls ?? []).map((call) => call.toLowerCase());
      // With no known calls `isMadeUpFor` is false, so the insert is still reported, only without
      // the advice to call something.
      if (skipped === "" || isMadeUpFor(ctx, node, calls)) continue;
      const advice = calls.map((call) => `thisapp.${call}`).join(" / ");
      const detail = `${form}'s ${skipped} workflow will not run for this insert`;
      ctx.report("DLG120", node.start, node.form!.end, {
        detail: advice === "" ? detail : `${detail}; call ${advice} explicitly`,
      });
    }
  },
};

/** Whether the script itself calls, after an insert, what the form's workflow would have called. */
function isMadeUpFor(ctx: RuleContext, insert: Insert, calls: readonly string[]): boolean {
  // One matching call is enough even if the workflow makes several, and "after" means later in the
  // text, whichever branch the call stands in. The entries of `calls` must be lowercase already,
  // as the caller makes them.
  return thisappCalls(ctx).some(
    ({ call, target }) => call.start >= insert.end && calls.includes(target.toLowerCase()),
  );
}

const triggerSelfReschedule: LintRule = {
  id: "DLG121",
  needsSchema: true,
  run(ctx) {
    // The configured qualified name wins over the name in the code. Without either there is
    // nothing to compare the schedule's functions with, so the rule ends.
    const self = (ctx.options.qname ?? ctx.fn?.name ?? "").toLowerCase();
    if (self === "") return;
    for (const { kind, form, field, start, end } of writes(ctx)) {
      // An insert gets an empty list and so is never reported, since a new record is the very way
      // that the message recommends.
      const functions = kind === "insert" ? [] : (triggerFor(ctx, form, field)?.functions ?? []);
      if (!functions.some((name) => name.toLowerCase() === self)) continue;
      const detail = `this function runs from the ${form}.${field} schedule; changing ${field} here does not re-arm it — insert a new record for the next run`;
      ctx.report("DLG121", start, end, { detail });
    }
  },
};

const triggerAtNow: LintRule = {
  id: "DLG122",
  needsSchema: true,
  run(ctx) {
    for (const { form, field, value } of writes(ctx)) {
      if (!value || !triggerFor(ctx, form, field) || !isNowOrPast(value)) continue;
      const detail = `${form}.${field} triggers a schedule; a time at or before now can be missed — use at least zoho.currenttime.addMinutes(1)`;
      // An empty span at the end of the value, so that the fix adds text there and replaces
      // nothing.
      const end = { start: value.end, end: value.end };
      const fix =
        unparen(value).type === "Member"
          ? replacement("Append `.addMinutes(1)`", end, ".addMinutes(1)")
          : undefined;
      // The fix is offered only for a plain member such as `zoho.currenttime`. After a `sub…`
      // call, one added minute could still leave the time in the past:
      // `zoho.currenttime.subDay(1).addMinutes(1)` is almost a day ago.
      ctx.report("DLG122", value.start, value.end, { detail, fix });
    }
  },
};

/** `zoho.currenttime`, or a time reckoned back from it. */
function isNowOrPast(value: Expression): boolean {
  let time: Expression | null = unparen(value);
  // Peels off one `sub…` call at a time: `zoho.currenttime.subDay(1).subHour(2)` becomes
  // `zoho.currenttime.subDay(1)` and then `zoho.currenttime`. Any other method, such as `addDay`,
  // stops the walk.
  while (time?.type === "Call" && methodName(time)?.startsWith("sub")) {
    time = unparen(receiver(time));
  }
  return memberPath(time)?.join(".").toLowerCase() === "zoho.currenttime";
}

const legacyReference: LintRule = {
  id: "DLG123",
  needsSchema: true,
  run(ctx) {
    const { functions = [], forms = [] } = ctx.schema?.legacy ?? {};
    // Function names are compared without regard to case; the form names further down must match
    // exactly.
    const legacyFunctions = new Set(functions.map((name) => name.toLowerCase()));
    for (const { call, target } of thisappCalls(ctx)) {
      if (!legacyFunctions.has(target.toLowerCase())) continue;
      ctx.report("DLG123", call.start, call.end, { detail: `\`${target}\` is marked legacy` });
    }
    // Gathers the forms of inserts, which may be null, and adds the objects of criteria, so that a
    // single loop can check both.
    const named: (Ident | null)[] = ctx.each("Insert").map(({ node }) => node.form);
    for (const { node } of ctx.each("Criteria")) {
      const object = unparen(node.object);
      if (node.open >= 0 && object.type === "Ident") named.push(object);
    }
    for (const form of named) {
      if (!form || !forms.includes(form.name)) continue;
      const detail = `form \`${form.name}\` is marked legacy`;
      ctx.report("DLG123", form.start, form.end, { detail });
    }
  },
};

export const SCHEMA_WRITE_RULES: readonly LintRule[] = [
  insertMandatory,
  writeReadonly,
  choiceNotConfigured,
  insertSkipsWorkflows,
  triggerSelfReschedule,
  triggerAtNow,
  legacyReference,
];
