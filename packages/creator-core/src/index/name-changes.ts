/**
 * Which scripts to read again after the application's names changed. What a script refers to, and
 * what the linter says of it, depends on names that it mentions; all other scripts keep their rows.
 */
import type { LiveComponent } from "./live-components.ts";
import type { CodeUnit } from "./model-rows.ts";

/** As stored between writes, in lower case. */
export interface StoredNameChanges {
  /** Every script may be concerned, whatever it mentions. */
  all?: boolean;
  names: string[];
  fieldsByForm: Record<string, string[]>;
}

/** Beyond this many names, looking for each costs more than reading every script. */
const MAX_NAMES = 300;

export class NameChanges {
  private all: boolean;
  /** Functions, forms, reports and pages that came, went or changed how they are used. */
  private readonly names = new Set<string>();
  private readonly fieldsByForm = new Map<string, Set<string>>();

  constructor(stored?: StoredNameChanges | null) {
    this.all = stored?.all ?? false;
    for (const name of stored?.names ?? []) this.names.add(name);
    for (const [form, fields] of Object.entries(stored?.fieldsByForm ?? {})) {
      this.fieldsByForm.set(form, new Set(fields));
    }
  }

  get isEmpty(): boolean {
    return !this.all && this.names.size === 0 && this.fieldsByForm.size === 0;
  }

  addAll(): void {
    this.all = true;
  }

  addName(name: string): void {
    this.names.add(name.toLowerCase());
  }

  addField(form: string, field: string): void {
    const key = form.toLowerCase();
    const fields = this.fieldsByForm.get(key) ?? new Set();
    this.fieldsByForm.set(key, fields.add(field.toLowerCase()));
  }

  toStored(): StoredNameChanges {
    return {
      all: this.all,
      names: [...this.names],
      fieldsByForm: Object.fromEntries(
        Array.from(this.fieldsByForm, ([form, fields]) => [form, [...fields]]),
      ),
    };
  }

  /** A test for scripts whose references or findings may have changed. */
  concerned(
    live: readonly LiveComponent[],
  ): (unit: Pick<CodeUnit, "code" | "boundForm">) => boolean {
    let size = this.names.size;
    for (const fields of this.fieldsByForm.values()) size += fields.size + 1;
    if (this.all || size > MAX_NAMES) return () => true;

    // A script may reach a form's records through a lookup field, without ever naming the form.
    const lookupsByForm = new Map<string, string[]>();
    for (const { name, attrs } of live) {
      const target = attrs.lookup?.form.toLowerCase();
      if (target === undefined) continue;
      if (!this.names.has(target) && !this.fieldsByForm.has(target)) continue;
      lookupsByForm.set(target, [...(lookupsByForm.get(target) ?? []), name.toLowerCase()]);
    }
    const names = new Set(this.names);
    for (const name of this.names)
      for (const field of lookupsByForm.get(name) ?? []) names.add(field);
    const changedForms = Array.from(this.fieldsByForm, ([form, fields]) => ({
      form,
      ways: [form, ...(lookupsByForm.get(form) ?? [])],
      // An insert may lack a field that it doesn't name.
      uses: ["insert", ...fields],
    }));

    return ({ code, boundForm }) => {
      const text = code.toLowerCase();
      const bound = boundForm?.toLowerCase();
      if (bound !== undefined && names.has(bound)) return true;
      if (mentionsAny(text, names)) return true;
      return changedForms.some(
        ({ form, ways, uses }) =>
          (bound === form || mentionsAny(text, ways)) && mentionsAny(text, uses),
      );
    };
  }
}

function mentionsAny(text: string, words: Iterable<string>): boolean {
  for (const word of words) if (mentions(text, word)) return true;
  return false;
}

/** Whether a text holds a word that isn't part of a longer one. */
function mentions(text: string, word: string): boolean {
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
    if (!isWordAt(text, at - 1) && !isWordAt(text, at + word.length)) return true;
  }
  return false;
}

function isWordAt(text: string, offset: number): boolean {
  const code = text.charCodeAt(offset);
  return (code >= 97 && code <= 122) || (code >= 48 && code <= 57) || code === 95;
}
