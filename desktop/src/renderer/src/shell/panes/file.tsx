/*
 * Describes the pane that shows the code viewer under the `file` tab.
 */
import { FileCode } from "lucide-react";
import { CodeViewer } from "../../viewer/code-viewer.tsx";
import type { Pane } from "../views.ts";

export const filePane: Pane = {
  id: "file",
  order: 10,
  label: "Code",
  icon: FileCode,
  View: CodeViewer,
};
