/**
 * Shortcut texts such as "Mod+Shift+P", or "Mod+K Mod+S" for two presses one after the other: how they
 * are read, shown, and matched against what is pressed.
 */

export interface Chord {
  meta: boolean;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  /** As key events name it, letters in lower case. */
  key: string;
}

/** One line of the default key table. */
export interface KeyDefault {
  command: string;
  keys: string;
  args?: unknown;
  when?: () => boolean;
  guard?: (event: KeyboardEvent) => boolean;
}

export interface KeyBinding extends KeyDefault {
  chords: readonly Chord[];
}

export type Resolution = { binding: KeyBinding } | "pending" | "none";

export const SEQUENCE_MS = 1200;

type Modifier = Exclude<keyof Chord, "key">;
const MODIFIERS: Record<string, Modifier> = {
  cmd: "meta",
  command: "meta",
  meta: "meta",
  super: "meta",
  ctrl: "ctrl",
  control: "ctrl",
  alt: "alt",
  option: "alt",
  opt: "alt",
  shift: "shift",
};
const PLATFORM_MODIFIER = new Set(["mod", "cmdorctrl", "commandorcontrol"]);
const KEY_NAMES: Record<string, string> = {
  esc: "escape",
  return: "enter",
  space: " ",
  up: "arrowup",
  down: "arrowdown",
  left: "arrowleft",
  right: "arrowright",
  del: "delete",
  plus: "+",
};

export function parseChord(text: string, isMac: boolean): Chord {
  const chord: Chord = { meta: false, ctrl: false, alt: false, shift: false, key: "" };
  const endsInPlus = text.endsWith("++") || text === "+";
  const parts = (endsInPlus ? text.slice(0, -1) : text).split("+").filter((part) => part !== "");
  for (const part of parts.map((each) => each.trim().toLowerCase())) {
    const modifier = PLATFORM_MODIFIER.has(part) ? (isMac ? "meta" : "ctrl") : MODIFIERS[part];
    if (modifier) chord[modifier] = true;
    else chord.key = KEY_NAMES[part] ?? part;
  }
  if (endsInPlus) chord.key = "+";
  return chord;
}

/** The presses of a shortcut's text, each as its own text. */
export function stepsOf(keys: string): string[] {
  return keys.split(/\s+/).filter((step) => step !== "");
}

/** A command that the user gave other keys has those alone; with empty keys it has none. */
export function buildKeyBindings(
  defaults: readonly KeyDefault[],
  overrides: Readonly<Record<string, string>>,
  isMac: boolean,
): KeyBinding[] {
  const replaced = new Set<string>();
  return defaults.flatMap((entry) => {
    const own = Object.hasOwn(overrides, entry.command) ? overrides[entry.command] : undefined;
    if (own !== undefined) {
      if (replaced.has(entry.command)) return [];
      replaced.add(entry.command);
      if (own.trim() === "") return [];
    }
    const keys = own ?? entry.keys;
    return [{ ...entry, keys, chords: stepsOf(keys).map((step) => parseChord(step, isMac)) }];
  });
}

/**
 * Keys that edit text stay the text field's own. Without Mod or Alt a press is typing; with them,
 * these are the usual editing commands and moves.
 */
const EDITING_KEYS = new Set(["a", "c", "v", "x", "y", "z", "backspace", "delete", "home", "end"]);

function allowedInTextFields({ meta, ctrl, alt, key }: Chord): boolean {
  if (/^f\d{1,2}$/.test(key)) return true;
  if (!meta && !ctrl) return false;
  return alt || !(EDITING_KEYS.has(key) || key.startsWith("arrow"));
}

const BARE_MODIFIERS = new Set(["meta", "control", "alt", "shift", "altgraph"]);

/**
 * What a press means. A first press of a sequence is remembered for 1.2 s; while shortcuts are blocked
 * nothing is.
 */
