/** Turns one line of a list of changes into what its row shows. */
import type { ComponentKind } from "../creator/kinds.ts";

/** New, removed (a minus sign, not a hyphen) or edited. */
export type ChangeSign = "+" | "−" | "~";

export interface ChangeLine {
  /** The change in words, such as "Added field Email (Email) on Contact". */
  label: string;
  kind?: ComponentKind;
  name?: string;
  change?: "create" | "modify" | "delete";
  shipMode?: "auto" | "guided" | "gate";
}

export interface ChangeParts {
  sym: ChangeSign;
  kind: ComponentKind | "special";
  name: string;
  /** May be empty. */
  detail: string;
}

export interface ChangeGlyph extends ChangeParts {
  /** The kind in a word, beside its icon. */
  word: ComponentKind | "special" | "gate";
}

const SIGN_OF_CHANGE = { create: "+", delete: "−", modify: "~" } as const;

const GATE_LABEL_PATTERN = /^\s*(?:added\s+)?gate\b[\s:]*/i;

export function changeGlyph({ label, kind, name, change, shipMode }: ChangeLine): ChangeGlyph {
  if (shipMode === "gate" || (!kind && GATE_LABEL_PATTERN.test(label))) {
    const title = label.replace(GATE_LABEL_PATTERN, "").trim();
    return { sym: "+", kind: "special", name: title || label, detail: "Test gate", word: "gate" };
  }
  const parsed = parseChangeLabel(label);
  if (!kind) return { ...parsed, word: parsed.kind };
  // Only the label tells a field's form.
  const isField = kind === "field" && parsed.kind === "field";
  return {
    sym: change ? SIGN_OF_CHANGE[change] : parsed.sym,
    kind,
    name: isField ? parsed.name : (name ?? parsed.name),
    detail: parsed.detail,
    word: kind,
  };
}

const FIELD_LABEL =
  /^(added?|created?|removed?|deleted?|edit(?:ed)?|updated?|changed?|modify|modified)\s+field\s+([a-z_]\w*)(?:\s*\(((?:[^()]|\([^()]*\))*)\))?\s+(?:to|on|in|from)\s+([a-z_]\w*)/i;
const KIND_WORDS: readonly ComponentKind[] = [
  "function",
  "form",
  "field",
  "report",
  "page",
  "workflow",
  "schedule",
  "action",
  "approval",
  "blueprint",
  "batch",
  "connection",
  "variable",
];
const GENERAL_LABEL = new RegExp(
  String.raw`^(created?|added?|new|edit(?:ed)?|updated?|modified|modify|changed?|rewrote|removed?|deleted?|disabled?|enabled?)\s+(?:(${KIND_WORDS.join("|")})\s+)?(.+)$`,
  "i",
);
/** A component's name, dotted or not. */
const CHANGE_NAME_PATTERN = /[A-Za-z_]\w*(?:\.[A-Za-z_]\w*)*/;
const USUAL_DETAIL: Record<ChangeSign, string> = { "+": "New", "−": "Removed", "~": "Edited" };

/** Any text gives an answer: what names no change reads as an edited function. */
export function parseChangeLabel(label: string): ChangeParts {
  const text = label.trim();
  const [, fieldVerb, field, type, form] = FIELD_LABEL.exec(text) ?? [];
  if (fieldVerb !== undefined) {
    const sym = signOf(fieldVerb);
    const detail = type ?? (sym === "+" ? "New" : "Edited");
    return { sym, kind: "field", name: `${form}.${field}`, detail };
  }
  const [, verb, kindWord, rest = ""] = GENERAL_LABEL.exec(text) ?? [];
  if (verb === undefined) {
    const name = CHANGE_NAME_PATTERN.exec(text)?.[0] ?? text;
    return { sym: "~", kind: "function", name, detail: "" };
  }
  const sym = signOf(verb);
  const found = CHANGE_NAME_PATTERN.exec(rest);
  const name = found?.[0] ?? rest.trim();
  const told = found ? rest.slice(found.index + name.length).trim() : "";
  return {
    sym,
    kind: kindOf(kindWord) ?? (name.includes(".") ? "function" : "form"),
    name,
    detail: told.replace(/^[·,:-]\s*/, "") || USUAL_DETAIL[sym],
  };
}

function signOf(verb: string): ChangeSign {
  if (/^(?:remove|delete)/i.test(verb)) return "−";
  return /^(?:create|add|new)/i.test(verb) ? "+" : "~";
}

function kindOf(word: string | undefined): ComponentKind | undefined {
  return KIND_WORDS.find((kind) => kind === word?.toLowerCase());
}
