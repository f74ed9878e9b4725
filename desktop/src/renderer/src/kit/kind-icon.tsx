/** The icons and badges that stand for a component's kind everywhere. */
import type { ComponentKind } from "@torvel/creator-core/components/qualified-names";
import {
  AppWindow,
  BookOpen,
  Box,
  Braces,
  CalendarClock,
  FileText,
  Folder,
  GitBranch,
  Hand,
  Layers,
  Link,
  Milestone,
  Plug,
  RectangleEllipsis,
  Sparkles,
  SquareFunction,
  SquareMenu,
  Stamp,
  Table2,
  Variable,
  Workflow,
  Zap,
  type LucideIcon,
} from "lucide-react";
import { createElement, type CSSProperties } from "react";
import { KIND_META } from "../creator/kinds.ts";
import "./kind-icon.css";

/** A component's kind, and the few other things that stand beside components in lists. */
export type IconKind =
  | ComponentKind
  | "feature"
  | "knowledge"
  | "file"
  | "group"
  | "gate"
  | "manual";

/**
 * A full Record, so a kind added to IconKind without an icon here fails to compile.
 */
const KIND_ICON: Record<IconKind, LucideIcon> = {
  function: SquareFunction,
  form: SquareMenu,
  field: RectangleEllipsis,
  report: Table2,
  page: AppWindow,
  page_snippet: Braces,
  workflow: Workflow,
  schedule: CalendarClock,
  action: Zap,
  approval: Stamp,
  blueprint: GitBranch,
  batch: Layers,
  connection: Link,
  variable: Variable,
  feature: Sparkles,
  knowledge: BookOpen,
  file: FileText,
  group: Folder,
  gate: Milestone,
  manual: Hand,
};

/**
 * Takes any string, and an unknown kind gets the plain box. Object.hasOwn keeps inherited names
 * such as "constructor" from being taken for icons.
 */
function iconOf(kind: string): LucideIcon {
  return Object.hasOwn(KIND_ICON, kind) ? KIND_ICON[kind as IconKind] : Box;
}

/**
 * Related kinds share a family: field takes the colours of form, action those of workflow. Kinds
 * left out, such as file or gate, become "neutral" in kindTint.
 */
const KIND_TINT: Partial<Record<string, string>> = {
  function: "function",
  form: "form",
  field: "form",
  report: "report",
  page: "page",
  page_snippet: "page",
  connection: "page",
  variable: "page",
  workflow: "workflow",
  action: "workflow",
  approval: "approval",
  blueprint: "blueprint",
  schedule: "schedule",
  batch: "batch",
};

/** The family whose colours a kind takes. */
export function kindTint(kind: string): string {
  return KIND_TINT[kind] ?? "neutral";
}

/**
 * "field" gives var(--kind-form) and "file" gives var(--kind-neutral), so a new family in
 * KIND_TINT also needs a custom property of that name in the styles.
 */
export function kindColor(kind: string): string {
  return `var(--kind-${kindTint(kind)})`;
}

/** What a kind is called in hover texts. */
function kindNoun(kind: string): string {
  return Object.hasOwn(KIND_META, kind) ? KIND_META[kind as ComponentKind].label : kind;
}

export interface KindIconProps {
  kind: string;
  size?: number;
  className?: string;
  strokeWidth?: number;
  style?: CSSProperties;
}

/**
 * Hidden from screen readers, so the kind has to be named by text or a title near the icon.
 */
export function KindIcon({ kind, size = 16, strokeWidth = 1.6, ...others }: KindIconProps) {
  return createElement(iconOf(kind), { size, strokeWidth, "aria-hidden": true, ...others });
}

/** Small glyphs take a stronger stroke, or they fade beside text. */
export function PlanKindGlyph({ size = 14, ...others }: KindIconProps) {
  // At 13 px the stroke is 1.8, at the default 14 it is 1.7. A strokeWidth from the caller wins,
  // as the rest is spread after it.
  return <KindIcon size={size} strokeWidth={size <= 13 ? 1.8 : 1.7} {...others} />;
}

export interface KindBadgeProps {
  kind: string;
  size?: "sm" | "md";
  title?: string;
}

/**
 * The colour is set on the span, and the glyph inherits it because lucide icons draw in
 * currentColor. Without a title the hover text is the kind's label, or the kind itself when
 * KIND_META has no entry.
 */
export function KindBadge({ kind, size = "md", title }: KindBadgeProps) {
  return (
    <span
      className="kit-kind-badge"
      data-size={size}
      title={title ?? kindNoun(kind)}
      style={{ color: kindColor(kind) }}
    >
      <PlanKindGlyph kind={kind} size={size === "sm" ? 12 : 13} />
    </span>
  );
}

export interface TreeKindIconProps extends Omit<KindIconProps, "strokeWidth"> {
  colored?: boolean;
}

export function TreeKindIcon({ kind, size = 14, colored = true, ...others }: TreeKindIconProps) {
  const color = kind === "group" ? "var(--ink-3)" : kindColor(kind);
  // A connection is a plug here but a link in KindIcon. The caller's style is spread last, so its
  // color or flex overrides the ones set here.
  return createElement(kind === "connection" ? Plug : iconOf(kind), {
    size,
    strokeWidth: size <= 13 ? 2 : 1.7,
    "aria-hidden": true,
    ...others,
    style: { flex: "none", ...(colored && { color }), ...others.style },
  });
}

export interface KindTileProps {
  kind: string;
  size?: number;
  selected?: boolean;
  className?: string;
}

/**
 * The glyph takes 0.6 of the tile, rounded: 22 gives 13, which TreeKindIcon draws with its
 * stronger stroke of 2. The glyph is uncoloured so that it follows the tile. A selected tile sets
 * no inline colour, since that would override what the stylesheet gives for data-selected.
 */
export function KindTile({ kind, size = 22, selected, className = "" }: KindTileProps) {
  return (
    <span
      className={`kit-kind-badge ${className}`}
      data-selected={selected || undefined}
      style={{ width: size, height: size, color: selected ? undefined : kindColor(kind) }}
    >
      <TreeKindIcon kind={kind} size={Math.round(size * 0.6)} colored={false} />
    </span>
  );
}
