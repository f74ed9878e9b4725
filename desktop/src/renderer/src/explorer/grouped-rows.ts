/** Rows of lists that group lines of code by the component they stand in. */
import { displayNameOf, parseQname, type ComponentRef } from "../creator/kinds.ts";
import type { ListRow } from "./tree-keys.ts";

/** In pixels, whatever the density: a heading is also where one group ends and the next begins. */
export const HEADING_HEIGHT = 32;
export const LINE_HEIGHT = 24;

interface GroupedLine {
  qname: string;
  line: number;
}

export type GroupedNode<Line> =
  | { kind: "heading"; id: string; ref: ComponentRef | null; name: string; count: number }
  | { kind: "line"; id: string; ref: ComponentRef | null; line: Line };

export interface GroupedRow<Line> extends ListRow {
  node: GroupedNode<Line>;
}

/** Groups stand in the order of their first lines. `closed` names the components that hide theirs. */
export function groupedRows<Line extends GroupedLine>(
  lines: readonly Line[],
  closed: ReadonlySet<string>,
): GroupedRow<Line>[] {
  const groups = [...Map.groupBy(lines, ({ qname }) => qname)];
  return groups.flatMap(([qname, members], index): GroupedRow<Line>[] => {
    const ref = parseQname(qname);
    const expanded = !closed.has(qname);
    const heading: GroupedRow<Line> = {
      node: {
        kind: "heading",
        id: qname,
        ref,
        name: ref ? displayNameOf(ref) : qname,
        count: members.length,
      },
      depth: 0,
      parentId: null,
      expandable: true,
      expanded,
      place: index + 1,
      siblings: groups.length,
    };
    if (!expanded) return [heading];
    return [
      heading,
      ...members.map((line, place) => ({
        node: { kind: "line" as const, id: `${qname} ${place}`, ref, line },
        depth: 1,
        parentId: qname,
        expandable: false,
        expanded: false,
        place: place + 1,
        siblings: members.length,
      })),
    ];
  });
}

export function groupedRowHeight({ node }: GroupedRow<unknown>): number {
  return node.kind === "heading" ? HEADING_HEIGHT : LINE_HEIGHT;
}

export function withToggled(closed: ReadonlySet<string>, id: string, open: boolean): Set<string> {
  const next = new Set(closed);
  if (open) next.delete(id);
  else next.add(id);
  return next;
}
