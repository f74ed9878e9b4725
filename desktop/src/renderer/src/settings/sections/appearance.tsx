/*
 * Describes the appearance section and draws its controls. Values come from the shared settings,
 * and a change goes out as a patch of one key; the controls show it once the kept settings are
 * back in the store. Themes can be picked by click or by arrow key, and the code size moves in
 * steps within fixed bounds, above a sample of coloured code.
 */
import { UI_SCALES, type Settings } from "@torvel/contracts/settings/settings-schema";
import { Minus, Palette, Plus } from "lucide-react";
import type { KeyboardEvent } from "react";
import { Checkbox, SegmentedControl } from "../../kit/choices.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { NoticeBanner } from "../../kit/messages.tsx";
import { useSettingsEditor } from "../editor.ts";
import { SettingRow } from "../rows.tsx";
import type { SettingsSection } from "../section.ts";
import { ThemeTile } from "../theme-tile.tsx";
import "./appearance.css";

export const appearanceSection: SettingsSection = {
  id: "appearance",
  order: 10,
  label: "Appearance",
  description: "How the window looks, and how large its text is.",
  group: "Application",
  icon: Palette,
  resets: ["appearance"],
  Body: Appearance,
};

type AppearanceSettings = Settings["appearance"];

/**
 * The order counts twice: tiles are drawn in it, and the arrow keys walk through it.
 */
const THEMES = [
  { value: "dark", label: "Dark" },
  { value: "light", label: "Light" },
  { value: "system", label: "Like the system" },
] as const;

/**
 * Pixels. The buttons of `CodeSize` stop at both ends, so 10 and 20 can themselves be reached.
 */
const CODE_SIZE = { least: 10, most: 20, step: 0.5 };

function Appearance() {
  const { settings, patch, error } = useSettingsEditor();
  // Until the settings are there, the section draws nothing. The hook stands above this return, as
  // hooks must run on every render.
  if (!settings) return null;
  const { theme, density, uiScale, codeFontSize, codeLigatures, reduceMotion } =
    settings.appearance;
  // Sends just the changed key under `appearance`, not the whole record. The promise can be
  // dropped, because the editor catches a failure and gives it back as `error`, which the banner
  // shows.
  const set = (appearance: Partial<AppearanceSettings>) => void patch({ appearance });
  // `SegmentedControl` is given texts, so the interface size goes in as `String(scale)` and its
  // choice is looked up among `UI_SCALES` again; a text that matches none falls back to 1. Labels
  // are rounded percentages: a scale of 1.1 reads "110%", although 1.1 * 100 isn't exact in
  // floating point.
  return (
    <>
      {error !== null && <NoticeBanner tone="danger">{error}</NoticeBanner>}
      <div
        className="theme-tiles"
        role="radiogroup"
        aria-label="Theme"
        onKeyDown={(event) => pickWithArrows(event, theme, (value) => set({ theme: value }))}
      >
        {THEMES.map(({ value, label }) => (
          <ThemeTile
            key={value}
            value={value}
            label={label}
            current={theme}
            onPick={(next) => set({ theme: next })}
          />
        ))}
      </div>
      <SettingRow label="Density" description="Comfortable rows are four pixels taller.">
        <SegmentedControl
          ariaLabel="Density"
          value={density}
          options={[
            { value: "compact", label: "Compact" },
            { value: "comfortable", label: "Comfortable" },
          ]}
          onChange={(next) => set({ density: next })}
        />
      </SettingRow>
      <SettingRow label="Interface size" description="Scales everything in the window.">
        <SegmentedControl
          ariaLabel="Interface size"
          value={String(uiScale)}
          options={UI_SCALES.map((scale) => ({
            value: String(scale),
            label: `${Math.round(scale * 100)}%`,
          }))}
          onChange={(next) => set({ uiScale: UI_SCALES.find((s) => String(s) === next) ?? 1 })}
        />
      </SettingRow>
      <SettingRow label="Code size" stacked>
        <CodeSize size={codeFontSize} onChange={(next) => set({ codeFontSize: next })} />
        <CodePreview />
      </SettingRow>
      <SettingRow
        label="Code ligatures"
        description="Draws signs such as != and >= as one character."
        htmlFor="code-ligatures"
      >
        <Checkbox
          id="code-ligatures"
          label="Code ligatures"
          checked={codeLigatures}
          onChange={(next) => set({ codeLigatures: next })}
        />
      </SettingRow>
      <SettingRow
        label="Reduce motion"
        description="Things appear and move without a transition."
        htmlFor="reduce-motion"
      >
        <Checkbox
          id="reduce-motion"
          label="Reduce motion"
          checked={reduceMotion}
          onChange={(next) => set({ reduceMotion: next })}
        />
      </SettingRow>
    </>
  );
}

