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
  const problems = [
    ...(parsed.issues ?? []).map((issue) => ({
      path: v.getDotPath(issue) ?? "",
      message: issue.message,
    })),
    ...listsAsRecords(value, parsed.output),
  ];
  return parsed.success && problems.length === 0
    ? { ok: true, value: parsed.output }
    : { ok: false, problems };
}

/**
 * To valibot a list is a record without any key. Every default would then apply: a settings section
 * given as a list would be reset.
 */
function listsAsRecords(given: unknown, read: unknown, path: string[] = []): RecordProblem[] {
  if (given === read || !isObject(given) || !isObject(read)) return [];
  if (Array.isArray(given) && !Array.isArray(read)) {
    return [{ path: path.join("."), message: "must be a record, not a list" }];
  }
  return Object.entries(read).flatMap(([key, value]) =>
    listsAsRecords(given[key], value, [...path, key]),
  );
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
