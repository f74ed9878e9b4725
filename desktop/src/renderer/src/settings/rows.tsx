/*
 * Lays out the two kinds of row in the settings: one that sets a label and description beside a
 * control, and one that leads to a section.
 */
import type { ReactNode } from "react";
import { SidebarRow } from "../shell/sidebar-row.tsx";
import "./rows.css";

export interface SettingRowProps {
  label: ReactNode;
  description?: ReactNode;
  /** The id of the control that the label belongs to. */
  htmlFor?: string;
  /** The control stands under the text, in full width. */
  stacked?: boolean;
  children: ReactNode;
}

export function SettingRow({ label, description, htmlFor, stacked, children }: SettingRowProps) {
  // `undefined` drops the attribute altogether, where `false` would be written out as
  // `data-stacked="false"` and still match a plain attribute selector.
  return (
    <div className="setting-row" data-stacked={stacked || undefined}>
      <div className="setting-row-text">
        <label htmlFor={htmlFor}>{label}</label>
        {description && <p>{description}</p>}
      </div>
      {children}
    </div>
  );
}

export interface SettingsNavRowProps {
  icon: ReactNode;
  label: string;
  current: boolean;
  onClick: () => void;
  testId?: string;
}

export function SettingsNavRow({ icon, label, current, onClick, testId }: SettingsNavRowProps) {
  // `testId` is spread in only when it has a value, so the property is otherwise absent and not
  // set to `undefined`.
  return (
    <SidebarRow icon={icon} active={current} onClick={onClick} {...(testId && { testId })}>
      {label}
    </SidebarRow>
  );
}
