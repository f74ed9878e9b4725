/*
 * Draws the palette's frame with a working search field while there is nothing to search with, and
 * a message with a retry button when loading failed. The text goes into `paletteStore`, the same
 * place from which `CommandPalette` reads it, so the real palette takes over with what was typed.
 */
import { Button } from "../kit/button.tsx";
import { Spinner } from "../kit/progress.tsx";
import { PaletteFrame } from "./palette-frame.tsx";
import { paletteStore } from "./store.ts";

export const PALETTE_PLACEHOLDER = "Search components and commands";

export interface PaletteShellProps {
  /**
   * "loading" shows the spinner in the field, "failed" the message in the list.
   */
  pending: "loading" | "failed";
  onRetry: () => void;
}

/** Stands in for the palette until its module is there; what is typed here isn't lost. */
export function PaletteShell({ pending, onRetry }: PaletteShellProps) {
  const text = paletteStore((palette) => palette.text);
  return (
    <PaletteFrame
      text={text}
      onText={(next) => paletteStore.setState({ text: next })}
      placeholder={PALETTE_PLACEHOLDER}
      pending={pending}
      trailing={pending === "loading" && <Spinner label="Loading the command palette" />}
    >
      <div className="palette-list">
        {pending === "failed" && (
          <div className="palette-message" role="alert" data-testid="palette-load-error">
            <p>Couldn’t load the command palette. Your saved work is not affected.</p>
            <Button size="sm" onClick={onRetry}>
              Try again
            </Button>
          </div>
        )}
      </div>
    </PaletteFrame>
  );
}
