import * as v from "valibot";
import { isJsonObject } from "../../json-object.ts";

const failing = v.object({ error: v.object({ code: v.string(), message: v.string() }) });
/** Successive calls get successive values; the last one repeats. */
const successive = v.object({ sequence: v.pipe(v.array(v.unknown()), v.nonEmpty()) });
const constant = v.object({ result: v.optional(v.unknown()) });

/** A canned answer for an end-to-end run; its key tells which. */
export const rpcFixtureParam = v.lazy<typeof failing | typeof successive | typeof constant>(
  (value) => {
    const has = (key: string) => isJsonObject(value) && key in value;
    if (has("error")) return failing;
    return has("sequence") ? successive : constant;
  },
);
export type RpcFixture = v.InferOutput<typeof rpcFixtureParam>;
