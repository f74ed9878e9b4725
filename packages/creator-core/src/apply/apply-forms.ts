import type { FeatureComponentOf } from "@torvel/contracts/features/feature-components";
import type { FieldSpec } from "@torvel/contracts/features/field-spec";
import { ACME_GOLDEN } from "../demo/golden-record.ts";
import { resolveLayouts } from "../ds/write-components.ts";
import { cmpLower } from "../ds/write-document.ts";
import { builderName, fieldDifferences, fieldSpecToDef } from "../fields/field-definitions.ts";
import { compareFieldProps, liveFieldLike } from "../fields/field-types.ts";
import { type AppModel, DEVICES, type DsField, type DsForm } from "../model/app-model.ts";
import {
  type ApplyContext,
  type ApplyResult,
  applied,
  deepEqual,
  findByName,
  indexOfName,
  refused,
  remove,
} from "./apply-result.ts";

export function applyForm(
  context: ApplyContext,
  component: FeatureComponentOf<"form">,
): ApplyResult {
  const { model, action } = context;
  const { form: spec } = component;
  const existing = findByName(model.forms, spec.linkName);
  if (action === "delete") {
    if (existing) syncFormLayouts(model, existing, false);
    return remove(context, model.forms, spec.linkName, `form ${spec.linkName}`);
  }
  if (action === "enable" || action === "disable") {
    return refused(context, `Forms cannot be ${action}d`);
  }
  return existing ? changeForm(context, existing, spec) : createForm(context, component);
}

function changeForm(
  context: ApplyContext,
  form: DsForm,
  { linkName, fields }: FeatureComponentOf<"form">["form"],
): ApplyResult {
  const before = structuredClone(form);
  let added = 0;
  for (const spec of fields) {
    const index = indexOfName(form.fields, spec.linkName);
    const present = form.fields[index];
    const golden = goldenField(context, form.linkName, spec);
    if (!present) {
      form.fields.push(golden ?? fieldSpecToDef(spec));
      added += 1;
    } else if (!agrees(present, spec)) {
      form.fields[index] = golden ?? mergeField(present, spec);
    }
  }
  form.fields = relayout(form.fields);
  if (deepEqual(before, form)) return applied(context, `Form ${linkName} already up to date`);
  const gained = added > 0 ? ` (+${counted(added, "field")})` : "";
  return applied(context, `Updated form ${linkName}${gained}`);
}

const NEW_FORM_ACTIONS: DsForm["actions"] = {
  onAdd: [
    { name: "submit", type: "submit", displayName: "Submit" },
    { name: "reset", type: "reset", displayName: "Reset" },
  ],
  onEdit: [
    { name: "update", type: "submit", displayName: "Update" },
    { name: "cancel", type: "cancel", displayName: "Cancel" },
  ],
};

const STATELESS_FORM_ACTIONS: DsForm["actions"] = {
  onAdd: [{ name: "submit", type: "submit", displayName: "Submit" }],
  onEdit: [],
};

function createForm(
  context: ApplyContext,
  { form: spec }: FeatureComponentOf<"form">,
): ApplyResult {
  const { forms } = context.model;
  const golden = goldenForm(context, spec.linkName);
  const unnamed = spec.displayName === builderName(spec.linkName);
  const fresh = spec.stateless ? STATELESS_FORM_ACTIONS : NEW_FORM_ACTIONS;
  const form: DsForm = {
    linkName: spec.linkName,
    displayName: (unnamed && golden?.displayName) || spec.displayName,
    successMessage: golden?.successMessage ?? "Data Added Successfully",
    stateless: spec.stateless,
    fields: relayout(
      spec.fields.map(
        (field) => goldenField(context, spec.linkName, field) ?? fieldSpecToDef(field),
      ),
    ),
    actions: structuredClone(golden?.actions ?? fresh),
    extra: {},
  };
  const next = forms.findIndex((other) => cmpLower(other.linkName, form.linkName) > 0);
  forms.splice(next < 0 ? forms.length : next, 0, form);
  syncFormLayouts(context.model, form, true);
  const fields = counted(form.fields.length, "field");
  return applied(context, `Created form ${form.linkName} with ${fields}`);
}

