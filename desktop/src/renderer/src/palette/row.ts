/** The records that palette sources hand over. */
import type { ReactNode } from "react";
import { gather, type Gathered } from "../gather.ts";
import type { PaletteQuery } from "./store.ts";

export interface PaletteAction {
  id: string;
  title: string;
  icon: ReactNode;
  hint?: string;
  run: () => unknown;
}

export interface PaletteRow {
  id: string;
  /** The heading it stands under. */
  group: string;
  kind: "component" | "suggestion" | "command";
  text: string;
  /** The text is a name of code. */
  mono?: boolean;
  subtitle?: string;
  /** Such as an age. */
  meta?: string;
  /** A shortcut that does the same. */
  hint?: string | undefined;
  tile: ReactNode;
  run: () => unknown;
  /** Further things to do with it; the first is what the row itself does. */
  actions?: readonly PaletteAction[];
}

export interface SourceRows {
  rows: readonly PaletteRow[];
  /** The rows are those of an older text. */
  loading?: boolean;
  error?: string | null;
  retry?: () => void;
}

export interface PaletteSource extends Gathered {
  useRows: (query: PaletteQuery, workspaceId: string | null) => SourceRows;
}

export const PALETTE_SOURCES = gather<PaletteSource>(
  import.meta.glob("./sources/*.tsx", { eager: true }),
);
