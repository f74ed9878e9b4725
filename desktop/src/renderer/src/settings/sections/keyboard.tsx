/*
 * Lists the commands that have keys, grouped and filtered, and lets each be given other keys. Rows
 * are built from the default keys and the overrides in the settings. A click on a row's keys puts
 * a recorder in their place; what it takes goes up through the row to `save`, which patches that
 * one command. The list changes when the kept settings reach the store.
 */
import { Keyboard as KeyboardIcon, RotateCcw, X } from "lucide-react";
import { useEffect, useRef, useState, type KeyboardEvent } from "react";
import { wordsOf } from "../../explorer/tree-model.ts";
import { Kbd } from "../../kit/button.tsx";
import { useOverlay } from "../../kit/hooks.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import { SearchInput } from "../../kit/layout.tsx";
import { NoticeBanner } from "../../kit/messages.tsx";
import { chordText, formatChord, isMacWindow } from "../../navigation/chords.ts";
import { COMMAND_GROUPS, commandNamed, defaultKeys } from "../../navigation/commands.ts";
import { useSettingsEditor } from "../editor.ts";
import type { SettingsSection } from "../section.ts";
import { shortcutRows, type ShortcutRow } from "../shortcut-rows.ts";
import "./keyboard.css";

export const keyboardSection: SettingsSection = {
  id: "keyboard",
  order: 20,
  label: "Keyboard",
  description: "Every command that has keys. Press a shortcut to give it others.",
  group: "Application",
  icon: KeyboardIcon,
  resets: ["shortcuts"],
  Body: Keyboard,
};

function Keyboard() {
  const { settings, patch, error } = useSettingsEditor();
  const [filter, setFilter] = useState("");
  // The command whose keys are being recorded. One value for the whole list means that starting on
  // one row ends the recording on another.
  const [recording, setRecording] = useState<string | null>(null);
  if (!settings) return null;
  const rows = shortcutRows(defaultKeys(), settings.shortcuts, commandNamed);
  const words = wordsOf(filter);
  // A row must contain every word, in any order and in its label or its keys. Without words all
  // rows pass.
  const shown = rows.filter((row) => words.every((word) => searchText(row).includes(word)));
  // The recorder closes before the answer is in, so a refused change shows in the banner while the
  // row still has its earlier keys.
  const save = (command: string, keys: string | null) => {
    setRecording(null);
    void patch({ shortcuts: { [command]: keys } });
  };
  return (
    <>
      {error !== null && <NoticeBanner tone="danger">{error}</NoticeBanner>}
      <SearchInput
        value={filter}
        onValueChange={setFilter}
        placeholder="Search by command or keys"
        aria-label="Search shortcuts"
        testId="shortcut-filter"
      />
      {COMMAND_GROUPS.map((group) => {
        const members = shown.filter((row) => row.group === group);
        if (members.length === 0) return null;
        // The rival is sought in `rows`, not in `shown`: a clash must be reported even when the
        // filter hides the other command.
        return (
          <section key={group} className="shortcut-group">
            <h3>{group}</h3>
            <ul>
              {members.map((row) => (
                <ShortcutLine
                  key={row.command}
                  row={row}
                  rival={rivalOf(row, rows)}
                  recording={recording === row.command}
                  onRecord={() => setRecording(row.command)}
                  onCancel={() => setRecording(null)}
                  onKeys={(keys) => save(row.command, keys)}
                />
              ))}
            </ul>
          </section>
        );
      })}
      {shown.length === 0 && <p className="shortcut-none">No shortcut matches “{filter}”.</p>}
    </>
  );
}

function searchText({ label, keys }: ShortcutRow): string {
  // Holds the keys both as stored and as displayed, so either spelling finds the row. Everything
  // is in lower case, so the words compared with it must be too.
  return `${label} ${keys} ${formatChord(keys, isMacWindow())}`.toLowerCase();
}

/** Another command with the same keys: only one of the two can run. */
function rivalOf(row: ShortcutRow, rows: readonly ShortcutRow[]): string | undefined {
  // Commands without keys would otherwise all count as rivals of each other.
  if (row.keys.trim() === "") return undefined;
  const same = (keys: string) => keys.toLowerCase() === row.keys.toLowerCase();
  // Compares by identity, so `row` must be an element of `rows` or it would be named as its own
  // rival. With several rivals the first one is named.
  return rows.find((other) => other !== row && same(other.keys))?.label;
}

