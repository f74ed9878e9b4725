/** Which component a mirror file belongs to, and which of its files stands for a component. */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import { qnameOf } from "../components/qualified-names.ts";
import { type MirrorPlan, ownersOf } from "../mirror/plan.ts";
import { byCodeUnits } from "./ordering.ts";

const FORM_FOLDERS: Readonly<Record<string, string>> = {
  workflows: "wf",
  actions: "action",
  schedules: "sched",
  reports: "report",
  approvals: "approval",
  blueprints: "blueprint",
  batch: "batch",
};

/**
 * The owner as far as the path alone tells. A path can't say everything: several names may have led
 * to it. `collision` tells that the file's name was taken and got a number.
 */
export function qnameForMirrorPath(path: string): { qname: string | null; collision: boolean } {
  const pieces = path.split("/").filter((piece) => piece !== "");
  const [top, folder = "", group = ""] = pieces;
  const file = pieces.at(-1) ?? "";
  const owned = (qname: string, stem = "") => ({ qname, collision: NUMBERED.test(stem) });
  const stem = file.split(".", 1)[0]!;
  const own = withoutNumber(stem);
  const parent = withoutNumber(folder);

  if (top === "functions" && pieces.length === 3 && file.endsWith(".deluge")) {
    const name = file.slice(0, -".deluge".length);
    const isGlobal = folder === "_global" || folder === "Global";
    return owned(`fn:${isGlobal ? "" : `${parent}.`}${withoutNumber(name)}`, name);
  }
  if (top === "forms" && pieces.length >= 3) {
    const prefix = pieces.length === 4 ? FORM_FOLDERS[group] : undefined;
    return prefix === undefined ? owned(`form:${parent}`) : owned(`${prefix}:${own}`, stem);
  }
  if (pieces.length === 2 && top === "schedules") return owned(`sched:${own}`, stem);
  if (pieces.length === 2 && top === "reports") return owned(`report:${own}`, stem);
  if (top === "pages" && pieces.length >= 3) {
    const isSnippet = group === "snippets" && pieces.length === 4;
    return isSnippet ? owned(`snippet:${parent}/${own}`, stem) : owned(`page:${parent}`);
  }
  return { qname: null, collision: false };
}

const NUMBERED = /~\d+$/;

function withoutNumber(name: string): string {
  return name.replace(NUMBERED, "");
}

/**
 * Every path with its owner's qualified name, sorted. The plan that named the files knows their
 * owners; the path is asked only for files that it doesn't name.
 */
export function mapMirrorFiles(
  paths: Iterable<string>,
  plan: MirrorPlan,
): Map<string, string | null> {
  const owners = ownersOf(plan);
  const mapped = new Map<string, string | null>();
  for (const path of [...paths].sort(byCodeUnits)) {
    const ref = path === "app.json" ? undefined : owners.get(path);
    mapped.set(path, ref ? qnameOf(ref) : qnameForMirrorPath(path).qname);
  }
  return mapped;
}

const SCRIPTS_FIRST: ReadonlySet<ComponentKind> = new Set([
  "function",
  "page_snippet",
  "workflow",
  "schedule",
  "action",
  "approval",
  "blueprint",
  "batch",
]);

/** The file that people want to see of a component; null when it has none. */
export function primaryPath(kind: ComponentKind, paths: readonly string[]): string | null {
  const sorted = [...paths].sort(byCodeUnits);
  const withEnding = (ending: string) => sorted.find((path) => path.endsWith(ending));
  const best =
    kind === "page"
      ? withEnding("/page.zml")
      : SCRIPTS_FIRST.has(kind)
        ? withEnding(".deluge")
        : undefined;
  return best ?? withEnding(".json") ?? sorted[0] ?? null;
}
