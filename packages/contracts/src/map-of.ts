import * as v from "valibot";
import { isJsonObject } from "./json-object.ts";

/**
 * A map with free keys. valibot's own `record` would drop the keys `constructor`, `prototype` and
 * `__proto__`, and with them an argument or a field that somebody gave such a name.
 */
export function mapOf<Value extends v.GenericSchema>(
  value: Value,
  key: v.GenericSchema<string, string> = v.string(),
) {
  type Input = Record<string, v.InferInput<Value>>;
  type Output = Record<string, v.InferOutput<Value>>;
  return v.pipe(
    v.custom<Input>(isJsonObject, "must be a record"),
    v.rawTransform<Input, Output>(({ dataset, addIssue }) => {
      const input = dataset.value;
      const entries = Object.entries(input).map(([name, given]) => {
        const checked = v.safeParse(value, given);
        const place = { type: "object", origin: "value", input, key: name, value: given } as const;
        for (const { message } of v.safeParse(key, name).issues ?? []) {
          addIssue({ message, path: [{ ...place, origin: "key" }] });
        }
        for (const { message, path = [] } of checked.issues ?? []) {
          addIssue({ message, path: [place, ...path] });
        }
        return [name, checked.output] as const;
      });
      return Object.fromEntries(entries) as Output;
    }),
  );
}
