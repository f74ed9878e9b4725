import type { ReactNode } from "react";
import "./cards.css";

export interface HomeRowProps {
  icon: ReactNode;
  title: string;
  /** The title is a name of code. */
  mono?: boolean;
  meta?: ReactNode;
  onPick: () => void;
  testId?: string;
}

/** A line of the home screen that leads somewhere. */
export function HomeRow({ icon, title, mono = false, meta, onPick, testId }: HomeRowProps) {
  return (
    <button type="button" className="home-row" data-testid={testId} onClick={onPick}>
      {icon}
      <span className={mono ? "home-row-title cut code" : "home-row-title cut"} title={title}>
        {title}
      </span>
      {meta !== undefined && <span className="home-row-meta numbers">{meta}</span>}
    </button>
  );
}
