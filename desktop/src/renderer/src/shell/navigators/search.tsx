/*
 * Describes the navigator that shows the search view, and names a command for it.
 */
import { Search } from "lucide-react";
import { SearchView } from "../../explorer/search-view.tsx";
import type { Navigator } from "../views.ts";

export const searchNavigator: Navigator = {
  id: "search",
  order: 20,
  label: "Search",
  icon: Search,
  command: "ui.searchMirror",
  View: SearchView,
};
