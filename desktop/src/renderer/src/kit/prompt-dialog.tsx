/*
 * Asks for a line of text in a dialog and hands it, trimmed, to the caller. The outer component
 * only places the dialog; the form inside holds the text, so a new key or a new mount starts it
 * afresh. Button and Enter share one `confirm`, which closes the dialog only after the caller's
 * action has succeeded.
 */
import { useEffect, useId, useRef, useState, type ReactNode } from "react";
import { ActionButton } from "./button.tsx";
import { useBusyAction } from "./hooks.ts";
import { FormField, TextInput } from "./layout.tsx";
import { Dialog, DialogActions } from "./overlays.tsx";

export interface PromptDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  label: string;
  initial?: string;
  placeholder?: string;
  confirmLabel?: string;
  /** The text is a name of code. */
  mono?: boolean;
  description?: ReactNode;
  /** Answers what is wrong with the text. Without it only an empty text is refused. */
  validate?: (text: string) => string | null | undefined;
  /** Gets the trimmed text. While it fails, the dialog stays open and shows why. */
  onConfirm: (text: string) => Promise<unknown> | void;
  testId?: string;
}

/** Asks for one line of text. */
export function PromptDialog({ open, onOpenChange, title, testId, ...form }: PromptDialogProps) {
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={title}
      {...(testId !== undefined && { testId })}
    >
      {/* Another initial text begins anew, as each opening does. */}
      <PromptForm key={form.initial ?? ""} {...form} close={() => onOpenChange(false)} />
    </Dialog>
  );
}

type PromptFormProps = Omit<PromptDialogProps, "open" | "onOpenChange" | "title" | "testId"> & {
  close: () => void;
};

function PromptForm({
  label,
  initial = "",
  placeholder,
  confirmLabel = "Save",
  mono = false,
  description,
  validate,
  onConfirm,
  close,
}: PromptFormProps) {
  // Ties the label to the input, and with a suffix the input to its message.
  const id = useId();
  const input = useRef<HTMLInputElement>(null);
  // `initial` is read on mounting only, which is why the dialog gives the form a key.
  const [text, setText] = useState(initial);
  const { busy, error, setError, run } = useBusyAction();
  // `validate` replaces the check for empty text and sees the text untrimmed. Without it, spaces
  // alone are refused.
  const invalid = validate ? Boolean(validate(text)) : text.trim() === "";

  useEffect(() => {
    // Selects the initial text one frame after mounting, so that typing replaces it; the cleanup
    // cancels a frame still pending.
    const frame = requestAnimationFrame(() => input.current?.select());
    return () => cancelAnimationFrame(frame);
  }, []);

  const confirm = async () => {
    // The button is disabled for invalid text, but Enter comes here directly, so the check is
    // needed again.
    if (invalid || busy) return;
    await run("confirm", async () => {
      // If this rejects, `close` is never reached.
      await onConfirm(text.trim());
      close();
    });
  };
  return (
    <>
      {description && <p className="kit-dialog-description">{description}</p>}
      <FormField label={label} htmlFor={id} error={error} messageId={`${id}-message`}>
        <TextInput
          ref={input}
          id={id}
          value={text}
          mono={mono}
          placeholder={placeholder}
          aria-invalid={error !== null}
          aria-describedby={`${id}-message`}
          onChange={(event) => {
            setText(event.target.value);
            // The error belongs to the text that failed, so an edit clears it.
            setError(null);
          }}
          onKeyDown={(event) => {
            // While an input method is composing, Enter accepts its suggestion and must not
            // confirm.
            if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
            event.preventDefault();
            void confirm();
          }}
        />
      </FormField>
      <DialogActions>
        <ActionButton onClick={close}>Cancel</ActionButton>
        <ActionButton
          variant="primary"
          disabled={invalid}
          loading={busy !== null}
          onClick={() => void confirm()}
        >
          {confirmLabel}
        </ActionButton>
      </DialogActions>
    </>
  );
}
