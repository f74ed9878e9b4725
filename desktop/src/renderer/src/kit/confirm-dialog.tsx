/*
 * Asks the user to confirm something and runs the caller's work when they do. The outer component
 * gives the open state and title to the dialog and the remaining props to an inner form, which
 * runs onConfirm through useBusyAction. Success closes the dialog by calling onOpenChange(false);
 * failure leaves its text above the buttons, and a new try clears it.
 */
import type { KeyboardEvent, ReactNode } from "react";
import { ActionButton } from "./button.tsx";
import { useBusyAction } from "./hooks.ts";
import { Dialog, DialogActions } from "./overlays.tsx";

export interface ConfirmDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  children: ReactNode;
  confirmLabel: string;
  danger?: boolean;
  disabled?: boolean;
  /** While it fails, the dialog stays open and shows why. */
  onConfirm: () => Promise<unknown> | void;
  testId?: string;
}

export function ConfirmDialog({ open, onOpenChange, title, testId, ...form }: ConfirmDialogProps) {
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={title}
      {...(testId !== undefined && { testId })}
    >
      <ConfirmForm {...form} close={() => onOpenChange(false)} />
    </Dialog>
  );
}

type ConfirmFormProps = Omit<ConfirmDialogProps, "open" | "onOpenChange" | "title" | "testId"> & {
  close: () => void;
};

function ConfirmForm({
  children,
  confirmLabel,
  danger = false,
  disabled = false,
  onConfirm,
  close,
}: ConfirmFormProps) {
  const { busy, error, run } = useBusyAction();
  const confirm = async () => {
    // The keyboard shortcut comes here without passing through the button, so the button's own
    // disabled and loading states would not stop it.
    if (disabled || busy) return;
    await run("confirm", async () => {
      await onConfirm();
      // Inside the action, so that a throw or rejection from onConfirm skips it and run keeps the
      // error instead.
      close();
    });
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone keeps its usual effect on the focused element; only with Cmd or Ctrl does it
    // confirm.
    if (event.key !== "Enter" || !(event.metaKey || event.ctrlKey)) return;
    event.preventDefault();
    void confirm();
  };
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- a shortcut for the button
    <div onKeyDown={onKeyDown}>
      <div className="kit-dialog-description">{children}</div>
      {error && (
        <p className="kit-field-error" role="alert">
          {error}
        </p>
      )}
      <DialogActions>
        <ActionButton autoFocus onClick={close}>
          Cancel
        </ActionButton>
        <ActionButton
          variant={danger ? "danger" : "primary"}
          disabled={disabled}
          loading={busy !== null}
          onClick={() => void confirm()}
        >
          {confirmLabel}
        </ActionButton>
      </DialogActions>
    </div>
  );
}
