/**
 * The menu bar, which only macOS has. Its commands go to the window, whose own key map handles the
 * shortcuts; the menu only shows them.
 */
import type { EventTopics } from "@torvel/contracts/event-topics";
import type { ServiceContext } from "./service-context.ts";

/**
 * The shapes share no common tag, so a reader tells them apart by the key that is present: `type`,
 * `role`, `submenu` or `click`. Menus nest, because a submenu holds the same type again.
 */
export type MenuItem =
  | { type: "separator" }
  /** An entry or a whole menu that the system provides. */
  | { role: string }
  | { label: string; submenu: MenuItem[] }
  | { label: string; shortcut?: string; click(): void };

type Send = (command: string, args?: unknown) => void;

const SEPARATOR: MenuItem = { type: "separator" };

export function installAppMenu(
  ctx: ServiceContext,
  system: NodeJS.Platform = process.platform,
): void {
  // A click changes nothing here. It becomes a `shell.command` event on the bus, and the source
  // "menu" lets a listener tell it from the same command sent another way.
  const send: Send = (command, args) => {
    const event: EventTopics["shell.command"] = { command, args, source: "menu" };
    ctx.bus.emit("shell.command", event);
  };
  // Where the template is null, `setMenu` is not called at all, so the platform keeps whatever
  // menu it has.
  const template = appMenuTemplate(system, { send, dev: !ctx.flags.packaged });
  if (template) ctx.platform.desktop.setMenu(template);
}

/** Null where the application has no menu. */
export function appMenuTemplate(
  system: NodeJS.Platform,
  { send, dev }: { send: Send; dev: boolean },
): MenuItem[] | null {
  if (system !== "darwin") return null;
  // An entry without a shortcut has no `shortcut` key, rather than one set to undefined. "Undo
  // Last Push", for example, has just a label and a click.
  const item = (label: string, command: string, shortcut?: string, args?: unknown): MenuItem => ({
    label,
    ...(shortcut === undefined ? {} : { shortcut }),
    click: () => send(command, args),
  });
  // A separator goes before each group but the first: groups [a] and [b, c] give a, separator, b,
  // c. An empty group further on would still bring its separator, so a caller with nothing to show
  // must leave the whole group out.
  const menu = (label: string, ...groups: MenuItem[][]): MenuItem => ({
    label,
    submenu: groups.flatMap((group, index) => (index === 0 ? group : [SEPARATOR, ...group])),
  });
  // This is an item with its own submenu. In the View menu it is wrapped twice, once as the one
  // item of a group and once as the one group to spread, so that a packaged build adds neither the
  // item nor a separator.
  const developer = {
    label: "Developer",
    submenu: [{ role: "reload" }, { role: "toggleDevTools" }],
  };

  // The order matters: macOS takes the first menu as the application's own.
  return [
    menu(
      "Torvel",
      [{ role: "about" }],
      [
        item("Settings…", "ui.openSettings", "Command+,"),
        item("AI providers…", "ui.openSettings", undefined, { section: "providers" }),
      ],
      [{ role: "services" }],
      [{ role: "hide" }, { role: "hideOthers" }, { role: "unhide" }],
      [{ role: "quit" }],
    ),
    menu(
      "File",
      [
        item("New Feature", "ui.newFeature", "Command+N"),
        item("Quick Open…", "ui.quickOpen", "Command+P"),
        item("Search All Code…", "ui.searchMirror", "Command+Shift+F"),
      ],
      [item("Push", "push.run", "Command+Shift+P"), item("Undo Last Push", "push.undo")],
      [item("Push History", "ui.openDeploys")],
      [{ role: "close" }],
    ),
    { role: "editMenu" },
    menu(
      "View",
      [item("Command Palette…", "palette.toggle", "Command+K")],
      [
        item("Toggle Sidebar", "ui.toggleSidebar", "Command+B"),
        item("Toggle Right Panel", "ui.toggleRightPanel", "Command+Alt+B"),
        item("Maximize Right Panel", "ui.maximizeRightPanel", "Command+Shift+Enter"),
      ],
      [
        item("App Explorer", "ui.openExplorer", "Command+E"),
        item("Plan", "ui.openPlan"),
        item("Changes", "ui.openChanges", "Command+Shift+D"),
        item("Creator", "ui.openCreator", "Command+Shift+B"),
        item("Activity", "ui.openActivity"),
      ],
      [
        item("Focus Composer", "ui.focusComposer", "Command+L"),
        item("Keyboard Shortcuts", "shortcuts.toggle", "Command+/"),
      ],
      [{ role: "togglefullscreen" }],
      ...(dev ? [[developer]] : []),
    ),
    { role: "windowMenu" },
    menu(
      "Help",
      [item("Keyboard Shortcuts", "shortcuts.toggle")],
      [
        item("Report a Problem…", "ui.openSettings", undefined, {
          section: "privacy",
          action: "diagnostics",
        }),
      ],
    ),
  ];
}