interface ShortcutLineProps {
  row: ShortcutRow;
  rival: string | undefined;
  recording: boolean;
  onRecord: () => void;
  onCancel: () => void;
  /** Null gives the command back its own keys, an empty text takes all away. */
  onKeys: (keys: string | null) => void;
}

function ShortcutLine({ row, rival, recording, onRecord, onCancel, onKeys }: ShortcutLineProps) {
  const { command, label, keys, overridden, defaultKeys: usual } = row;
  const button = useRef<HTMLButtonElement>(null);
  // Whether the line was recording when the effect last ran. A ref, since changing it mustn't
  // cause another render.
  const recorded = useRef(false);
  useEffect(() => {
    // Whoever pressed the keys goes on from where they were.
    if (recorded.current && document.activeElement === document.body) button.current?.focus();
    // Must come after the check above, which needs the earlier value: focus returns only on the
    // step from recording to not recording. By then the focused recorder is gone and focus has
    // fallen to the body; if the user has clicked into another field, it stays there.
    recorded.current = recording;
  }, [recording]);
  return (
    <li className="shortcut-line" data-testid={`shortcut-${command}`} data-overridden={overridden}>
      <span className="shortcut-label cut">
        {label}
        {rival && <span className="shortcut-rival">Same keys as “{rival}”</span>}
      </span>
      {!recording && overridden && (
        <IconButton
          size="xs"
          label={`Back to ${formatChord(usual, isMacWindow())}`}
          icon={<RotateCcw size={13} aria-hidden />}
          onClick={() => onKeys(null)}
        />
      )}
      {!recording && keys.trim() !== "" && (
        <IconButton
          size="xs"
          className="shortcut-remove"
          label="Remove the shortcut"
          icon={<X size={13} aria-hidden />}
          onClick={() => onKeys("")}
        />
      )}
      {recording ? (
        <Recorder onKeys={onKeys} onCancel={onCancel} />
      ) : (
        <button
          ref={button}
          type="button"
          className="shortcut-keys"
          aria-label={`Change the shortcut of ${label}`}
          onClick={onRecord}
        >
          {keys.trim() === "" ? <span className="shortcut-empty">None</span> : <Kbd>{keys}</Kbd>}
        </button>
      )}
    </li>
  );
}

/**
 * Here `onKeys` takes no null: a recorder delivers real keys, while going back to the default and
 * removing the shortcut belong to the line's own buttons.
 */
interface RecorderProps {
  onKeys: (keys: string) => void;
  onCancel: () => void;
}

/** Takes the next press that can be a shortcut. */
function Recorder({ onKeys, onCancel }: RecorderProps) {
  const [hint, setHint] = useState("Press the keys…");
  useOverlay(true);
  const onKeyDown = (event: KeyboardEvent) => {
    // Holds for every press, Tab included, so that neither the browser nor a handler further up in
    // React acts on keys that are meant to be recorded.
    event.preventDefault();
    event.stopPropagation();
    // Checked before the chord is read, so Escape cancels even with a modifier held and can't be
    // part of a shortcut.
    if (event.key === "Escape") return onCancel();
    const keys = chordText(event.nativeEvent, isMacWindow());
    // This press gives no chord; the recorder goes on listening.
    if (keys === null) return undefined;
    // Matches a single character, alone or with Shift: "K" and "Shift+K" are turned down, as
    // typing produces them, while "Ctrl+K" and "F5" pass. The recorder stays open with the hint.
    if (/^(?:Shift\+)?[^+]$/.test(keys)) return setHint("Add Ctrl, Alt or ⌘");
    return onKeys(keys);
  };
  // The ref focuses the button as soon as it is mounted, as it hears keys only while focused. For
  // the same reason losing focus cancels the recording.
  return (
    <button
      ref={(element) => element?.focus()}
      type="button"
      className="shortcut-keys"
      data-recording
      aria-live="polite"
      onKeyDown={onKeyDown}
      onBlur={onCancel}
    >
      {hint}
    </button>
  );
}
