/**
 * Which text of a component an edit belongs to. One grammar of keys for everybody who writes or reads
 * them: `Orders.sync`, `page:Home#script`, `wf:Orders/On_Create#0`, `sched:Nightly#0`.
 * Keys compare without regard to case.
 */
import type { ComponentRef } from "@torvel/creator-core/components/qualified-names";

export type SaveTarget =
  | { kind: "function"; qname: string }
  | { kind: "page-script"; page: string }
  | {
      kind: "workflow-action";
      workflow: string;
      builder: "workflow" | "schedule";
      /** Counts the actions of the workflow or schedule from 0. */
      index: number;
      count: number;
      form?: string;
    };

export interface EditTarget {
  key: string;
  saveTarget: SaveTarget;
}

export function editTargetKey(target: SaveTarget): string {
  if (target.kind === "function") return target.qname;
  if (target.kind === "page-script") return `page:${target.page}#script`;
  if (target.builder === "schedule") return `sched:${target.workflow}#${target.index}`;
  const form = target.form ? `${target.form}/` : "";
  return `wf:${form}${target.workflow}#${target.index}`;
}

/** The edit target of a component opened from the explorer; null when it has no text to edit. */
export function editTargetFor(ref: ComponentRef): EditTarget | null {
  const saveTarget = saveTargetFor(ref);
  return saveTarget && { key: editTargetKey(saveTarget), saveTarget };
}

function saveTargetFor({ kind, name, parent }: ComponentRef): SaveTarget | null {
  if (name === "") return null;
  switch (kind) {
    case "function":
      // Some records carry the qualified name; edits are kept under the bare one.
      return { kind: "function", qname: name.replace(/^fn:/, "") };
    case "page":
      return { kind: "page-script", page: name };
    case "workflow":
    case "schedule": {
      const form = kind === "workflow" && parent ? { form: parent } : {};
      return {
        kind: "workflow-action",
        workflow: name,
        builder: kind,
        index: 0,
        count: 1,
        ...form,
      };
    }
    default:
      return null;
  }
}

/** Tells which edit keys belong to a component: one component can hold several texts. */
export function editTargetMatcher(ref: ComponentRef): (key: string) => boolean {
  const name = ref.name.toLowerCase();
  const parent = ref.parent?.toLowerCase();
  switch (ref.kind) {
    case "function":
      return (key) => key.toLowerCase() === name;
    case "page":
      return (key) => key.toLowerCase() === `page:${name}#script`;
    case "schedule":
      return (key) => key.toLowerCase().startsWith(`sched:${name}#`);
    case "workflow":
      return (key) => {
        const [, form, workflow] = /^wf:(?:([^/]+)\/)?(.+)#/.exec(key.toLowerCase()) ?? [];
        return workflow === name && (!parent || !form || form === parent);
      };
    default:
      return () => false;
  }
}
