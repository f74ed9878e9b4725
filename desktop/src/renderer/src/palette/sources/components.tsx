/*
 * Supplies the palette's component rows: the recently opened ones while nothing is typed, and the
 * reranked answers of the search once there is a text. Both kinds are built by the same row
 * function and then adjusted, so they share their tile, actions and way of opening. Opening goes
 * through one function that also moves the focus.
 */
import type { SearchHit } from "@torvel/contracts/mirror/search-results";
import { fieldTypeDisplayLabel } from "../../creator/field-types.ts";
import { displayNameOf, KIND_META, qnameOf, type ComponentRef } from "../../creator/kinds.ts";
import { componentMenu, openComponent } from "../../explorer/component-menu.tsx";
import { KindTile } from "../../kit/kind-icon.tsx";
import { fileKey } from "../../navigation/navigation.ts";
import { useRpcQuery } from "../../rpc/query.ts";
import { relativeAgeLabel } from "../../text/ages.ts";
import { focusOpenedComponent } from "../focus-opened.ts";
import { rerankComponents } from "../ranking.ts";
import { useRecentComponents } from "../recent.ts";
import type { PaletteAction, PaletteRow, PaletteSource } from "../row.ts";

const MOST_HITS = 30;
const MOST_RECENT = 7;

export const componentSource: PaletteSource = {
  id: "components",
  order: 10,
  useRows({ mode, text }, workspaceId) {
    const recent = useRecentComponents(workspaceId);
    // Without a workspace this is false, so the empty id passed below only satisfies the
    // parameter's type.
    const searching = workspaceId !== null && mode !== "commands" && text !== "";
    const { data, loading, error, refetch } = useRpcQuery(
      "mirror.search",
      { workspaceId: workspaceId ?? "", query: text, limit: MOST_HITS },
      { enabled: searching },
    );
    // Stands after the hooks, which have to be called on every render whatever the mode.
    if (mode === "commands" || workspaceId === null) return { rows: [] };
    // Only an empty text gets here, since the mode and the workspace are settled above.
    if (!searching) {
      return {
        rows: recent.slice(0, MOST_RECENT).map(({ ref, at }) => ({
          ...componentRow(ref, "r"),
          group: "Recent",
          meta: relativeAgeLabel(at),
        })),
      };
    }
    // An error empties the rows, so that hits from before don't stand beside its message.
    return {
      rows: error ? [] : rerankComponents(text, data ?? []).map(hitRow),
      loading,
      error: error ? error.message : null,
      retry: refetch,
    };
  },
};

function hitRow({ ref, title, subtitle = "" }: SearchHit): PaletteRow {
  // The prefix keeps a found row's id apart from the recent row of the same component, whose id
  // starts with "r".
  const row = componentRow(ref, "c");
  // A field's form is in the subtitle, so that names stand below names.
  if (ref.kind === "field") return { ...row, text: title, subtitle: fieldSubtitle(ref, subtitle) };
  return subtitle === "" ? row : { ...row, subtitle };
}

/** "Orders · Single Line". What the index calls a picklist may be several types, so it isn't named. */
function fieldSubtitle({ parent }: ComponentRef, subtitle: string): string {
  // "Orders · Single Line" splits into the form "Orders" and the type "Single Line"; an empty
  // subtitle leaves both empty.
  const [form = "", type = ""] = subtitle.split(" · ");
  const known = type !== "" && type !== "picklist";
  // The parent from the reference wins over the form in the subtitle. The filter drops an empty
  // form and an unnamed type, so "Orders · picklist" becomes just "Orders" and no separator is
  // left dangling.
  return [parent ?? form, known && fieldTypeDisplayLabel({ type })].filter(Boolean).join(" · ");
}

function componentRow(ref: ComponentRef, prefix: "c" | "r"): PaletteRow {
  const actions = componentActions(ref);
  return {
    id: `${prefix}:${fileKey(ref)}`,
    group: "Components",
    kind: "component",
    text: displayNameOf(ref),
    mono: true,
    subtitle: KIND_META[ref.kind].label,
    tile: <KindTile key={qnameOf(ref)} kind={ref.kind} />,
    run: () => goTo(ref),
    actions,
  };
}

/** The same as in every list of components; opening also takes the reader to the code. */
export function componentActions(ref: ComponentRef): PaletteAction[] {
  // Separators and entries whose label isn't plain text are left out, because an action's title
  // has to be a string. The "open" entry gets the row's own way of opening; the others keep their
  // handler.
  return componentMenu(ref).flatMap((entry) =>
    entry === "separator" || typeof entry.label !== "string"
      ? []
      : [
          {
            id: entry.id,
            title: entry.label,
            icon: entry.icon,
            ...(entry.shortcut && { hint: entry.shortcut }),
            run: entry.id === "open" ? () => goTo(ref) : entry.onSelect,
          },
        ],
  );
}

function goTo(ref: ComponentRef): void {
  // The component is opened first, as the focus is meant for what has just been opened.
  openComponent(ref);
  focusOpenedComponent();
}
