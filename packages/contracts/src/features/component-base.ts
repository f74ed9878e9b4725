import * as v from "valibot";
import { id } from "../rpc/shared/building-blocks.ts";
import { changeKindSchema, deployModeSchema } from "./change-vocabulary.ts";

/** What every component of a feature has. */
export const componentBase = {
  /** Stable within the feature. */
  id,
  title: v.optional(v.string()),
  notes: v.optional(v.string()),
  /** Ids of components that must be deployed before; calls between functions need no entry. */
  dependsOn: v.optional(v.array(v.string()), []),
  /** In place of the mode that planning would choose. */
  deployMode: v.optional(deployModeSchema),
  /** Taken away when the draft's content changes. */
  reviewed: v.optional(v.object({ at: v.string(), contentHash: v.string() })),
  /** One plain sentence for the person who reviews the plan. */
  summary: v.optional(v.string()),
};

/** A component that changes something of the application. */
export const changing = <const Kinds extends readonly string[]>(...kinds: Kinds) => ({
  kind: v.picklist(kinds),
  ...componentBase,
  change: changeKindSchema,
});
