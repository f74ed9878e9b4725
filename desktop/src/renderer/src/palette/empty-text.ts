/*
 * Picks one sentence for an empty palette by going through the situations in a fixed order, the
 * first that fits winning. Later branches lean on earlier ones: the last sentence is reached only
 * in components mode, with a text and a finished search.
 */
import { relativeAgeLabel } from "../text/ages.ts";
import type { PaletteQuery } from "./store.ts";

export interface EmptySituation extends PaletteQuery {
  inActions: boolean;
  hasWorkspace: boolean;
  searching: boolean;
  /** The shortcut of the code search, as the platform writes it. */
  searchKeys: string;
  syncedAt: string | undefined;
}

/** What the palette says when it has nothing to list. */
export function paletteEmptyText({
  inActions,
  hasWorkspace,
  searching,
  searchKeys,
  syncedAt,
  mode,
  text,
}: EmptySituation): string {
  if (inActions) return "No matching action.";
  if (!hasWorkspace && mode !== "commands" && text !== "") {
    return "Open a workspace to search its components.";
  }
  if (mode === "commands") return `No command matches “${text}”.`;
  if (text === "") {
    return mode === "components"
      ? "Recently opened components show up here."
      : "Type to search components and commands.";
  }
  if (searching) return "Searching…";
  if (mode === "all") return `Nothing matches “${text}”.`;
  const age = relativeAgeLabel(syncedAt);
  // Without an age label the whole bracket goes, so the sentence still ends properly.
  const lastSync = age === "" ? "" : ` (last sync ${age})`;
  return `No components match ${text}. Search all code (${searchKeys}) or re-sync${lastSync}.`;
}
