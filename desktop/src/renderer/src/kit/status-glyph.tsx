/** One small sign for each status of a feature or a step: a shape beside each colour. */
import type { SVGProps } from "react";
import { Spinner } from "./progress.tsx";
import "./status-glyph.css";

/**
 * A status added here needs an entry in `STATUS`, or the types don't check.
 */
export type GlyphStatus =
  | "draft"
  | "queued"
  | "running"
  | "ready"
  | "shipping"
  | "shipped"
  | "drifted"
  | "partial"
  | "needs_fix"
  | "failed"
  | "skipped";

/**
 * The props come last, so a caller can override any default. Hidden from screen readers, as the
 * shape carries no name of its own.
 */
function Glyph(props: SVGProps<SVGSVGElement>) {
  return (
    <svg
      width={14}
      height={14}
      viewBox="0 0 14 14"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.5}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden
      {...props}
    />
  );
}

const Ring = () => <circle cx="7" cy="7" r="5.6" />;

/**
 * The disc takes the text colour and the tick the canvas colour, so the tick looks cut out of the
 * disc.
 */
export const CheckCircleIcon = () => (
  <Glyph>
    <circle cx="7" cy="7" r="6.3" fill="currentColor" stroke="none" />
    <path d="m4.4 7.2 1.8 1.8 3.5-3.9" stroke="var(--canvas)" strokeWidth={1.6} />
  </Glyph>
);

export const AttentionCircleIcon = () => (
  <Glyph>
    <Ring />
    <path d="M7 4.2v3.2" />
    <circle cx="7" cy="9.7" r=".5" fill="currentColor" strokeWidth={0.6} />
  </Glyph>
);

export const CrossCircleIcon = () => (
  <Glyph>
    <Ring />
    <path d="m5.2 5.2 3.6 3.6m0-3.6L5.2 8.8" />
  </Glyph>
);

export const SkippedCircleIcon = () => (
  <Glyph>
    <circle cx="7" cy="7" r="5.6" strokeDasharray="2.2 1.8" />
    <path d="M5 7h4" />
  </Glyph>
);

/**
 * Drawn with radius 5, a little smaller than `Ring`.
 */
export const QueuedCircleIcon = () => (
  <Glyph>
    <circle cx="7" cy="7" r="5" />
  </Glyph>
);

/**
 * The queued circle, with a dashed line.
 */
const DraftIcon = () => (
  <Glyph>
    <circle cx="7" cy="7" r="5" strokeDasharray="1.6 2.3" />
  </Glyph>
);

const ReadyIcon = () => (
  <Glyph>
    <Ring />
    <circle cx="7" cy="7" r="2.4" fill="currentColor" stroke="none" />
  </Glyph>
);

const ShippingIcon = () => (
  <Glyph>
    <Ring />
    <path d="M7 9.6V4.6M4.9 6.6 7 4.5l2.1 2.1" />
  </Glyph>
);

/**
 * The arc runs clockwise from 3.6 down to 10.4 with radius 3.4, which fills the right half.
 */
const PartialIcon = () => (
  <Glyph>
    <Ring />
    <path d="M7 3.6a3.4 3.4 0 0 1 0 6.8z" fill="currentColor" stroke="none" />
  </Glyph>
);

/**
 * `needs_fix` and `drifted` share one shape, so only tone and label tell them apart; the same
 * shape in two places is no slip of the table. `running` is the one status that moves: it draws
 * the spinner in place of a glyph.
 */
const STATUS: Record<GlyphStatus, { label: string; tone: string; Icon: () => React.JSX.Element }> =
  {
    draft: { label: "Draft", tone: "muted", Icon: DraftIcon },
    queued: { label: "Queued", tone: "muted", Icon: QueuedCircleIcon },
    running: { label: "Running", tone: "running", Icon: () => <Spinner /> },
    ready: { label: "Ready", tone: "ink", Icon: ReadyIcon },
    shipping: { label: "Shipping", tone: "ink", Icon: ShippingIcon },
    shipped: { label: "Shipped", tone: "success", Icon: CheckCircleIcon },
    drifted: { label: "Changed in Creator", tone: "warning", Icon: AttentionCircleIcon },
    partial: { label: "Partly shipped", tone: "neutral", Icon: PartialIcon },
    needs_fix: { label: "Needs a fix", tone: "danger", Icon: AttentionCircleIcon },
    failed: { label: "Failed", tone: "danger", Icon: CrossCircleIcon },
    skipped: { label: "Skipped", tone: "muted", Icon: SkippedCircleIcon },
  };

/**
 * The wrapper carries the name for the whole sign. A given `label` replaces the one from the
 * table, while tone and icon still follow the status. The spinner gets no label, so that a running
 * status isn't announced twice.
 */
export function StatusGlyph({ status, label }: { status: GlyphStatus; label?: string }) {
  const { label: ownLabel, tone, Icon } = STATUS[status];
  return (
    <span
      className="kit-status"
      role="img"
      aria-label={label ?? ownLabel}
      data-status={status}
      data-tone={tone}
    >
      <Icon />
    </span>
  );
}
