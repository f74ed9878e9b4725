/** What all kinds of applied components share: their result, their drafts, and how lists change. */
import type { ChangeKind } from "@torvel/contracts/features/change-vocabulary";
import { toLf } from "../deluge/line-feeds.ts";
import type { AppModel } from "../model/app-model.ts";

export interface ApplyResult {
  /** After the change; as it was when the change was refused. */
  model: AppModel;
  applied: boolean;
  /** One sentence for people. */
  message: string;
}

export type ApplyAction = ChangeKind | "enable" | "disable";

/** Draft texts by path in the feature's folder, by component id or by name. */
export type Drafts = Readonly<Record<string, string>>;

export interface ApplyContext {
  /** A copy that the change may write to. */
  model: AppModel;
  action: ApplyAction;
  drafts: Drafts;
  /** Take the example feature's own definitions where a component agrees with them. */
  overlay: boolean;
  /** Store functions in the layout that Creator gives them. */
  creatorFormatting: boolean;
}

export function applied({ model }: ApplyContext, message: string): ApplyResult {
  return { model, applied: true, message };
}

export function refused({ model }: ApplyContext, message: string): ApplyResult {
  return { model, applied: false, message };
}

/** The first draft found under one of the keys, without blanks at its end. */
export function findDraft(drafts: Drafts, ...keys: (string | undefined)[]): string | undefined {
  const key = keys.find((candidate) => candidate && Object.hasOwn(drafts, candidate));
  if (!key) return undefined;
  return toLf(drafts[key] ?? "").trimEnd();
}

interface Named {
  linkName: string;
}

export function sameName(a: string | undefined, b: string | undefined): boolean {
  return (a ?? "").toLowerCase() === (b ?? "").toLowerCase();
}

export function indexOfName(items: readonly Named[], linkName: string): number {
  return items.findIndex((item) => sameName(item.linkName, linkName));
}

export function findByName<T extends Named>(items: readonly T[], linkName: string): T | undefined {
  return items[indexOfName(items, linkName)];
}

/** Puts a record into its list by name and says what that did, such as "Created page Home". */
export function upsert<T extends Named>(items: T[], item: T, what: string): string {
  const index = indexOfName(items, item.linkName);
  const existing = items[index];
  if (!existing) {
    items.push(item);
    return `Created ${what}`;
  }
  if (deepEqual(existing, item)) return `${what} already up to date`;
  items[index] = item;
  return `Updated ${what}`;
}

/** Takes a record out of its list; a missing one is as good as deleted. */
export function remove(
  context: ApplyContext,
  items: Named[],
  linkName: string,
  what: string,
  subject = what.charAt(0).toUpperCase() + what.slice(1),
): ApplyResult {
  const index = indexOfName(items, linkName);
  if (index < 0) return applied(context, `${subject} already absent`);
  items.splice(index, 1);
  return applied(context, `Deleted ${what}`);
}

/** Plain records with the same members, in any order; an undefined member counts as absent. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  const present = (record: object): [string, unknown][] =>
    Object.entries(record).filter(([, value]) => value !== undefined);
  const others = new Map(present(b));
  const entries = present(a);
  return (
    entries.length === others.size &&
    entries.every(([key, value]) => others.has(key) && deepEqual(value, others.get(key)))
  );
}