export function applyField(
  context: ApplyContext,
  component: FeatureComponentOf<"field">,
): ApplyResult {
  const { action } = context;
  const { field: spec } = component;
  const name = `${component.form}.${spec.linkName}`;
  const form = findByName(context.model.forms, component.form);
  if (!form) {
    return refused(context, `Form ${component.form} does not exist yet; create it before ${name}`);
  }
  if (action === "delete") return remove(context, form.fields, spec.linkName, `field ${name}`);
  if (action === "enable" || action === "disable") {
    return refused(context, `Fields cannot be ${action}d`);
  }

  const golden = goldenField(context, form.linkName, spec);
  const index = indexOfName(form.fields, spec.linkName);
  const present = form.fields[index];
  if (!present) {
    const added = golden ?? fieldSpecToDef(spec);
    const before = spec.afterField ? indexOfName(form.fields, spec.afterField) : -1;
    form.fields.splice(before < 0 ? form.fields.length : before + 1, 0, added);
    form.fields = relayout(form.fields);
    return applied(context, `Added field ${spec.linkName} (${added.type}) to ${component.form}`);
  }

  const upToDate = `Field ${name} already up to date`;
  if (!golden && agrees(present, spec)) return applied(context, upToDate);
  const changed = golden ?? mergeField(present, spec);
  if (!changed.layout && present.layout) changed.layout = present.layout;
  if (deepEqual(changed, present)) return applied(context, upToDate);
  form.fields[index] = changed;
  const gained = (changed.choices ?? []).filter((choice) => !present.choices?.includes(choice));
  const choices = gained.length > 0 ? ` (+${counted(gained.length, "choice")})` : "";
  return applied(context, `Updated field ${name}${choices}`);
}

function counted(count: number, noun: string): string {
  return `${String(count)} ${noun}${count === 1 ? "" : "s"}`;
}

function agrees(field: DsField, spec: FieldSpec): boolean {
  return (
    fieldDifferences(field, spec).length === 0 &&
    compareFieldProps(spec, liveFieldLike(field)).length === 0
  );
}

function goldenForm(context: ApplyContext, linkName: string): DsForm | undefined {
  if (!context.overlay) return undefined;
  return ACME_GOLDEN.after.forms.find((form) => form.linkName === linkName);
}

function goldenField(context: ApplyContext, form: string, spec: FieldSpec): DsField | undefined {
  const golden = goldenForm(context, form)?.fields.find(
    ({ linkName }) => linkName === spec.linkName,
  );
  if (!golden || fieldDifferences(golden, spec).length > 0) return undefined;
  const copy = structuredClone(golden);
  return agrees(copy, spec) ? copy : mergeField(copy, spec);
}

/** Takes over what the plan says and keeps everything else of the field. */
function mergeField(existing: DsField, spec: FieldSpec): DsField {
  const fresh = fieldSpecToDef(spec);
  const { displayName: _, ...kept } = existing;
  return {
    ...kept,
    ...(spec.displayName !== existing.linkName && { displayName: spec.displayName }),
    type: fresh.type,
    dataType: fresh.dataType,
    mandatory: fresh.mandatory,
    unique: fresh.unique,
    ...(fresh.choices && { choices: fresh.choices }),
    ...(fresh.lookup && { lookup: { ...existing.lookup, ...fresh.lookup } }),
    ...(fresh.formula !== undefined && { formula: fresh.formula }),
    ...(fresh.initialValue !== undefined && { initialValue: fresh.initialValue }),
    ...(fresh.description && { description: fresh.description }),
  };
}

/** Gives the fields without a place the one that the writer would give them. */
function relayout(fields: DsField[]): DsField[] {
  const layouts = resolveLayouts(fields);
  return fields.map((field, index) => {
    const layout = layouts[index];
    return field.layout || !layout ? field : { ...field, layout: { ...layout } };
  });
}

const FORM_ENTRY = /^\t{3}form (\S+)$/;

/** Enters the form into the web, phone and tablet layouts, or takes it out. */
function syncFormLayouts(model: AppModel, form: DsForm, present: boolean): void {
  model.rawSections = model.rawSections.map((section) => {
    if (!DEVICES.some((device) => device === section.name)) return section;
    const lines = section.text.split("\n");
    const start = lines.indexOf("\t\tforms");
    const end = lines.indexOf("\t\t}", start + 2);
    if (start < 0 || lines[start + 1] !== "\t\t{" || end < 0) return section;
    const entry = lines.indexOf(`\t\t\tform ${form.linkName}`, start);
    const listed = entry >= 0 && entry < end;
    if (listed === present) return section;
    if (listed) {
      lines.splice(entry, lines.indexOf("\t\t\t}", entry) - entry + 1);
    } else {
      const next = lines.findIndex((line, index) => {
        const other = index > start && index < end ? FORM_ENTRY.exec(line)?.[1] : undefined;
        return other !== undefined && cmpLower(other, form.linkName) > 0;
      });
      const placement = section.name === "web" && !form.stateless ? "left" : "auto";
      lines.splice(
        next < 0 ? end : next,
        0,
        `\t\t\tform ${form.linkName}`,
        "\t\t\t{",
        `\t\t\t\tlabel placement = ${placement}`,
        "\t\t\t}",
      );
    }
    return { name: section.name, text: lines.join("\n") };
  });
}
