/*
 * Offers the import of a .ds file as a command, which merely opens the dialog.
 */
import { useImportDialog } from "../../setup/import-dialog.tsx";
import type { Command } from "../commands.ts";

export const importCommand: Command = {
  id: "ui.importDs",
  order: 400,
  title: "Import a .ds file",
  group: "Application",
  run: () => useImportDialog.setState({ open: true }),
};
