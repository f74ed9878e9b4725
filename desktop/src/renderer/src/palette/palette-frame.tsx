import { Search } from "lucide-react";
import {
  useEffect,
  useRef,
  type InputHTMLAttributes,
  type KeyboardEvent,
  type ReactNode,
} from "react";
import { createPortal } from "react-dom";
import { useOverlay } from "../kit/hooks.ts";
import { paletteStore } from "./store.ts";
import "./palette.css";

export interface PaletteFrameProps {
  text: string;
  onText: (text: string) => void;
  placeholder: string;
  /** Further attributes of the search field. */
  input?: InputHTMLAttributes<HTMLInputElement>;
  /** Stands between the icon and the text. */
  leading?: ReactNode;
  /** Stands at the end of the search field. */
  trailing?: ReactNode;
  onKeyDown?: (event: KeyboardEvent) => void;
  pending?: "loading" | "failed";
  children: ReactNode;
}

/**
 * The palette's dialog with its search field. It opens and closes without a transition: whoever calls it
 * by its key already types.
 */
export function PaletteFrame({
  text,
  onText,
  placeholder,
  input,
  leading,
  trailing,
  onKeyDown,
  pending,
  children,
}: PaletteFrameProps) {
  const dialog = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const close = () => paletteStore.getState().close();
  useOverlay(true);
  useEffect(() => field.current?.focus(), []);

  const keyDown = (event: KeyboardEvent) => {
    onKeyDown?.(event);
    if (event.defaultPrevented) return;
    if (event.key === "Escape") {
      event.preventDefault();
      close();
    } else if (event.key === "Tab") keepInside(event, dialog.current);
  };
  return createPortal(
    <div className="palette-layer">
      <div className="palette-scrim" aria-hidden onPointerDown={close} />
      <div
        ref={dialog}
        className="palette"
        role="dialog"
        aria-modal="true"
        aria-label="Command palette"
        data-pending={pending}
        data-testid="command-palette"
        onKeyDown={keyDown}
      >
        <div className="palette-search">
          <Search size={16} aria-hidden />
          {leading}
          <input
            ref={field}
            className="palette-input"
            type="text"
            aria-label="Search"
            spellCheck={false}
            autoComplete="off"
            placeholder={placeholder}
            value={text}
            data-testid="palette-input"
            onChange={(event) => onText(event.target.value)}
            {...input}
          />
          {trailing}
        </div>
        {children}
      </div>
    </div>,
    document.body,
  );
}

/** The page behind the palette can't be reached, so Tab goes round within it. */
function keepInside(event: KeyboardEvent, dialog: HTMLElement | null): void {
  const stops = [
    ...(dialog?.querySelectorAll<HTMLElement>("input, button:not([tabindex='-1'])") ?? []),
  ];
  const at = stops.indexOf(document.activeElement as HTMLElement);
  event.preventDefault();
  stops.at((at + (event.shiftKey ? -1 : 1)) % stops.length)?.focus();
}
