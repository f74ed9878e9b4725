/** What searching the mirror finds. */
import type { ComponentKind, ComponentRef } from "../creator/component-ref.ts";
import type { Mention } from "../rpc/shared/mention.ts";

/** A component found by its name. */
export interface SearchHit {
  qname: string;
  ref: ComponentRef;
  title: string;
  subtitle?: string;
  signature?: string;
  score: number;
  flags: string[];
  /** Lines of code. */
  loc?: number;
}

/** A line of code that matches. */
export interface GrepHit {
  qname: string;
  path: string;
  line: number;
  snippet: string;
}

/** Where a form or field is used. */
export interface UsageHit {
  /** The component that uses it. */
  qname: string;
  ref: ComponentRef;
  /** 0 when the use stands in no line of code. */
  line: number;
  mode: "read" | "insert" | "update" | "delete" | "write";
  snippet: string;
}

export interface MentionSuggestion {
  id: string;
  kind: ComponentKind | "feature" | "knowledge" | "file" | "special";
  label: string;
  detail?: string;
  /** What choosing it puts into the message. */
  mention: Mention;
  group: MentionGroup;
  tokensEst?: number;
}

export type MentionGroup =
  | "suggested"
  | "functions"
  | "forms"
  | "fields"
  | "reports"
  | "pages"
  | "workflows"
  | "schedules"
  | "features"
  | "knowledge"
  | "files"
  | "special";
