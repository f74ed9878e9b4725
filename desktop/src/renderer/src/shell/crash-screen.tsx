/*
 * Catches errors thrown while rendering what lies below it and puts a crash screen in its place.
 * React calls getDerivedStateFromError to store the error, renders again with it, and hands the
 * error and its component stack to componentDidCatch for the log. Nothing here clears the stored
 * error, so the way on from the screen is `reload`.
 */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { ActionButton } from "../kit/button.tsx";
import { useTransientValue } from "../kit/hooks.ts";
import { Logomark } from "../kit/logomark.tsx";
import { DisplayHeading } from "../kit/messages.tsx";
import "./crash-screen.css";

interface RootErrorBoundaryProps {
  children: ReactNode;
  /**
   * Reloads the page when absent.
   */
  reload?: () => void;
}

/** Any render error below the root: a window that says so, instead of a blank one. */
export class RootErrorBoundary extends Component<RootErrorBoundaryProps, { error: Error | null }> {
  /**
   * The children are shown as long as this is null.
   */
  override state = { error: null };

  static getDerivedStateFromError(error: unknown): { error: Error } {
    // Code can throw anything: a thrown string "x" becomes Error("x"), so the screen has a message
    // and a stack to read.
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    console.error("[root] render error", error, componentStack);
  }

  override render(): ReactNode {
    const { error } = this.state;
    if (!error) return this.props.children;
    return <CrashScreen error={error} reload={this.props.reload ?? (() => location.reload())} />;
  }
}

function CrashScreen({ error, reload }: { error: Error; reload: () => void }) {
  // Set after the clipboard has taken the text, so the button says "Copied" only for a copy that
  // was made.
  const [copied, setCopied] = useTransientValue<true>();
  // `stack` is optional on an Error, hence the message as the second choice.
  const details = error.stack ?? error.message;
  return (
    <div className="crash" role="alert" data-testid="crash-screen">
      <Logomark size={28} />
      <DisplayHeading as="h1" text="Torvel’s window hit an error." />
      <p className="crash-body">
        What you saved is on this computer, and nothing was sent to Creator. Reloading the window
        opens it where you were.
      </p>
      <pre className="crash-details code">{details}</pre>
      <div className="crash-actions">
        <ActionButton variant="primary" onClick={reload} autoFocus>
          Reload
        </ActionButton>
        <ActionButton
          onClick={() => void navigator.clipboard.writeText(details).then(() => setCopied(true))}
        >
          {copied ? "Copied" : "Copy details"}
        </ActionButton>
      </div>
    </div>
  );
}
