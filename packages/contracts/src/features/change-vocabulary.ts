/** The words that features, plans and pushes share about a change. */
import * as v from "valibot";

/** Zoho's eleven data centres, and `demo` for the offline sample application. */
export const dataCenterSchema = v.picklist([
  "us",
  "eu",
  "in",
  "au",
  "jp",
  "ca",
  "sa",
  "uk",
  "ae",
  "sg",
  "cn",
  "demo",
]);
export type DataCenter = v.InferOutput<typeof dataCenterSchema>;

export const featureStatusSchema = v.picklist([
  "draft",
  "ready",
  "shipping",
  "partial",
  "needs_fix",
  "shipped",
  "drifted",
  "archived",
]);
export type FeatureStatus = v.InferOutput<typeof featureStatusSchema>;

export const changeKindSchema = v.picklist(["create", "modify", "delete"]);
export type ChangeKind = v.InferOutput<typeof changeKindSchema>;

/** Torvel writes the change itself, guides the user through it, or waits for a decision. */
export const deployModeSchema = v.picklist(["auto", "guided", "gate"]);
export type DeployMode = v.InferOutput<typeof deployModeSchema>;

export const pushPolicySchema = v.picklist(["ask", "auto-dev", "export-only"]);
export type PushPolicy = v.InferOutput<typeof pushPolicySchema>;

export const fieldTypeSchema = v.picklist([
  "text",
  "textarea",
  "email",
  "phone",
  "url",
  "number",
  "decimal",
  "percent",
  "currency",
  "date",
  "datetime",
  "time",
  "checkbox",
  "dropdown",
  "radio",
  "multiselect",
  "checkboxes",
  "lookup",
  "multi_lookup",
  "formula",
  "rich_text",
  "name",
  "address",
  "file",
  "image",
  "subform",
  "section",
  "notes",
  "auto_number",
  "users",
]);
export type FieldType = v.InferOutput<typeof fieldTypeSchema>;
