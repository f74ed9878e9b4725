/*
 * Shows messages in several sizes, from a small chip to a callout, a banner and a notice for an
 * empty place. Where there is a tone, it picks the glyph through toneGlyph and is written to
 * data-tone for the styles. In the callout and the banner it also sets the role, and so how
 * urgently a screen reader announces the message.
 */
import { Check, CircleAlert, Info, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { sentenceText } from "../text/sentence-text.ts";
import { Spinner } from "./progress.tsx";
import "./messages.css";

export type Tone = "success" | "warning" | "danger" | "info" | "running" | "neutral" | "muted";

function toneGlyph(tone: Tone, size: number): ReactNode {
  switch (tone) {
    case "success":
      return <Check size={size} aria-hidden />;
    case "warning":
      return <TriangleAlert size={size} aria-hidden />;
    case "danger":
      return <CircleAlert size={size} aria-hidden />;
    case "info":
      return <Info size={size} aria-hidden />;
    case "running":
      return <Spinner size={size} />;
    // Neutral and muted have no glyph. A tone added to the type would land here too, without a
    // compile error.
    default:
      return null;
  }
}

export interface StatusChipProps {
  tone: Tone;
  children: ReactNode;
  testId?: string;
  /** Replaces the tone's own glyph; null shows none. */
  glyph?: ReactNode;
  title?: string;
}

/**
 * Compares with undefined instead of using ??, because null is a choice of its own here: it shows
 * no glyph, while leaving the prop out shows the tone's.
 */
export function StatusChip({ tone, children, testId, glyph, title }: StatusChipProps) {
  return (
    <span className="kit-chip" data-tone={tone} data-testid={testId} title={title}>
      {glyph === undefined ? toneGlyph(tone, 11) : glyph}
      {children}
    </span>
  );
}

export interface CalloutProps {
  tone: Tone;
  title?: ReactNode;
  children?: ReactNode;
  actions?: ReactNode;
  testId?: string;
  icon?: ReactNode;
}

/**
 * Danger and warning are alerts, which interrupt a screen reader; other tones are a status, which
 * waits. Neutral borrows the info glyph. An icon of null falls back to the tone's glyph, unlike
 * the glyph of StatusChip.
 */
export function Callout({ tone, title, children, actions, testId, icon }: CalloutProps) {
  return (
    <div
      className="kit-callout"
      role={tone === "danger" || tone === "warning" ? "alert" : "status"}
      data-tone={tone}
      data-testid={testId}
    >
      <span className="kit-tone-icon">
        {icon ?? toneGlyph(tone === "neutral" ? "info" : tone, 15)}
      </span>
      <div className="kit-callout-text">
        {title && <p className="kit-callout-title">{title}</p>}
        {children && <div data-small={title ? true : undefined}>{children}</div>}
      </div>
      {actions && <div className="kit-callout-actions">{actions}</div>}
    </div>
  );
}

export interface NoticeBannerProps {
  tone?: Tone;
  children: ReactNode;
  action?: ReactNode;
  icon?: ReactNode;
  testId?: string;
  className?: string;
}

/**
 * Info alone is a status here; any other tone is an alert, success and running included, which
 * differs from Callout. Neutral and muted show no glyph unless an icon is given.
 */
export function NoticeBanner({
  tone = "info",
  children,
  action,
  icon,
  testId,
  className = "",
}: NoticeBannerProps) {
  return (
    <div
      className={`kit-banner ${className}`}
      role={tone === "info" ? "status" : "alert"}
      data-tone={tone}
      data-testid={testId}
    >
      <span className="kit-tone-icon">{icon ?? toneGlyph(tone, 14)}</span>
      <div className="kit-callout-text">{children}</div>
      {action}
    </div>
  );
}

export interface DisplayHeadingProps {
  text: string;
  className?: string;
  as?: "h1" | "h2" | "h3";
}

/**
 * The level given in "as" changes the element but not the class, so it can follow the page's
 * outline.
 */
export function DisplayHeading({ text, className = "", as: Heading = "h2" }: DisplayHeadingProps) {
  return <Heading className={`kit-display ${className}`}>{text}</Heading>;
}

export interface EmptyStateProps {
  title: string;
  body?: ReactNode;
  action?: ReactNode;
  testId?: string;
  /** For side columns: at the top, its title in the size of text. */
  compact?: boolean;
}

/**
 * A compact title is a paragraph, so it doesn't appear among the page's headings. When compact is
 * false, undefined leaves data-compact out; React would write false as the text "false", and a
 * selector for the bare attribute would still match.
 */
export function EmptyState({ title, body, action, testId, compact = false }: EmptyStateProps) {
  return (
    <div className="kit-empty" data-compact={compact || undefined} data-testid={testId}>
      {compact ? (
        <p className="strong">{sentenceText(title)}</p>
      ) : (
        <DisplayHeading text={sentenceText(title)} />
      )}
      {body && <div className="kit-empty-body">{body}</div>}
      {action && <div className="kit-empty-action">{action}</div>}
    </div>
  );
}
