import * as v from "valibot";
import { dataCenterSchema, type DataCenter } from "../features/change-vocabulary.ts";
import { id } from "../rpc/shared/building-blocks.ts";

/** A Creator application: its data centre, its owner's account link name, its own link name. */
export interface AppRef {
  dc: DataCenter;
  owner: string;
  app: string;
}

/** The data centres that a caller may name: the demo application is never addressed by hand. */
export const dataCenterParam = v.picklist(
  dataCenterSchema.options.filter((dc): dc is Exclude<DataCenter, "demo"> => dc !== "demo"),
);

export const creatorAppRefParam = v.object({ dc: dataCenterParam, owner: id, app: id });
