/*
 * Draws the frame around a setup step: a header with the version and an optional skip button, then
 * a column with the step's error and content. `step` drives the column, since it is both the
 * column's key and the effect's dependency: a new step mounts a fresh column, which then takes the
 * focus.
 */
import { useEffect, useRef, type ReactNode } from "react";
import { Button } from "../kit/button.tsx";
import { Logomark } from "../kit/logomark.tsx";
import { Callout } from "../kit/messages.tsx";
import { useAppState } from "../state/app-state.ts";
import "./setup-frame.css";

export interface SetupFrameProps {
  step: string;
  /**
   * Without it the header has no skip button.
   */
  onSkip?: () => void;
  /**
   * Null means no error; any string, even an empty one, draws the callout.
   */
  error: string | null;
  children: ReactNode;
}

export function SetupFrame({ step, onSkip, error, children }: SetupFrameProps) {
  const column = useRef<HTMLDivElement>(null);
  // The first Tab leads to the first choice, not to what skips it.
  useEffect(() => column.current?.focus(), [step]);
  // Undefined until the state has loaded; the header then shows the name alone.
  const version = useAppState(({ state }) => state?.info.version);
  return (
    <div className="setup" data-testid="onboarding" data-step={step}>
      <header className="setup-header">
        <Logomark size={16} className="setup-mark" />
        <span className="setup-version numbers" data-testid="versions">
          {version ? `Torvel ${version}` : "Torvel"}
        </span>
        {onSkip && (
          <Button variant="ghost" size="sm" testId="onboarding-skip" onClick={onSkip}>
            Skip setup
          </Button>
        )}
      </header>
      <main className="setup-main">
        <div ref={column} className="setup-column" key={step} tabIndex={-1}>
          {error !== null && (
            <Callout tone="danger" testId="onboarding-error">
              {error}
            </Callout>
          )}
          {children}
        </div>
      </main>
    </div>
  );
}
