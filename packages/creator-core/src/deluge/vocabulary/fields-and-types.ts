/** The fields that every form has, and the types that are not forms. */
import { TYPE_SET } from "./words.ts";

export interface SystemField {
  name: string;
  /** Creator sets it itself. */
  readonly: boolean;
  /** Null where the form's own fields tell the type. */
  valueType: "number" | "date" | "string" | null;
}

const FIELDS: readonly SystemField[] = [
  { name: "ID", readonly: true, valueType: "number" },
  { name: "Added_Time", readonly: true, valueType: "date" },
  { name: "Modified_Time", readonly: true, valueType: "date" },
  { name: "Added_User", readonly: false, valueType: "string" },
  { name: "Modified_User", readonly: true, valueType: "string" },
  { name: "Added_User_IP_Address", readonly: true, valueType: "string" },
  { name: "Modified_User_IP_Address", readonly: true, valueType: "string" },
  { name: "Added_Location", readonly: true, valueType: null },
  { name: "Modified_Location", readonly: true, valueType: null },
];

/** In Creator's order. Field names keep their case. */
export const SYSTEM_FIELDS: readonly string[] = FIELDS.map((field) => field.name);

export const SYSTEM_FIELD_SET: ReadonlySet<string> = new Set(SYSTEM_FIELDS);

export const READONLY_SYSTEM_FIELDS: ReadonlySet<string> = new Set(
  FIELDS.filter((field) => field.readonly).map((field) => field.name),
);

export const SYSTEM_FIELD_TYPES: ReadonlyMap<string, "number" | "date" | "string"> = new Map(
  FIELDS.flatMap(({ name, valueType }) => (valueType ? [[name, valueType] as const] : [])),
);

/** False for a type that names a form. */
export function isPrimitiveType(type: string): boolean {
  const name = type.toLowerCase();
  return TYPE_SET.has(name) || name.startsWith("list:") || name.startsWith("map:");
}
