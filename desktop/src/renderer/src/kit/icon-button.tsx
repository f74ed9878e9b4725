import type { ReactNode } from "react";
import { Button, type ButtonProps } from "./button.tsx";
import { Tooltip } from "./overlays.tsx";

export interface IconButtonProps extends Omit<ButtonProps, "children"> {
  /** Its accessible name and its tooltip. */
  label: string;
  /** The shortcut shown in the tooltip. */
  shortcut?: string | undefined;
  icon: ReactNode;
}

/** A square button of one icon; its tooltip says what it does. */
export function IconButton({ label, shortcut, icon, className = "", ...others }: IconButtonProps) {
  return (
    <Tooltip content={label} shortcut={shortcut}>
      <Button
        variant="ghost"
        size="sm"
        aria-label={label}
        className={`kit-icon-button ${className}`}
        {...others}
      >
        {icon}
      </Button>
    </Tooltip>
  );
}

export interface ToggleButtonProps {
  /** Its accessible name and its tooltip. */
  label: string;
  pressed: boolean;
  onPressedChange: (pressed: boolean) => void;
  /** An icon, or a sign of one or two letters. */
  children: ReactNode;
  testId?: string;
}

/** A small option that is on or off, such as "Match case" in a search field. */
export function ToggleButton({
  label,
  pressed,
  onPressedChange,
  children,
  testId,
}: ToggleButtonProps) {
  return (
    <Tooltip content={label}>
      <button
        type="button"
        className="kit-toggle"
        aria-label={label}
        aria-pressed={pressed}
        data-testid={testId}
        onClick={() => onPressedChange(!pressed)}
      >
        {children}
      </button>
    </Tooltip>
  );
}
