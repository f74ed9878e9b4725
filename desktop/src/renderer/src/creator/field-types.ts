/** Field types as Creator's builder names them. */
export const FIELD_TYPE_LABELS: Readonly<Record<string, string>> = {
  text: "Single Line",
  textarea: "Multi Line",
  email: "Email",
  richtext: "Rich Text",
  number: "Number",
  decimal: "Decimal",
  percentage: "Percent",
  phonenumber: "Phone",
  url: "URL",
  date: "Date",
  datetime: "Date-Time",
  time: "Time",
  picklist: "Drop Down",
  radiobuttons: "Radio",
  list: "Multi Select",
  checkboxes: "Checkbox",
  checkbox: "Decision Box",
  image: "Image",
  upload: "File Upload",
  audio: "Audio",
  video: "Video",
  signature: "Signature",
  name: "Name",
  address: "Address",
  formula: "Formula",
  autonumber: "Auto Number",
  grid: "Subform",
  plaintext: "Add Notes",
  users: "Users",
  section: "Section",
  button: "Button",
  lookup: "Lookup",
  multi_lookup: "Lookup (multi)",
  multilookup: "Lookup (multi)",
};

export function fieldTypeDisplayLabel(field: {
  type: string;
  lookup?: { multi?: boolean | undefined } | null | undefined;
}): string {
  if (field.lookup) return field.lookup.multi ? "Lookup (multi)" : "Lookup";
  if (/^[A-Z]{3}$/.test(field.type)) return `Currency (${field.type})`;
  const type = field.type.toLowerCase();
  const label = Object.hasOwn(FIELD_TYPE_LABELS, type) ? FIELD_TYPE_LABELS[type] : undefined;
  return label ?? titleCaseWords(field.type);
}

export function titleCaseWords(text: string): string {
  return text
    .split(/[_\-\s]+/)
    .filter((word) => word !== "")
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(" ");
}