/** As in every group of radios, arrows move the choice and the focus with it. */
function pickWithArrows(
  event: KeyboardEvent<HTMLElement>,
  theme: AppearanceSettings["theme"],
  pick: (value: AppearanceSettings["theme"]) => void,
): void {
  // Right and down go forward, left and up go back. Other keys give `undefined` and keep what the
  // browser does with them, so Tab still leaves the group.
  const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
  if (!step) return;
  // Without this an arrow would also scroll the panel.
  event.preventDefault();
  const at = THEMES.findIndex(({ value }) => value === theme);
  // Adding the length keeps the index from going below zero, so the choice wraps at both ends.
  // Left from "dark" gives (0 - 1 + 3) % 3 = 2, "system"; right from "system" gives (2 + 1 + 3) %
  // 3 = 0, "dark".
  const next = THEMES[(at + step + THEMES.length) % THEMES.length]?.value ?? theme;
  pick(next);
  // Focus moves at once and doesn't wait for the patch. The tile is found by its `data-value`, so
  // that attribute has to hold the same text as the theme.
  event.currentTarget.querySelector<HTMLElement>(`[data-value="${next}"]`)?.focus();
}

function CodeSize({ size, onChange }: { size: number; onChange: (size: number) => void }) {
  const { least, most, step } = CODE_SIZE;
  // Both buttons clamp, which matters for a stored size that is off the steps: 10.2 less 0.5 would
  // be 9.7 and becomes 10. At or beyond a bound the button that leads further is disabled.
  return (
    <div className="code-size" role="group" aria-label="Code size">
      <IconButton
        label="Smaller code"
        icon={<Minus size={14} aria-hidden />}
        disabled={size <= least}
        testId="code-size-less"
        onClick={() => onChange(Math.max(size - step, least))}
      />
      <output className="numbers">{size} px</output>
      <IconButton
        label="Larger code"
        icon={<Plus size={14} aria-hidden />}
        disabled={size >= most}
        testId="code-size-more"
        onClick={() => onChange(Math.min(size + step, most))}
      />
    </div>
  );
}

/** Words of the sample, each with the kind of token whose colour it takes. */
const SAMPLE: readonly [text: string, token?: string][] = [
  ["if", "keyword"],
  ["(total >= limit && status != "],
  ['"Closed"', "string"],
  [")\n{\n\t"],
  ["// The limit is the customer's own.", "comment"],
  ["\n\t"],
  ["info", "function"],
  [" "],
  ['"Over the limit by "', "string"],
  [" + (total - limit);\n}"],
];

/** Shows the size and the ligatures as they are. */
function CodePreview() {
  // Pieces without a token take the colour of the surrounding text. The line breaks and tabs in
  // the sample show because `pre` keeps them. No size is passed in, so size and ligatures have to
  // come from the styles around it.
  return (
    <pre className="code-preview" aria-hidden>
      {SAMPLE.map(([text, token], place) => (
        // oxlint-disable-next-line react/no-array-index-key -- the sample never changes
        <span key={place} style={token ? { color: `var(--code-${token})` } : undefined}>
          {text}
        </span>
      ))}
    </pre>
  );
}
