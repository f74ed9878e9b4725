/** What starts an application's components: the menus that show them, and the profiles that may open them. */
import type { ComponentKind } from "@torvel/contracts/creator/component-ref";
import { qnameOf } from "../components/qualified-names.ts";
import { normKey } from "../ds/values.ts";
import { type AppModel, DEVICES } from "../model/app-model.ts";
import {
  type DsTree,
  type DsTreeValue,
  isTree,
  memberOf,
  textToTree,
} from "../mirror/item-trees.ts";
import { readPermissions } from "../mirror/profiles.ts";
import { byCodeUnits } from "./ordering.ts";

export type EntryPointKind = "navigation" | "permission" | "assumed_ui";

export interface EntryPoint {
  qname: string;
  kind: EntryPointKind;
  enabled: boolean;
  /** The device of a menu, or the name of a profile. */
  detail?: string;
  /** The menu's space or section. */
  group?: string;
}

/**
 * `roots` holds one entry per way in, so a form shown in two menus and granted to a profile
 * appears three times.
 */
export interface EntryPoints {
  version: 1;
  /** `assumed`: the export says nothing of menus and permissions, so people may open anything. */
  uiSource: "navigation" | "assumed";
  roots: EntryPoint[];
  /** What the menus list as unused only. */
  hidden: string[];
}

type ScreenKind = Extract<ComponentKind, "form" | "report" | "page">;
/**
 * Breaks ties between entries of one component: its menus come before its profiles.
 */
const KIND_RANK: Readonly<Record<EntryPointKind, number>> = {
  navigation: 0,
  permission: 1,
  assumed_ui: 2,
};

/**
 * Without any menu or sharing section in the export, each form, report and page becomes a root.
 * Otherwise roots come from the menus and the profiles, and names the model doesn't know are
 * dropped.
 */
export function collectEntryPoints(model: AppModel): EntryPoints {
  const screens = {
    form: model.forms,
    report: model.reports,
    page: model.pages,
  };
  const sources = new Set<string>([...DEVICES, "share_settings"]);
  // One such section is enough to leave the assumption behind, even if it yields no root in the
  // end.
  if (!model.rawSections.some(({ name }) => sources.has(name))) {
    const roots = Object.entries(screens).flatMap(([kind, items]) =>
      items.map(({ linkName: name }) => ({
        qname: qnameOf({ kind: kind as ScreenKind, name }),
        kind: "assumed_ui" as const,
        enabled: true,
      })),
    );
    return { version: 1, uiSource: "assumed", roots: inOrder(roots), hidden: [] };
  }

  // Maps lower-case names to the model's spelling, because menus and permissions may write them
  // differently. Of names equal but for case, the first wins.
  const known = new Map<string, string>();
  for (const [kind, items] of Object.entries(screens)) {
    for (const { linkName: name } of items) {
      const qname = qnameOf({ kind: kind as ScreenKind, name });
      if (!known.has(qname.toLowerCase())) known.set(qname.toLowerCase(), qname);
    }
  }
  const find = (kind: string, name: string) => known.get(`${kind}:${name}`.toLowerCase());

  const roots: EntryPoint[] = [];
  const shown = new Set<string>();
  const unused = new Set<string>();
  for (const device of DEVICES) {
    const text = model.rawSections.find(({ name }) => name === device)?.text;
    const tree = text === undefined ? null : textToTree(text);
    const menu = tree && memberOf(tree, "menu");
    // A device whose section is absent, can't be read as a tree or has no `menu` tree adds
    // nothing; the other devices are still read.
    if (!menu || !isTree(menu)) continue;
    walkMenu(menu, { unused: false }, (kind, name, place) => {
      const qname = find(kind, name);
      if (qname === undefined) return;
      // Only noted for now: another device's menu may still show the component, and that takes it
      // off the hidden list below.
      if (place.unused) {
        unused.add(qname);
        return;
      }
      shown.add(qname);
      const group = place.group === undefined ? {} : { group: place.group };
      roots.push({ qname, kind: "navigation", enabled: true, detail: device, ...group });
    });
  }
  for (const { name: detail, tree } of readPermissions(model)?.profiles ?? []) {
    const grant = (qname: string | undefined) => {
      if (qname !== undefined) roots.push({ qname, kind: "permission", enabled: true, detail });
    };
    // The form and its reports are judged apart, so a report can be granted under a form that
    // isn't enabled.
    for (const [form, rights] of treeEntries(memberOf(tree, "modulepermissions"))) {
      if (!isTree(rights)) continue;
      if (hasContent(memberOf(rights, "enabled"))) grant(find("form", form));
      for (const [report, views] of treeEntries(memberOf(rights, "reportpermissions"))) {
        if (hasContent(views)) grant(find("report", report));
      }
    }
  }
  // Only menus count as showing. A component that a profile may open but menus list as unused is
  // both a root and hidden.
  const hidden = [...unused].filter((qname) => !shown.has(qname)).sort(byCodeUnits);
  return { version: 1, uiSource: "navigation", roots: inOrder(roots), hidden };
}

