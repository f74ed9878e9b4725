/** Building records from what an export says. */

/** Sets an entry whose key comes from an export, where even `__proto__` is only a name. */
export function setEntry<T>(record: Record<string, T>, key: string, value: T): void {
  if (key === "__proto__") {
    const property = { value, writable: true, enumerable: true, configurable: true };
    Object.defineProperty(record, key, property);
  } else {
    record[key] = value;
  }
}

/** The record without its undefined members: the model has no member that the export doesn't give. */
export function definedOnly<T extends object>(record: T): T {
  const defined: Partial<T> = {};
  for (const key in record) {
    if (record[key] !== undefined) defined[key] = record[key];
  }
  return defined as T;
}

/** The record, or undefined when it is empty. */
export function unlessEmpty<T extends object>(record: T): T | undefined {
  return Object.keys(record).length > 0 ? record : undefined;
}

/** Adds items to a list. Spreading them into `push` fails on lists of a hundred thousand. */
export function append<T>(list: T[], items: Iterable<T>): void {
  for (const item of items) list.push(item);
}
