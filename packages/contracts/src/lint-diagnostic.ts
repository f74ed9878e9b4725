/** One finding of the linter. Lines and columns count from 1, columns in UTF-16 units. */
export interface LintDiagnostic {
  ruleId: string;
  severity: "error" | "warning" | "info";
  /** Plain text in which a run between two backquotes is code. */
  message: string;
  line: number;
  column: number;
  endLine: number;
  endColumn: number;
  fix?: LintFix;
  /** A rule of the knowledge pack, or `topic:` and a topic. */
  knowledgeRef?: string;
}

export interface LintFix {
  title: string;
  /** Offsets into the linted text, the end exclusive. */
  edits: { start: number; end: number; text: string }[];
}
