import * as v from "valibot";

export interface RecordProblem {
  /** Keys and positions joined with dots; empty for the value itself. */
  path: string;
  message: string;
}

export type CheckedRecord<T> = { ok: true; value: T } | { ok: false; problems: RecordProblem[] };

/** Reads an unknown value by its schema. Everything that validates a record comes through here. */
export function checkRecord<S extends v.GenericSchema>(
  schema: S,
  value: unknown,
): CheckedRecord<v.InferOutput<S>> {
  const parsed = v.safeParse(schema, value);
  if (parsed.success) return { ok: true, value: parsed.output };
  return {
    ok: false,
    problems: parsed.issues.map((issue) => ({
      path: v.getDotPath(issue) ?? "",
      message: issue.message,
    })),
  };
}
