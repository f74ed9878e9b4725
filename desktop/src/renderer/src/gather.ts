/**
 * Lists that grow are folders: a file there exports records with an `id` and an `order`, and
 * `import.meta.glob` hands the files over. A new entry is a new file; nobody edits a common list.
 */
export interface Gathered {
  id: string;
  order: number;
}

/** All records that the files of a folder export, alone or in lists, in their order. */
export function gather<T extends Gathered>(modules: Record<string, unknown>): T[] {
  const records = Object.values(modules).flatMap((module) =>
    Object.values(module as Record<string, unknown>)
      .flat()
      .filter((value): value is T => typeof value === "object" && value !== null && "id" in value),
  );
  return records.sort((a, b) => a.order - b.order || a.id.localeCompare(b.id));
}
