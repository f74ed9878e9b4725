/*
 * Answers questions about lint findings from two sources. A loose text is linted on the spot,
 * while findings of indexed components are read back from the `lints` table, where each is stored
 * as JSON. A single component is first resolved to its row, whose qualified name selects the
 * findings.
 */
import type { MirrorLintDiagnostic } from "@torvel/contracts/rpc/areas/mirror";
import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";
import { TorvelError } from "../../core/torvel-error.ts";
import { type IndexedComponent, type IndexHandle, normalizeQname, refOf } from "./index-handle.ts";

const MAX_FINDINGS = 500;

/** A text that belongs to no feature, checked against the application. */
export async function lintText(
  handle: IndexHandle | null,
  code: string,
): Promise<LintDiagnostic[]> {
  const schema = handle?.meta("lintSchema");
  // Loaded on the first call, so reading stored findings never needs the engine.
  const { lintDeluge } = await import("@torvel/creator-core/deluge/lint/engine");
  return lintDeluge(code, { context: "function", ...(schema && { schema }) });
}

export function lintOf(handle: IndexHandle, name: string): LintDiagnostic[] {
  const row = handle.row(normalizeQname(name));
  if (!row) throw new TorvelError("not_found", `${name} is not in the mirror`);
  return storedLint(handle, row.qname);
}

/** In the order of the script. */
export function storedLint(handle: IndexHandle, qname: string): LintDiagnostic[] {
  const findings = handle.stmt(
    "SELECT diag_json AS json FROM lints WHERE qname = ? ORDER BY line, col",
  );
  return (findings.all(qname) as { json: string }[]).map(
    ({ json }) => JSON.parse(json) as LintDiagnostic,
  );
}

/** The findings of the whole application, the gravest first. */
export function allLint(handle: IndexHandle): MirrorLintDiagnostic[] {
  // The join condition keeps findings whose component is deleted or absent; their
  // `components.qname` is null, so they get no `ref`. Sorting comes before the limit, so what is
  // cut off is the least grave.
  const rows = handle
    .stmt(
      `SELECT diag_json AS json, components.qname, kind, parent_qname AS parentQname
       FROM lints LEFT JOIN components ON components.qname = lints.qname AND deleted_at IS NULL
       ORDER BY CASE severity WHEN 'error' THEN 0 WHEN 'warning' THEN 1 ELSE 2 END,
         lints.qname, line
       LIMIT ${MAX_FINDINGS}`,
    )
    .all() as ({ json: string } & Pick<IndexedComponent, "qname" | "kind" | "parentQname">)[];
  return rows.map(({ json, ...row }) => ({
    ...(JSON.parse(json) as LintDiagnostic),
    ...(row.qname !== null && { ref: refOf(row) }),
  }));
}
