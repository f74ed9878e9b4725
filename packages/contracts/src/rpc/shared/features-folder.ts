import * as v from "valibot";
import { id } from "./building-blocks.ts";

export const featuresFolderParam = v.variant("mode", [
  v.object({ mode: v.literal("inside") }),
  v.object({ mode: v.literal("linked"), path: id }),
]);
