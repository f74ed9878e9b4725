/*
 * Lets the user resize one column by pointer or keyboard. Nothing is held here but the start of a
 * running drag: the width itself lives in the layout preferences, and each way of changing it goes
 * through `setWidth`, which clamps it first.
 */
import { useRef, type KeyboardEvent, type PointerEvent } from "react";
import {
  COLUMN_WIDTHS,
  clampColumn,
  useLayoutPrefs,
  type Column,
} from "../navigation/layout-prefs.ts";
import "./splitter.css";

export interface SplitterProps {
  column: Column;
  /** The side of the splitter on which its column lies. */
  side: "left" | "right";
  label: string;
}

const KEY_STEP = 16;

/** The line between two columns: drag it, or move it with the arrow keys. Twice clicked, it resets. */
export function Splitter({ column, side, label }: SplitterProps) {
  const width = useLayoutPrefs((prefs) => prefs[column]);
  const change = useLayoutPrefs((prefs) => prefs.change);
  const start = useRef<{ x: number; width: number } | null>(null);
  const [least, most, usual] = COLUMN_WIDTHS[column];
  // Moving right widens a column on the left and narrows one on the right. From a width of 300, a
  // drag of 30 pixels to the right gives 330 for "left" and 270 for "right".
  const outward = side === "left" ? 1 : -1;
  const setWidth = (next: number) => change({ [column]: clampColumn(column, next) });

  const onPointerDown = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return;
    // Capture keeps the move events coming when the pointer leaves the thin line; losing it, for
    // whatever cause, clears `start` and so ends the drag.
    event.currentTarget.setPointerCapture(event.pointerId);
    start.current = { x: event.clientX, width };
  };
  const onPointerMove = (event: PointerEvent) => {
    if (!start.current) return;
    // Measured from where the drag began, not from the last event, so clamping at a limit doesn't
    // make the line drift from the pointer.
    setWidth(start.current.width + (event.clientX - start.current.x) * outward);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    setWidth(width + step * outward);
  };
  return (
    <div
      className="shell-splitter"
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={least}
      aria-valuemax={most}
      aria-valuenow={width}
      tabIndex={0}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onLostPointerCapture={() => void (start.current = null)}
      onDoubleClick={() => setWidth(usual)}
      onKeyDown={onKeyDown}
    />
  );
}
