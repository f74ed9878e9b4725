/**
 * What the palette's shell and its loaded module share: who had the focus, what was typed, and the mode
 * that the caller asked for. Whether it is open is the navigation store's to say.
 */
import { create } from "zustand";
import { useNavigation } from "../navigation/navigation.ts";

export type PaletteMode = "all" | "components" | "commands";

interface PaletteStore {
  /** Gets the focus back when the palette closes. */
  opener: HTMLElement | null;
  /** The text typed so far. */
  text: string;
  forcedMode: PaletteMode | null;
  open: (mode?: PaletteMode) => void;
  /** Leaves the forced mode too. */
  reset: () => void;
  /** The focus goes back to where it came from, unless `leave` is set. */
  close: (options?: { leaveFocus?: boolean }) => void;
}

export const paletteStore = create<PaletteStore>((set, get) => ({
  opener: null,
  text: "",
  forcedMode: null,
  open(mode) {
    const { paletteOpen, setPaletteOpen } = useNavigation.getState();
    const focused = document.activeElement;
    set({
      text: "",
      forcedMode: mode ?? null,
      ...(!paletteOpen && { opener: focused instanceof HTMLElement ? focused : null }),
    });
    setPaletteOpen(true);
  },
  reset: () => set({ text: "", forcedMode: null }),
  close({ leaveFocus = false } = {}) {
    const { opener, reset } = get();
    useNavigation.getState().setPaletteOpen(false);
    reset();
    set({ opener: null });
    if (!leaveFocus && opener?.isConnected) opener.focus();
  },
}));

export interface PaletteQuery {
  mode: PaletteMode;
  /** Trimmed, without the sign that chose the mode. */
  text: string;
}

/** A leading ">" asks for commands, as in every editor. */
export function readQuery(text: string, forcedMode: PaletteMode | null): PaletteQuery {
  if (forcedMode) return { mode: forcedMode, text: text.trim() };
  const commands = /^\s*>(.*)$/s.exec(text);
  return commands
    ? { mode: "commands", text: (commands[1] ?? "").trim() }
    : { mode: "all", text: text.trim() };
}
