/** How components hang together. Components are named by their qualified names. */
import type { ComponentKind } from "../creator/component-ref.ts";

export interface CallGraph {
  root: string;
  nodes: { qname: string; kind: ComponentKind; label: string }[];
  edges: { from: string; to: string; kind: string; line?: number }[];
  /** There was more than the graph holds. */
  truncated: boolean;
}

/** The surroundings of the components that a plan touches. */
export interface PlanGraph {
  /** False while the workspace has no index; all else is empty then. */
  indexed: boolean;
  syncedAt?: string;
  nodes: PlanGraphNode[];
  edges: PlanGraphEdge[];
  /** Asked for, but not in the index. */
  missing: string[];
  /** For each component asked for, how many others lead to it and how many it leads to. */
  totals: Record<string, { in: number; out: number }>;
  truncated: boolean;
  /** Neighbours left out. */
  omitted: number;
}

export interface PlanGraphNode {
  qname: string;
  kind: ComponentKind;
  label: string;
  displayName?: string;
  parentQname?: string;
  role: "seed" | "context" | "neighbor";
  attrs?: PlanGraphNodeAttributes;
  flags?: string[];
}

/** Which of them a node has depends on its kind. */
export interface PlanGraphNodeAttributes {
  form?: string;
  recordEvent?: string;
  event?: string;
  eventField?: string;
  start?: string;
  frequency?: string;
  timeZone?: string;
  active?: boolean;
  reportType?: string;
  executionType?: string;
  fieldType?: string;
  lookupForm?: string;
  fieldCount?: number;
  signature?: string;
  returnType?: string;
}

export interface PlanGraphEdge {
  from: string;
  to: string;
  kind: string;
  line?: number;
  /** How many uses it stands for. */
  count: number;
}
