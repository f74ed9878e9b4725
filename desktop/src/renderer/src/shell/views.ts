/**
 * Where screens plug in. Each folder holds one file for each record; the build gathers them, so that a
 * new view is a new file.
 */
import type { ComponentRef } from "@torvel/creator-core/components/qualified-names";
import type { LucideIcon } from "lucide-react";
import type { ComponentType } from "react";
import { gather, type Gathered } from "../gather.ts";
import type { ExplorerMode } from "../navigation/explorer-place.ts";
import type { RightTab } from "../navigation/navigation.ts";
import type { Route, RouteName } from "../navigation/routes.ts";

/** `views/`: what the centre shows for a route, and `setup` before the window is set up. */
export interface CentreView extends Gathered {
  id: Exclude<RouteName, "explorer"> | "setup";
  View: ComponentType<{ route: Route; workspaceId: string | null }>;
}

/** `navigators/`: the left column of the editor layout, one for each mode of the explorer. */
export interface Navigator extends Gathered {
  id: ExplorerMode;
  label: string;
  icon: LucideIcon;
  /** The command that opens it, whose shortcut its button teaches. */
  command?: string;
  View: ComponentType<{ workspaceId: string }>;
}

/** `panes/`: the tabs of the right-hand pane; `file` is also the middle of the editor layout. */
export interface Pane extends Gathered {
  id: RightTab;
  label: string;
  icon: LucideIcon;
  View: ComponentType<{ workspaceId: string; fileRef: ComponentRef | null }>;
}

/** `sidebar-sections/`: what the sidebar shows between its head and its foot. */
export interface SidebarSection extends Gathered {
  View: ComponentType<{ workspaceId: string | null }>;
}

export const CENTRE_VIEWS = gather<CentreView>(import.meta.glob("./views/*.tsx", { eager: true }));
export const NAVIGATORS = gather<Navigator>(
  import.meta.glob("./navigators/*.tsx", { eager: true }),
);
export const PANES = gather<Pane>(import.meta.glob("./panes/*.tsx", { eager: true }));
export const SIDEBAR_SECTIONS = gather<SidebarSection>(
  import.meta.glob("./sidebar-sections/*.tsx", { eager: true }),
);

export function centreViewOf(id: CentreView["id"]): CentreView | undefined {
  return CENTRE_VIEWS.find((view) => view.id === id);
}
