import { useEffectEvent, useLayoutEffect, useRef } from "react";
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
  const lose = useEffectEvent(onFocusLost);
  // A layout effect ends before its elements go, when the focus is still where it was.
  useLayoutEffect(() => {
    const shown = button.current;
    // While the button is busy, the focus is nowhere.
    const isFree = () =>
      [null, document.body, shown].includes(document.activeElement as HTMLElement | null);
    if (isFree()) shown?.focus();
    return () => {
      if (isFree()) lose();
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
