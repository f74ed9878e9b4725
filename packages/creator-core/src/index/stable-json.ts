/**
 * The JSON text of a model's record without what moves when other components change: members are
 * sorted by name, and where it stands in the export is left out.
 */
export class StableJson {
  /** Texts of records that are part of others. */
  private readonly known = new Map<object, string>();

  /** Keeps the text, since the record is about to be written within another one. */
  keep(record: object): string {
    const text = this.of(record);
    this.known.set(record, text);
    return text;
  }

  of(value: unknown): string {
    if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";
    const known = this.known.get(value);
    if (known !== undefined) return known;
    if (Array.isArray(value)) return `[${value.map((item) => this.of(item)).join(",")}]`;
    const record = value as Record<string, unknown>;
    let text = "";
    for (const key of Object.keys(record).sort()) {
      const member = record[key];
      if (key === "range" || member === undefined) continue;
      text += `${text === "" ? "" : ","}${JSON.stringify(key)}:${this.of(member)}`;
    }
    return `{${text}}`;
  }
}