interface MenuPlace {
  unused: boolean;
  group?: string;
}

/**
 * Walks the menu depth first and calls `visit` for each key such as `form Orders`. The space or
 * section and the unused mark are passed down from the enclosing keys: under `space Main`, then
 * `section Sales`, a report gets the group `Sales`, as the inner name replaces the outer.
 */
function walkMenu(
  tree: DsTree,
  place: MenuPlace,
  visit: (kind: string, name: string, place: MenuPlace) => void,
): void {
  for (const [key, value] of Object.entries(tree)) {
    // The name can't hold whitespace, so a key with more words after `form` is no component and
    // its value is searched like any other.
    const [, kind, name] = /^(form|report|page)\s+(\S+)$/i.exec(key.trim()) ?? [];
    if (kind !== undefined && name !== undefined) {
      visit(kind.toLowerCase(), name, place);
      // What lies below a component's key isn't searched.
      continue;
    }
    const group = /^(?:space|section)\s+(.+)$/i.exec(key.trim())?.[1];
    // A new object for each key, so a mark or group doesn't spill over to its siblings. Once set,
    // `unused` holds for everything beneath.
    const below = {
      ...place,
      unused: place.unused || normKey(key) === "unused",
      ...(group !== undefined && { group }),
    };
    for (const part of Array.isArray(value) ? value : [value]) {
      if (isTree(part)) walkMenu(part, below, visit);
    }
  }
}

function treeEntries(value: DsTreeValue | undefined): [string, DsTreeValue][] {
  return isTree(value) ? Object.entries(value) : [];
}

/** `{}` and `[ ]` grant nothing. */
function hasContent(value: DsTreeValue | undefined): boolean {
  // Needs one character that isn't a bracket, comma, quote or whitespace: `{View}` passes by its
  // `V`. A tree or an absent value counts as empty.
  return typeof value === "string" && /[^{}[\],"\s]/.test(value);
}

/** Each once, sorted by all that tells them apart. */
function inOrder(roots: EntryPoint[]): EntryPoint[] {
  const seen = new Set<string>();
  return roots
    .filter(({ qname, kind, detail, group }) => {
      // As an array in JSON, the parts stay distinct, and an absent `detail` or `group` becomes
      // null in its own position.
      const key = JSON.stringify([qname, kind, detail, group]);
      // `add` returns the set itself, which is truthy, so the first entry with a key is kept and
      // later ones are dropped.
      return !seen.has(key) && seen.add(key);
    })
    .sort(
      (a, b) =>
        byCodeUnits(a.qname, b.qname) ||
        KIND_RANK[a.kind] - KIND_RANK[b.kind] ||
        byCodeUnits(a.detail ?? "", b.detail ?? "") ||
        byCodeUnits(a.group ?? "", b.group ?? ""),
    );
}
