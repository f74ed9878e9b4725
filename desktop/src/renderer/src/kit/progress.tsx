/** Small drawn signs of work and of amounts. All are functions of their props. */
import { useEffect, useState } from "react";
import "./progress.css";

export type SpinnerTone = "accent" | "neutral" | "on-ink" | "on-danger";

export interface SpinnerProps {
  size?: number;
  tone?: SpinnerTone;
  className?: string;
  /** Without a label the spinner is decoration. */
  label?: string;
  role?: "status" | "img";
  title?: string;
}

export function Spinner({
  size = 14,
  tone = "accent",
  className = "",
  label,
  role = "status",
  title,
}: SpinnerProps) {
  const named = label === undefined ? { "aria-hidden": true } : { role, "aria-label": label };
  return (
    <svg
      className={`kit-spinner ${className}`}
      width={size}
      height={size}
      viewBox="0 0 16 16"
      data-tone={tone}
      {...named}
    >
      {title && <title>{title}</title>}
      <circle className="kit-spinner-track" cx="8" cy="8" r="6" />
      <path className="kit-spinner-arc" d="M8 2a6 6 0 0 1 6 6" />
      <circle className="kit-spinner-dot" cx="8" cy="8" r="1.75" />
    </svg>
  );
}

const LINGER_MS = 400;

export interface RunLineProps {
  running: boolean;
  above?: boolean;
  className?: string;
  testId?: string;
}

/** A thin line along a row while work runs; it stays a moment, so that short work is seen at all. */
export function RunLine({ running, above, className = "", testId }: RunLineProps) {
  const [wasRunning, setWasRunning] = useState(running);
  const [lingers, setLingers] = useState(false);
  if (wasRunning !== running) {
    setWasRunning(running);
    setLingers(!running);
  }
  useEffect(() => {
    if (!lingers) return undefined;
    const timer = setTimeout(() => setLingers(false), LINGER_MS);
    return () => clearTimeout(timer);
  }, [lingers]);
  if (!running && !lingers) return null;
  return (
    <span
      className={`kit-run-line ${className}`}
      data-running={running || undefined}
      data-above={above || undefined}
      data-testid={testId}
      aria-hidden
    />
  );
}

function share(value: number): number {
  return Number.isFinite(value) ? Math.min(Math.max(value, 0), 1) : 0;
}

export interface ContextRingProps {
  /** The share of the context window in use. */
  value: number;
  size?: number;
  className?: string;
  testId?: string;
  label?: string;
}

export function ContextRing({ value, size = 15, className = "", testId, label }: ContextRingProps) {
  const used = share(value);
  const radius = size / 2 - 0.9;
  const round = 2 * Math.PI * radius;
  const circle = { cx: size / 2, cy: size / 2, r: radius };
  return (
    <svg
      className={`kit-context-ring ${className}`}
      width={size}
      height={size}
      role="img"
      aria-label={label ?? `${Math.round(used * 100)}% of context used`}
      data-level={used >= 0.9 ? "full" : used >= 0.75 ? "high" : "low"}
      data-testid={testId}
    >
      <circle {...circle} strokeWidth={0.6} opacity={0.6} />
      <circle
        {...circle}
        className="kit-context-ring-used"
        strokeWidth={1.4}
        strokeDasharray={`${used * round} ${round}`}
        transform={`rotate(-90 ${size / 2} ${size / 2})`}
      />
    </svg>
  );
}

export interface ProgressBarProps {
  /** 0 to 1; null while the end isn't known. */
  value: number | null;
  width?: number;
  tone?: "ink" | "success" | "meter";
  label?: string;
  className?: string;
}

export function ProgressBar({
  value,
  width,
  tone = "ink",
  label,
  className = "",
}: ProgressBarProps) {
  const percent = value === null ? undefined : Math.round(share(value) * 100);
  return (
    <span
      className={`kit-progress ${className}`}
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      data-tone={tone}
      style={width === undefined ? undefined : { width, display: "inline-block" }}
    >
      <span
        className="kit-progress-fill"
        data-sweeping={value === null || undefined}
        style={value === null ? undefined : { width: `${share(value) * 100}%` }}
      />
    </span>
  );
}

export interface DiffStatProps {
  added: number;
  removed: number;
  blocks?: boolean;
  className?: string;
}

export function DiffStat({ added, removed, blocks = false, className = "" }: DiffStatProps) {
  const total = added + removed;
  const filled = total === 0 ? 0 : Math.round((added / total) * 5);
  return (
    <span className={`kit-diff code numbers ${className}`}>
      {(added > 0 || removed === 0) && <span data-side="added">+{added}</span>}
      {removed > 0 && <span data-side="removed">−{removed}</span>}
      {blocks && (
        <span className="kit-diff-blocks" aria-hidden>
          {[0, 1, 2, 3, 4].map((place) => (
            <i
              key={place}
              data-side={total === 0 ? "none" : place < filled ? "added" : "removed"}
            />
          ))}
        </span>
      )}
    </span>
  );
}
