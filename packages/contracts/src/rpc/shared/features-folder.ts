import * as v from "valibot";
import { id } from "./building-blocks.ts";

/** Where a workspace keeps its features: in its own folder, or in a linked one. */
export const featuresFolderParam = v.variant("mode", [
  v.object({ mode: v.literal("inside") }),
  v.object({ mode: v.literal("linked"), path: id }),
]);
export type FeaturesFolder = v.InferOutput<typeof featuresFolderParam>;
