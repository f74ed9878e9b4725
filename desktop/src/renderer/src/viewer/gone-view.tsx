import { useEffect, useRef } from "react";
import { displayNameOf, type ComponentRef } from "../creator/kinds.ts";
import { ActionButton } from "../kit/button.tsx";
import { EmptyState } from "../kit/messages.tsx";

export interface GoneFromCreatorViewProps {
  componentRef: ComponentRef;
  checking: boolean;
  onCheckAgain: () => void;
  /** The view goes while it holds the focus: what comes in its place should take it. */
  onFocusLost: () => void;
}

export function GoneFromCreatorView({
  componentRef,
  checking,
  onCheckAgain,
  onFocusLost,
}: GoneFromCreatorViewProps) {
  const button = useRef<HTMLButtonElement>(null);
  const lose = useRef(onFocusLost);
  useEffect(() => {
    const shown = button.current;
    const focused = document.activeElement;
    if (!focused || focused === document.body) shown?.focus();
    const loseFocus = lose.current;
    return () => {
      if (shown && document.activeElement === shown) loseFocus();
    };
  }, []);
  return (
    <EmptyState
      title={`${displayNameOf(componentRef)} isn't in Creator any more`}
      body="It was deleted or renamed there, so it can't be saved here."
      action={
        <ActionButton ref={button} loading={checking} onClick={onCheckAgain}>
          Check again
        </ActionButton>
      }
      testId="gone-from-creator"
    />
  );
}
