import * as v from "valibot";
import { isJsonObject } from "./json-object.ts";

/**
 * One of two records that no common key tells apart: the first where it fits, otherwise the second
 * where the value has that one's `key`. Problems then name the fields of the record that was meant,
 * which a plain union can't say.
 */
export function eitherRecord<First extends v.GenericSchema, Second extends v.GenericSchema>(
  first: First,
  key: string,
  second: Second,
): v.LazySchema<First | Second> {
  return v.lazy<First | Second>((value) => {
    const hasKey = isJsonObject(value) && key in value;
    return hasKey && !v.is(first, value) ? second : first;
  });
}
