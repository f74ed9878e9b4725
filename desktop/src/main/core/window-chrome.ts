/** The main window's size and colours. */
import type { Rect } from "../platform/types.ts";

export const WINDOW_SIZE = { width: 1600, height: 1000, minWidth: 1100, minHeight: 700 };

export interface WindowSize {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
}

/** The full size, or what of it fits the screen. */
export function windowSizeFor(workArea: Rect | null): WindowSize {
  if (!workArea || !(workArea.width > 0) || !(workArea.height > 0)) return WINDOW_SIZE;
  const width = Math.min(WINDOW_SIZE.width, Math.floor(workArea.width));
  const height = Math.min(WINDOW_SIZE.height, Math.floor(workArea.height));
  return {
    width,
    height,
    minWidth: Math.min(WINDOW_SIZE.minWidth, width),
    minHeight: Math.min(WINDOW_SIZE.minHeight, height),
  };
}

/** What shows before the first paint. */
export function windowBackground(dark: boolean): string {
  return dark ? "#0B0A0F" : "#F3F2F7";
}
