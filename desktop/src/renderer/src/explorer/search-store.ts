/** The code search as it was left, so that coming back to it goes on. */
import { create } from "zustand";

interface CodeSearch {
  pattern: string;
  regex: boolean;
  caseSensitive: boolean;
  namespaces: string;
  /** Components that hide their matches. */
  closed: ReadonlySet<string>;
  cursor: string | null;
}

export const useCodeSearch = create<CodeSearch>(() => ({
  pattern: "",
  regex: false,
  caseSensitive: false,
  namespaces: "",
  closed: new Set(),
  cursor: null,
}));
