/** The window's one key handler. */
import { useEffect } from "react";
import { useAppState } from "../state/app-state.ts";
import { buildKeyBindings, createChordResolver, isMacWindow } from "./chords.ts";
import { commandNamed, defaultKeys } from "./commands.ts";
import { useNavigation } from "./navigation.ts";

/**
 * Reads the store at the moment of the call, so the resolver sees overlays opened since the effect
 * ran, and opening one doesn't bind the keys anew.
 */
function shortcutsBlocked(): boolean {
  const { paletteOpen, overlays } = useNavigation.getState();
  return paletteOpen || overlays > 0;
}

export function useShortcutKeys(): void {
  const overrides = useAppState(({ settings }) => settings?.shortcuts);
  // Changed overrides replace the bindings, the resolver and the listener together; the cleanup
  // keeps a second listener from answering the same key.
  useEffect(() => {
    const bindings = buildKeyBindings(defaultKeys(), overrides ?? {}, isMacWindow());
    const resolve = createChordResolver(() => bindings, { blocked: shortcutsBlocked });
    const onKeyDown = (event: KeyboardEvent) => {
      // A key that a component has already handled, or that belongs to an unfinished composition,
      // is left alone.
      if (event.defaultPrevented || event.isComposing) return;
      const found = resolve(event);
      if (found === "pending") return event.preventDefault();
      if (found === "none") return;
      const command = commandNamed(found.binding.command);
      // Leaving before `preventDefault` lets the key keep its ordinary effect while the command is
      // disabled.
      if (!command || command.enabled?.() === false) return;
      event.preventDefault();
      event.stopPropagation();
      command.run(found.binding.args);
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [overrides]);
}

/** The shortcut a command answers to now, for buttons and menus; undefined when it has none. */
export function useShortcutOf(commandId: string): string | undefined {
  return useAppState(({ settings }) => shortcutOf(commandId, settings?.shortcuts));
}

/** The same for lists of commands; `overrides` are the user's own keys. */
export function shortcutOf(
  commandId: string,
  overrides: Readonly<Record<string, string>> = {},
): string | undefined {
  const own = overrides[commandId];
  // A blank override such as "" or " " means no shortcut at all; it doesn't fall back to the
  // default.
  if (own !== undefined) return own.trim() === "" ? undefined : own;
  const [first] = commandNamed(commandId)?.keys ?? [];
  return typeof first === "string" ? first : first?.keys;
}
