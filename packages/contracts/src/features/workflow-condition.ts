import * as v from "valibot";
import { eitherRecord } from "../either-record.ts";
import { id } from "../rpc/shared/building-blocks.ts";

/** One comparison of a field. */
export const fieldConditionSchema = v.object({
  field: id,
  /** As in Deluge, such as `==`. */
  operator: id,
  value: v.string(),
});
export type FieldCondition = v.InferOutput<typeof fieldConditionSchema>;

const textConditionSchema = v.object({ text: id });

/** When a form workflow runs: one comparison, or a whole condition as Creator writes it. */
export const workflowConditionSpecSchema = eitherRecord(
  fieldConditionSchema,
  "text",
  textConditionSchema,
);
export type WorkflowConditionSpec = v.InferOutput<typeof workflowConditionSpecSchema>;
