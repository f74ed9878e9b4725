import { Component, type ErrorInfo, type ReactNode } from "react";
import { ActionButton } from "./button.tsx";
import { EmptyState } from "./messages.tsx";

export interface PanelErrorBoundaryProps {
  /** What failed, inside a sentence: "the <name> hit an error". */
  name: string;
  /** Another key clears the error: the pane shows something else now. */
  resetKey?: string;
  children: ReactNode;
}

interface PanelErrorState {
  error: Error | null;
  resetKey: string | undefined;
}

/** Keeps a failure inside its pane, so that the rest of the window goes on. */
export class PanelErrorBoundary extends Component<PanelErrorBoundaryProps, PanelErrorState> {
  override state: PanelErrorState = { error: null, resetKey: this.props.resetKey };

  static getDerivedStateFromError(error: unknown): Partial<PanelErrorState> {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  static getDerivedStateFromProps(
    { resetKey }: PanelErrorBoundaryProps,
    state: PanelErrorState,
  ): Partial<PanelErrorState> | null {
    return resetKey === state.resetKey ? null : { error: null, resetKey };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    console.error(`[${this.props.name}] render error`, error, componentStack);
  }

  override render(): ReactNode {
    const { error } = this.state;
    if (!error) return this.props.children;
    return (
      <EmptyState
        title={`The ${this.props.name} hit an error`}
        body={error.message}
        action={<ActionButton onClick={() => this.setState({ error: null })}>Retry</ActionButton>}
        testId="panel-error"
      />
    );
  }
}
