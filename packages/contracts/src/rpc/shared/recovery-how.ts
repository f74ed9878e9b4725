import * as v from "valibot";
import { idUpTo, integer, textUpTo } from "./building-blocks.ts";

const count = integer(0);

/** How a kept text is saved back to where it was edited. */
export const recoveryHowSchema = v.variant("kind", [
  v.object({
    kind: v.literal("code"),
    saveTarget: v.variant("kind", [
      v.object({ kind: v.literal("function"), qname: idUpTo(512) }),
      v.object({
        kind: v.literal("workflow-action"),
        workflow: idUpTo(512),
        builder: v.picklist(["workflow", "schedule"]),
        index: count,
        count,
        form: v.optional(idUpTo(512)),
      }),
      v.object({ kind: v.literal("page-script"), page: idUpTo(512) }),
    ]),
  }),
  v.object({
    kind: v.literal("draft"),
    featureId: idUpTo(256),
    componentId: idUpTo(256),
    // They tell apart two components that got the same generated id.
    name: v.optional(textUpTo(512)),
    parent: v.optional(textUpTo(512)),
    path: v.optional(textUpTo(1024)),
  }),
]);
export type RecoveryHow = v.InferOutput<typeof recoveryHowSchema>;
