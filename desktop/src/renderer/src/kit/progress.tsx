/** Small drawn signs of work and of amounts. All are functions of their props. */
import "./progress.css";

export type SpinnerTone = "accent" | "neutral" | "on-ink" | "on-danger";

export interface SpinnerProps {
  size?: number;
  tone?: SpinnerTone;
  className?: string;
  /** Without a label the spinner is decoration. */
  label?: string;
  /**
   * Used only together with `label`; a spinner without one is hidden from screen readers and gets
   * no role.
   */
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
  // Only a missing label hides the spinner; `title` alone doesn't name it here.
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

/**
 * Brings a value into 0 to 1: 1.4 gives 1 and -0.2 gives 0. NaN and the infinities give 0, so no
 * broken width reaches the styles.
 */
function share(value: number): number {
  return Number.isFinite(value) ? Math.min(Math.max(value, 0), 1) : 0;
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
  // Rounded for screen readers only: 0.375 is announced as 38 while the bar is 37.5% wide. For
  // null `aria-valuenow` is left out, which marks the progress as indeterminate, and the fill gets
  // `data-sweeping` in place of a width. A given `width` also needs `inline-block`, since an
  // inline span ignores widths.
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
