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
