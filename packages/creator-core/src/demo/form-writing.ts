/** Short notation for the forms of the sample application and of its example feature. */
import type { FieldType } from "@torvel/contracts/features/change-vocabulary";
import { resolveLayouts } from "../ds/write-components.ts";
import { fieldSpecToDef } from "../fields/field-definitions.ts";
import type { PlannedField } from "../fields/field-types.ts";
import type { DsField, DsForm } from "../model/app-model.ts";

export interface FieldNotes extends Partial<Omit<PlannedField, "linkName" | "type">> {
  wide?: boolean;
  /** Of a text area. */
  height?: string;
  tooltip?: string;
  personal?: boolean;
  private?: boolean;
  hidden?: boolean;
  /** The field on the lookup's other side that lists the records pointing back. */
  otherSide?: string;
}

/** A field; one without a label of its own shows its link name. */
export function field(
  type: FieldType,
  linkName: string,
  displayName = linkName,
  notes: FieldNotes = {},
): DsField {
  const { wide, height, tooltip, personal, otherSide, hidden, private: isPrivate, ...spec } = notes;
  const def = fieldSpecToDef({ linkName, type, displayName, ...spec });
  if (def.lookup && otherSide) def.lookup.bidirectional = otherSide;
  if (tooltip) def.description = { type: "tooltip", message: tooltip };
  if (height) def.extra["height"] = height;
  if (type === "url") def.flags["enable linkname"] = true;
  if (personal) def.flags["personal data"] = true;
  if (isPrivate) def.flags["private"] = true;
  if (hidden) def.flags["visibility"] = false;
  def.layout = { width: wide || type === "name" || type === "address" ? "large" : "medium" };
  return def;
}

export function section(linkName: string, displayName: string): DsField {
  return field("section", linkName, displayName);
}

/** Choices of a short text, as Creator stores them. */
export function dropdown(
  linkName: string,
  displayName: string,
  choices: string[],
  notes: FieldNotes = {},
): DsField {
  return field("dropdown", linkName, displayName, { maxChars: 100, ...notes, choices });
}

export function form(
  linkName: string,
  displayName: string | null,
  successMessage: string,
  fields: DsField[],
): DsForm {
  return {
    linkName,
    displayName,
    successMessage,
    stateless: false,
    fields: placed(fields),
    actions: {
      onAdd: [
        { name: "submit", type: "submit", displayName: "Submit" },
        { name: "reset", type: "reset", displayName: "Reset" },
      ],
      onEdit: [
        { name: "update", type: "submit", displayName: "Update" },
        { name: "cancel", type: "cancel", displayName: "Cancel" },
      ],
    },
    extra: {},
  };
}

/** Each section stands in column 0 of its own row, its fields beside it. */
export function placed(fields: DsField[]): DsField[] {
  const layouts = resolveLayouts(fields);
  return fields.map((def, index) => ({ ...def, layout: { ...layouts[index] } }));
}
