/*
 * Provides the buttons of the interface and the display of a shortcut. The plain button sets the
 * look through data attributes and passes other attributes on to the element; the action button
 * builds on it, adding an icon, a shortcut and a loading state. The link button stands apart, with
 * a narrower set of props.
 */
import { Fragment, type ButtonHTMLAttributes, type ReactNode, type Ref } from "react";
import { formatChord, isMacWindow, stepsOf } from "../navigation/chords.ts";
import { Spinner, type SpinnerTone } from "./progress.tsx";
import "./button.css";

export type ButtonVariant = "primary" | "secondary" | "ghost" | "danger";
export type ButtonSize = "xs" | "sm" | "md";

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  variant?: ButtonVariant;
  size?: ButtonSize;
  testId?: string | undefined;
  ref?: Ref<HTMLButtonElement>;
}

/**
 * The remaining props are spread last, so a caller's `data-variant` or similar attribute would win
 * over the one set here. The type defaults to "button", because HTML's own default is "submit".
 */
export function Button({
  variant = "secondary",
  size = "md",
  testId,
  className = "",
  type = "button",
  ...others
}: ButtonProps) {
  return (
    <button
      // oxlint-disable-next-line react/button-has-type -- the page can't submit forms
      type={type}
      className={`kit-button ${className}`}
      data-variant={variant}
      data-size={size}
      data-testid={testId}
      {...others}
    />
  );
}

const SPINNER_TONE: Record<ButtonVariant, SpinnerTone> = {
  primary: "on-ink",
  danger: "on-danger",
  secondary: "accent",
  ghost: "accent",
};

export interface ActionButtonProps extends ButtonProps {
  icon?: ReactNode;
  /** The shortcut that does the same, such as "Mod+N". */
  kbd?: string;
  /**
   * Puts a spinner in the icon's place and disables the button, whatever `disabled` says.
   */
  loading?: boolean;
}

export function ActionButton({
  icon,
  kbd,
  loading = false,
  disabled,
  children,
  ...others
}: ActionButtonProps) {
  // Read from `others` without being taken out, so that they still reach `Button`. The defaults
  // must equal those of `Button`, or the spinner's tone and size would not fit.
  const { variant = "secondary", size = "md" } = others;
  const spinner = <Spinner size={size === "sm" ? 11 : 12} tone={SPINNER_TONE[variant]} />;
  return (
    <Button {...others} disabled={disabled || loading} aria-busy={loading || undefined}>
      {loading ? spinner : icon}
      {children}
      {kbd && <Kbd>{kbd}</Kbd>}
    </Button>
  );
}

export interface LinkButtonProps {
  children: ReactNode;
  onClick: () => void;
  testId?: string;
  className?: string;
  disabled?: boolean;
  title?: string | undefined;
}

export function LinkButton({ testId, className = "", ...others }: LinkButtonProps) {
  return (
    <button type="button" className={`kit-link ${className}`} data-testid={testId} {...others} />
  );
}

/** A shortcut as this platform writes it; a sequence shows its presses with "then" between them. */
export function Kbd({ children }: { children: string }) {
  const isMac = isMacWindow();
  return (
    <span className="kit-kbd-steps">
      {stepsOf(children).map((step, place) => (
        <Fragment key={step}>
          {place > 0 && <span className="kit-kbd-then">then</span>}
          <kbd className="kit-kbd">{formatChord(step, isMac)}</kbd>
        </Fragment>
      ))}
    </span>
  );
}
