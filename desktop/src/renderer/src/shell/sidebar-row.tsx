/*
 * Draws one sidebar entry as a native button, with the icon first, then text that may be cut, then
 * an optional trailing node. `active` marks it as the current page for screen readers.
 */
import type { ReactNode } from "react";
import "./sidebar.css";

export interface SidebarRowProps {
  icon: ReactNode;
  children: ReactNode;
  /** Such as a shortcut, a count or an age. */
  trailing?: ReactNode;
  active?: boolean;
  onClick: () => void;
  testId?: string;
}

export function SidebarRow({ icon, children, trailing, active, onClick, testId }: SidebarRowProps) {
  return (
    <button
      type="button"
      className="sidebar-row"
      aria-current={active ? "page" : undefined}
      data-testid={testId}
      onClick={onClick}
    >
      {icon}
      <span className="sidebar-row-text cut">{children}</span>
      {trailing}
    </button>
  );
}
