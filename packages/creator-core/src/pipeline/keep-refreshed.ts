/**
 * Creator takes minutes to prepare an export. What Torvel has read from Creator meanwhile may be newer
 * than the export, which must not undo it.
 */
import type { AppModel, DsWorkflowAction } from "../model/app-model.ts";
import type { KeptReads, KeptScripts } from "./pull-records.ts";

/**
 * Puts the latest texts into the model where the export still shows an older one. A text that was
 * never read before is newer than the reads, so it stays.
 */
export function keepRefreshed(
  model: AppModel,
  keep: KeptReads,
  canonicalHash: (code: string) => string,
): void {
  const isOlder = (exported: string | null, latest: string | null, older: (string | null)[]) => {
    const hashOf = (text: string | null) => (text === null ? null : canonicalHash(text));
    const live = hashOf(exported);
    return live !== hashOf(latest) && older.some((text) => hashOf(text) === live);
  };

  for (const { qname, latest, older } of keep.functions) {
    const index = model.functions.findIndex((fn) => sameName(fn.qname, qname));
    const exported = model.functions[index];
    if (!isOlder(exported?.code ?? null, latest?.code ?? null, older)) continue;
    if (!latest) model.functions.splice(index, 1);
    else if (exported) model.functions[index] = latest;
    else model.functions.push(latest);
  }

  const keepScripts = (
    items: readonly { linkName: string }[],
    actionsOf: (index: number) => DsWorkflowAction[],
    { linkName, latest, older }: KeptScripts,
  ) => {
    const index = items.findIndex((item) => sameName(item.linkName, linkName));
    if (index < 0) return;
    const scripts = actionsOf(index).filter(({ kind }) => kind === "script");
    if (scripts.length !== latest.length) return;
    const joined = (codes: string[]) => codes.map(canonicalHash).join("\n");
    const live = joined(scripts.map(({ code }) => code));
    if (live === joined(latest) || !older.some((codes) => joined(codes) === live)) return;
    for (const [i, script] of scripts.entries()) {
      script.code = latest[i]!;
      script.raw = latest[i]!;
    }
  };
  for (const kept of keep.workflows) {
    const actionsOf = (index: number) => model.workflows[index]!.events.flatMap((e) => e.actions);
    keepScripts(model.workflows, actionsOf, kept);
  }
  for (const kept of keep.schedules) {
    keepScripts(model.schedules, (index) => model.schedules[index]!.actions, kept);
  }

  for (const { linkName, latest, older } of keep.pages) {
    const page = model.pages.find((item) => sameName(item.linkName, linkName));
    if (page?.script !== undefined && isOlder(page.script, latest, older)) page.script = latest;
  }
}

export function sameName(a: string, b: string): boolean {
  return a.toLowerCase() === b.toLowerCase();
}
