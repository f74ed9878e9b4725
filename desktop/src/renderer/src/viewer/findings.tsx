/*
 * Draws the button that tells how many findings the code has, toned by the worst of them, and
 * keeps in one store whether their messages show. A click flips that store, so whatever reads it
 * changes with the button.
 */
import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";
import { severityRank } from "@torvel/creator-core/deluge/lint/severity";
import { TriangleAlert } from "lucide-react";
import { create } from "zustand";
import { Button } from "../kit/button.tsx";
import { Tooltip } from "../kit/overlays.tsx";

/** Whether findings show their messages in the code: one choice for all files. */
export const useFindingsShown = create<{ shown: boolean }>(() => ({ shown: true }));

const TONE = { error: "danger", warning: "warning", info: "info" } as const;

/** Counts the findings, and shows or hides their messages. */
export function FindingsButton({ lint }: { lint: readonly LintDiagnostic[] }) {
  const shown = useFindingsShown((findings) => findings.shown);
  // Sorts a copy, highest rank first, so the caller's list keeps its order. An empty list has no
  // worst finding, and the button is then not drawn.
  const [worst] = lint.toSorted((a, b) => severityRank(b.severity) - severityRank(a.severity));
  if (!worst) return null;
  return (
    <Tooltip content={shown ? "Hide the messages in the code" : "Show the messages in the code"}>
      <Button
        variant="ghost"
        size="sm"
        className="viewer-findings"
        aria-pressed={shown}
        data-tone={TONE[worst.severity]}
        testId="findings"
        onClick={() => useFindingsShown.setState({ shown: !shown })}
      >
        <TriangleAlert size={13} aria-hidden />
        <span className="numbers">
          {lint.length} {lint.length === 1 ? "finding" : "findings"}
        </span>
      </Button>
    </Tooltip>
  );
}