export function createChordResolver(
  bindings: () => readonly KeyBinding[],
  { timeoutMs = SEQUENCE_MS, blocked = (): boolean => false, now = () => performance.now() } = {},
): (event: KeyboardEvent) => Resolution {
  let first: { event: KeyboardEvent; at: number } | null = null;

  return (event) => {
    const started = first && now() - first.at <= timeoutMs ? first.event : null;
    if (!blocked() && BARE_MODIFIERS.has(event.key.toLowerCase())) return "none";
    first = null;
    if (blocked()) return "none";

    const inText = isTextField(event.target);
    const runsOn = (binding: KeyBinding, presses: KeyboardEvent[]) =>
      binding.chords.length === presses.length &&
      binding.chords.every((chord, at) => matches(chord, presses[at])) &&
      (!inText || (presses.length === 1 && binding.chords.every(allowedInTextFields))) &&
      (binding.guard?.(event) ?? true) &&
      (binding.when?.() ?? true);
    const sequence = started && bindings().find((each) => runsOn(each, [started, event]));
    const binding = sequence || bindings().find((each) => runsOn(each, [event]));
    if (binding) return { binding };

    const begins = bindings().some(
      ({ chords, when }) =>
        chords.length === 2 && chords[0] && matches(chords[0], event) && (when?.() ?? true),
    );
    if (inText || !begins) return "none";
    first = { event, at: now() };
    return "pending";
  };
}

function matches(chord: Chord, event: KeyboardEvent | undefined): boolean {
  return (
    event !== undefined &&
    chord.meta === event.metaKey &&
    chord.ctrl === event.ctrlKey &&
    chord.alt === event.altKey &&
    // A shifted sign, such as "?" or "+", brings its Shift along.
    (chord.shift === event.shiftKey || (event.shiftKey && /^[^a-z0-9\s]$/.test(chord.key))) &&
    chord.key === pressedKey(event)
  );
}

/**
 * The key's name. Where a layout has no Latin letters, or Alt makes another sign of the key, the key's
 * place on the keyboard tells it.
 */
function pressedKey(event: KeyboardEvent): string {
  const key = event.key.toLowerCase();
  if (key.length > 1 || (/^[ -~]$/.test(key) && !event.altKey)) return key;
  return /^(?:Key|Digit)(.)$/.exec(event.code)?.[1]?.toLowerCase() ?? key;
}

/** The press as a shortcut's text, such as "Mod+Shift+P"; null for a modifier alone. */
export function chordText(event: KeyboardEvent, isMac: boolean): string | null {
  if (BARE_MODIFIERS.has(event.key.toLowerCase())) return null;
  const key = pressedKey(event);
  const parts = [
    (isMac ? event.metaKey : event.ctrlKey) && "Mod",
    isMac ? event.ctrlKey && "Ctrl" : event.metaKey && "Meta",
    event.altKey && "Alt",
    event.shiftKey && "Shift",
    key === " " ? "Space" : key.replace(/^./, (first) => first.toUpperCase()),
  ];
  return parts.filter(Boolean).join("+");
}

export function isTextField(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  if (target.isContentEditable || target instanceof HTMLTextAreaElement) return true;
  const pressable = ["button", "checkbox", "radio", "range", "submit", "file", "color"];
  return target instanceof HTMLInputElement && !pressable.includes(target.type);
}

const MAC_SIGNS: Record<string, string> = {
  arrowup: "↑",
  arrowdown: "↓",
  arrowleft: "←",
  arrowright: "→",
  enter: "↩",
  backspace: "⌫",
  delete: "⌦",
  escape: "Esc",
  tab: "⇥",
  " ": "Space",
};
const KEY_WORDS: Record<string, string> = {
  ...MAC_SIGNS,
  enter: "Enter",
  backspace: "Backspace",
  delete: "Delete",
  tab: "Tab",
};

/** One press as its platform writes it: "⇧⌘P" on macOS, "Ctrl+Shift+P" elsewhere. */
export function formatChord(step: string, isMac: boolean): string {
  const { meta, ctrl, alt, shift, key } = parseChord(step, isMac);
  const named = (isMac ? MAC_SIGNS : KEY_WORDS)[key];
  const word =
    named ?? (key.length === 1 ? key.toUpperCase() : key.replace(/^./, (c) => c.toUpperCase()));
  if (isMac)
    return `${ctrl ? "⌃" : ""}${alt ? "⌥" : ""}${shift ? "⇧" : ""}${meta ? "⌘" : ""}${word}`;
  const parts = [meta && "Meta", ctrl && "Ctrl", alt && "Alt", shift && "Shift", word];
  return parts.filter(Boolean).join("+");
}

export function isMacWindow(): boolean {
  return document.documentElement.dataset["platform"] === "darwin";
}
