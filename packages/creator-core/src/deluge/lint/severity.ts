/** How severities compare, and the caps that experience with saved code put on some rules. */
import type { LintSeverity } from "./diagnostic.ts";

const RANK: Readonly<Record<LintSeverity, number>> = { info: 0, warning: 1, error: 2 };

export function severityRank(severity: LintSeverity): number {
  return RANK[severity];
}

/** The milder of the two. */
export function lowerSeverity(a: LintSeverity, b: LintSeverity): LintSeverity {
  return RANK[a] <= RANK[b] ? a : b;
}

/** Rules that turned out milder than their catalogue row when measured on code in production. */
export const SEVERITY_CALIBRATION: Readonly<Record<string, LintSeverity>> = {
  DLG009: "warning",
  DLG035: "warning",
  DLG039: "info",
  DLG053: "warning",
  DLG112: "warning",
  DLG114: "warning",
  DLG126: "info",
};

/** Errors in a draft that Creator nevertheless accepted in saved code. */
export const SAVED_CODE_SEVERITY: Readonly<Record<string, LintSeverity>> = {
  DLG054: "warning",
  DLG055: "warning",
  DLG101: "warning",
  DLG104: "warning",
  DLG115: "warning",
};

export function calibratedSeverity(id: string, severity: LintSeverity): LintSeverity {
  return lowerSeverity(severity, SEVERITY_CALIBRATION[id] ?? severity);
}

export function savedCodeSeverity(id: string, severity: LintSeverity): LintSeverity {
  return lowerSeverity(severity, SAVED_CODE_SEVERITY[id] ?? severity);
}
