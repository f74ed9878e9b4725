/*
 * Describes the navigator that shows the references view; it names no command.
 */
import { Network } from "lucide-react";
import { ReferencesView } from "../../explorer/references-view.tsx";
import type { Navigator } from "../views.ts";

export const referencesNavigator: Navigator = {
  id: "refs",
  order: 30,
  label: "References",
  icon: Network,
  View: ReferencesView,
};
