/**
 * The export keeps how forms and reports look on each device apart from them. The mirror shows a
 * form's layout with the form, and what is left of a device's section as its navigation.
 */
import { type DsItem, readGroup, readRawSection } from "../ds/items.ts";
import { normKey, put } from "../ds/values.ts";
import { type AppModel, DEVICES, type DsReport } from "../model/app-model.ts";
import { type DsTree, itemsToTree } from "./item-trees.ts";

/** For each device that shows the component, how. */
export type Layouts = Partial<Record<(typeof DEVICES)[number], DsTree>>;

export interface CollectedLayouts {
  /** By link name in lower case. */
  forms: Map<string, Layouts>;
  reports: Map<string, Layouts>;
  /**
   * A device gets an entry once its section could be read, even when no items are left over for
   * it.
   */
  navigation: Layouts;
}

/**
 * The keys equal the normalised group headers, so a header that passed the check below picks its
 * pattern directly. `form ORDERS` gives `ORDERS`; a header with a second word after the name
 * matches nothing, and its item becomes an orphan.
 */
const GROUPS = { forms: /^form\s+(\S+)$/i, reports: /^report\s+(\S+)$/i };

export function collectLayouts(model: AppModel): CollectedLayouts {
  const collected: CollectedLayouts = { forms: new Map(), reports: new Map(), navigation: {} };
  const known = {
    forms: new Set(model.forms.map(({ linkName }) => linkName.toLowerCase())),
    reports: new Set(model.reports.map(({ linkName }) => linkName.toLowerCase())),
  };
  for (const device of DEVICES) {
    const text = model.rawSections.find(({ name }) => name === device)?.text;
    const section = text === undefined ? null : readRawSection(text);
    if (!section) continue;
    const { source } = section;
    const rest: DsItem[] = [];
    const orphans = { forms: [] as DsItem[], reports: [] as DsItem[] };
    for (const item of section.items) {
      const group = normKey(item.header);
      if (!item.body || (group !== "forms" && group !== "reports")) {
        rest.push(item);
        continue;
      }
      for (const child of readGroup(source, item.body)) {
        const name = GROUPS[group].exec(child.header.trim())?.[1]?.toLowerCase();
        // Nothing is dropped here: a child without a body, or one whose component the model lacks,
        // is kept for the navigation.
        if (name === undefined || !child.body || !known[group].has(name)) {
          orphans[group].push(child);
          continue;
        }
        // The entry is shared by the devices, so a later device adds its key to what earlier ones
        // left.
        const layouts = collected[group].get(name) ?? {};
        layouts[device] = itemsToTree(source, readGroup(source, child.body));
        collected[group].set(name, layouts);
      }
    }
    const tree = itemsToTree(source, rest);
    for (const group of ["forms", "reports"] as const) {
      if (orphans[group].length === 0) continue;
      // With no form Ghost in the model, `form Ghost` ends up in the navigation under `forms (not
      // in this app)`.
      put(tree, `${group} (not in this app)`, itemsToTree(source, orphans[group]));
    }
    collected.navigation[device] = tree;
  }
  return collected;
}

export function reportLayoutsOf(model: AppModel, report: DsReport): Layouts | undefined {
  // Past this check each call collects the layouts of the whole model for one report. To go
  // through many reports, call `collectLayouts` once and look them up in its map.
  if (model.rawSections.length === 0) return undefined;
  return collectLayouts(model).reports.get(report.linkName.toLowerCase());
}
