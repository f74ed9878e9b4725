/*
 * Draws one theme choice as a radio button with a small picture of the window, or two side by side
 * for "system". The parent owns the choice: a click only reports `value` through `onPick`, and the
 * tile looks chosen once `current` comes back equal to it.
 */
import type { Settings } from "@torvel/contracts/settings/settings-schema";
import { Check } from "lucide-react";
import "./theme-tile.css";

type Theme = Settings["appearance"]["theme"];

export interface ThemeTileProps {
  value: Theme;
  current: Theme;
  label: string;
  onPick: (value: Theme) => void;
}

/** A radio that shows the window as it would look. */
export function ThemeTile({ value, current, label, onPick }: ThemeTileProps) {
  // Steers the mark, `aria-checked` and the tab order together. The chosen tile has tab index 0
  // and the others -1, so Tab stops once in the group.
  const chosen = value === current;
  return (
    <button
      type="button"
      role="radio"
      className="theme-tile"
      aria-checked={chosen}
      tabIndex={chosen ? 0 : -1}
      data-value={value}
      data-testid={`theme-${value}`}
      onClick={() => onPick(value)}
    >
      <span className="theme-picture" aria-hidden>
        {value === "system" ? (
          <>
            <Miniature theme="dark" />
            <Miniature theme="light" />
          </>
        ) : (
          <Miniature theme={value} />
        )}
      </span>
      <span className="theme-tile-label">
        <span className="theme-mark" aria-hidden>
          {chosen && <Check size={10} strokeWidth={3} />}
        </span>
        {label}
      </span>
    </button>
  );
}

/**
 * Widths in per cent. They also serve as React keys, so a width may appear once in each list.
 */
const SIDEBAR_BARS = [60, 84, 72, 48];
const CARD_BARS = [46, 88, 70];

/** The theme's colours hold within the element that carries its attribute. */
function Miniature({ theme }: { theme: "dark" | "light" }) {
  return (
    <span className="mini" data-theme={theme}>
      <span className="mini-sidebar">
        {SIDEBAR_BARS.map((width) => (
          <i key={width} style={{ width: `${width}%` }} />
        ))}
      </span>
      <span className="mini-work">
        <span className="mini-card">
          {CARD_BARS.map((width) => (
            <i key={width} style={{ width: `${width}%` }} />
          ))}
        </span>
        <span className="mini-composer">
          <i className="mini-dot" />
          <i className="mini-button" />
        </span>
      </span>
    </span>
  );
}
