import {
  useCallback,
  useEffect,
  useRef,
  useState,
  useSyncExternalStore,
  type RefObject,
} from "react";
import { useNavigation } from "../navigation/navigation.ts";
import { errorText } from "../rpc/client.ts";

/** While an overlay is open, the window's shortcuts stand still. */
export function useOverlay(open: boolean): void {
  useEffect(() => {
    if (!open) return undefined;
    const { pushOverlay, popOverlay } = useNavigation.getState();
    pushOverlay();
    return popOverlay;
  }, [open]);
}

/** The element's width in pixels, 0 until measured. */
export function useElementWidth(ref: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0);
  const [element, setElement] = useState<HTMLElement | null>(null);
  // The reference may point at another element after any render.
  // oxlint-disable-next-line react/exhaustive-deps
  useEffect(() => setElement(ref.current));
  useEffect(() => {
    if (!element || typeof ResizeObserver === "undefined") return undefined;
    const take = (next: number) => setWidth((held) => (Math.abs(next - held) >= 1 ? next : held));
    take(element.getBoundingClientRect().width);
    const observer = new ResizeObserver(([entry]) => take(entry?.contentRect.width ?? 0));
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

/** A value that clears itself, such as "Copied". */
export function useTransientValue<T>(ms = 1600): [T | null, (value: T | null) => void] {
  // A record of its own for each value, so that the same value again starts the time again.
  const [held, setHeld] = useState<{ value: T | null }>({ value: null });
  useEffect(() => {
    if (held.value === null) return undefined;
    const timer = setTimeout(() => setHeld({ value: null }), ms);
    return () => clearTimeout(timer);
  }, [held, ms]);
  const set = useCallback((value: T | null) => setHeld({ value }), []);
  return [held.value, set];
}

export interface BusyAction {
  /** The key of the action that runs. */
  busy: string | null;
  error: string | null;
  setError: (error: string | null) => void;
  run: <T>(key: string, action: () => Promise<T>) => Promise<T | undefined>;
}

export function useBusyAction(): BusyAction {
  const [busy, setBusy] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const shown = useRef(true);
  useEffect(() => {
    shown.current = true;
    return () => void (shown.current = false);
  }, []);
  const run = useCallback(async <T>(key: string, action: () => Promise<T>) => {
    setBusy(key);
    setError(null);
    try {
      return await action();
    } catch (failure) {
      if (shown.current) setError(errorText(failure));
      return undefined;
    } finally {
      // A later action keeps its own mark.
      if (shown.current) setBusy((held) => (held === key ? null : held));
    }
  }, []);
  return { busy, error, setError, run };
}

/** Follows one of the page's own settings, for `useSyncExternalStore`. */
function watchPage(attribute: string) {
  return (changed: () => void) => {
    const observer = new MutationObserver(changed);
    observer.observe(document.documentElement, { attributeFilter: [attribute] });
    return () => observer.disconnect();
  };
}

const watchTheme = watchPage("data-theme");
const watchDensity = watchPage("data-density");

export type ThemeMode = "light" | "dark";

export function useThemeMode(): ThemeMode {
  return useSyncExternalStore(
    watchTheme,
    () => (document.documentElement.dataset["theme"] === "light" ? "light" : "dark"),
    () => "dark",
  );
}

function rowHeight(): number {
  const value = getComputedStyle(document.documentElement).getPropertyValue("--row");
  return Number.parseFloat(value) || 26;
}

/** The height of a list's row in pixels, for lists that draw only what is in view. */
export function useRowHeight(): number {
  return useSyncExternalStore(watchDensity, rowHeight, rowHeight);
}
