/** How keys move through the rows of a tree. */
export interface ListRow {
  node: { id: string };
  /** 0 for the rows at the top. */
  depth: number;
  parentId: string | null;
  expandable: boolean;
  expanded: boolean;
  /** Its place among its siblings, from 1, and their number. */
  place: number;
  siblings: number;
}

export interface TreeMove {
  cursor: string | null;
  /** The cursor's row opens or closes in place of a step. */
  expand?: boolean;
}

type Row = Pick<ListRow, "node" | "expandable" | "expanded" | "parentId">;

/** Null for a key that doesn't move. A cursor that is not among the rows counts as the first row. */
export function moveTreeCursor(
  rows: readonly Row[],
  cursor: string | null,
  key: string,
  pageSize: number,
): TreeMove | null {
  const at = Math.max(
    rows.findIndex(({ node }) => node.id === cursor),
    0,
  );
  const row = rows[at];
  const to = (index: number): TreeMove => {
    const held = Math.min(Math.max(index, 0), rows.length - 1);
    return { cursor: rows[held]?.node.id ?? null };
  };
  switch (key) {
    case "ArrowDown":
      return to(cursor === null ? 0 : at + 1);
    case "ArrowUp":
      return to(at - 1);
    case "Home":
      return to(0);
    case "End":
      return to(rows.length - 1);
    case "PageDown":
      return to(at + pageSize);
    case "PageUp":
      return to(at - pageSize);
    case "ArrowRight":
      if (!row?.expandable) return to(at);
      return row.expanded ? to(at + 1) : { cursor: row.node.id, expand: true };
    case "ArrowLeft":
      if (row?.expandable && row.expanded) return { cursor: row.node.id, expand: false };
      return { cursor: row?.parentId ?? row?.node.id ?? null };
    default:
      return null;
  }
}

const USUAL_HEIGHT = 280;

/** How many rows Page Down goes on: one less than fit, so that the last row seen stays in view. */
export function treePageSize(height: number, rowHeight: number): number {
  return Math.max(1, Math.floor((height || USUAL_HEIGHT) / rowHeight) - 1);
}
