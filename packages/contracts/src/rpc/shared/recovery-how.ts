import * as v from "valibot";

const name = (maxLength: number) => v.pipe(v.string(), v.minLength(1), v.maxLength(maxLength));
const count = v.pipe(v.number(), v.integer(), v.minValue(0));

/** How a kept text is saved back to where it was edited. */
export const recoveryHowSchema = v.variant("kind", [
  v.object({
    kind: v.literal("code"),
    saveTarget: v.variant("kind", [
      v.object({ kind: v.literal("function"), qname: name(512) }),
      v.object({
        kind: v.literal("workflow-action"),
        workflow: name(512),
        builder: v.picklist(["workflow", "schedule"]),
        index: count,
        count,
        form: v.optional(name(512)),
      }),
      v.object({ kind: v.literal("page-script"), page: name(512) }),
    ]),
  }),
  v.object({
    kind: v.literal("draft"),
    featureId: name(256),
    componentId: name(256),
    // They tell apart two components that got the same generated id.
    name: v.optional(v.pipe(v.string(), v.maxLength(512))),
    parent: v.optional(v.pipe(v.string(), v.maxLength(512))),
    path: v.optional(v.pipe(v.string(), v.maxLength(1024))),
  }),
]);
export type RecoveryHow = v.InferOutput<typeof recoveryHowSchema>;
