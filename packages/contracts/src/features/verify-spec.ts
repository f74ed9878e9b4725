/**
 * One fact about the live application that must hold once a change has been made. All names are link
 * names, compared without regard to case. The code that a script must equal travels beside the spec.
 */
import * as v from "valibot";
import { fieldTypeSchema } from "./change-vocabulary.ts";
import { fieldSpecSchema } from "./field-spec.ts";
import { workflowConditionSpecSchema } from "./workflow-condition.ts";

const text = v.string();
const optionalText = v.optional(v.string());
const texts = v.optional(v.array(v.string()));

const method = <const Name extends string, const Fields extends v.ObjectEntries>(
  name: Name,
  fields: Fields,
) => v.object({ method: v.literal(name), ...fields });

const workflow = {
  name: text,
  form: optionalText,
  condition: v.optional(workflowConditionSpecSchema),
};

const verifiedRows = v.optional(
  v.array(v.object({ field: text, direction: v.optional(v.picklist(["asc", "desc"])) })),
);

const reportFields = {
  name: text,
  form: optionalText,
  reportType: optionalText,
  /** In order, each `Field` or `Field as "Label"`. */
  columns: texts,
  criteria: optionalText,
  displayName: optionalText,
  sort: verifiedRows,
  group: verifiedRows,
  /** Null, like no clauses, means that the report has no filter. */
  filter: v.optional(
    v.nullable(
      v.object({
        clauses: v.array(v.object({ field: text, operator: text, value: text })),
        join: v.optional(v.picklist(["&&", "||"])),
      }),
    ),
  ),
  /** The change asks for more than can be read back, so the check proves a part at most. */
  unchecked: v.boolean(),
};

export const verifySpecSchema = v.variant("method", [
  method("function_hash", { qname: text }),
  method("function_absent", { qname: text }),
  method("form_exists", { form: text }),
  method("field_exists", { form: text, field: text, type: v.optional(fieldTypeSchema) }),
  method("field_props", { form: text, field: fieldSpecSchema }),
  method("field_absent", { form: text, field: text }),
  method("workflow_exists", workflow),
  method("workflow_script_hash", workflow),
  method("schedule_exists", { name: text }),
  method("schedule_script_hash", { name: text }),
  method("schedule_active", { name: text, active: v.boolean() }),
  method("workflow_trigger", {
    name: text,
    form: text,
    recordEvent: optionalText,
    event: text,
    field: optionalText,
  }),
  method("workflow_active", { name: text, active: v.boolean() }),
  method("workflow_absent", { name: text }),
  method("schedule_settings", { name: text, start: text, frequency: optionalText }),
  method("schedule_absent", { name: text }),
  // New plans state `report_props`; stored ones may still hold this.
  method("report_exists", { name: text }),
  method("report_props", reportFields),
  method("report_absent", { name: text }),
  method("page_exists", { name: text }),
  method("page_content_hash", { name: text }),
  method("page_embeds", {
    name: text,
    embeds: v.optional(v.array(v.object({ kind: v.picklist(["form", "report"]), name: text }))),
    params: texts,
  }),
  method("page_absent", { name: text }),
  method("action_exists", { name: text }),
  method("action_script_hash", { name: text }),
  // The user confirms it.
  method("manual", {}),
]);
export type VerifySpec = v.InferOutput<typeof verifySpecSchema>;
