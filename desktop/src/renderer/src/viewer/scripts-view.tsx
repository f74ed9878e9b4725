/*
 * Shows one script of a workflow or schedule at a time, with the structure as a last choice where
 * there is one. useShownPart picks the part, and its id decides the code, the findings, the path
 * in the header and the criteria above the text. The control for choosing stands in the header, or
 * in a row below it when there are too many parts.
 */
import type { ComponentScript, OtherDetail } from "@torvel/contracts/mirror/component-detail";
import { displayNameOf } from "../creator/kinds.ts";
import { useScriptFindings } from "../editor/lint-script.ts";
import { SegmentedControl } from "../kit/choices.tsx";
import { CodeText } from "./code-text.tsx";
import { FindingsButton } from "./findings.tsx";
import type { DetailViewProps } from "./function-view.tsx";
import { scheduleSummary } from "./schedule-summary.ts";
import { useShownPart } from "./shown-part.ts";
import { ViewerHeader } from "./viewer-header.tsx";

const MOST_PARTS_IN_HEADER = 3;

/** The scripts of a workflow or schedule, one at a time, and when each of them runs. */
export function ScriptsView({
  workspaceId,
  componentRef,
  detail,
}: DetailViewProps<OtherDetail & { scripts: readonly ComponentScript[] }>) {
  const { scripts, json, kind, path } = detail;
  // Whoever opened the component may not have known its form.
  const form = detail.ref.parent ?? componentRef.parent;
  const parts = [
    ...scripts.map((script, place) => ({
      id: String(place),
      label: eventLabel(script),
      path: script.path,
    })),
    ...(json ? [{ id: "structure", label: "Structure", path }] : []),
  ];
  const [part = "0", setPart] = useShownPart(componentRef, parts);
  // The id of a script is its place, so "1" gives the second one. "structure" becomes NaN and
  // finds none, and the code then falls back to the JSON.
  const script = scripts[Number(part)];
  const code = script?.code ?? json ?? "";
  // A hook must run at every render, so the structure hands in an empty text instead of skipping
  // the call.
  const lint = useScriptFindings(script ? code : "", {
    context: kind === "schedule" ? "schedule" : "workflow",
    saved: true,
    boundForm: form ?? null,
  });
  const name = displayNameOf(componentRef);
  // A schedule's summary comes from its JSON, other kinds name their form; the header drops the
  // fact if it is null or empty.
  const runs = kind === "schedule" ? json && scheduleSummary(json) : form && `on ${form}`;
  const choice = parts.length > 1 && (
    <SegmentedControl
      ariaLabel="Script"
      size="sm"
      wrap
      value={part}
      onChange={setPart}
      options={parts.map(({ id, label }) => ({ value: id, label }))}
    />
  );
  const fitsHeader = parts.length <= MOST_PARTS_IN_HEADER;
  return (
    <div className="viewer-detail">
      <ViewerHeader
        title={name}
        kind={kind}
        facts={[runs, script?.path ?? path]}
        tools={
          <>
            <FindingsButton lint={lint} />
            {fitsHeader && choice}
          </>
        }
      />
      {!fitsHeader && <div className="viewer-parts">{choice}</div>}
      {script?.criteria && (
        <p className="viewer-criteria">
          Runs when <span className="code">{script.criteria}</span>
        </p>
      )}
      <CodeText
        workspaceId={workspaceId}
        componentRef={componentRef}
        part={part}
        path={script?.path}
        code={code}
        label={`${name} · ${script ? "script" : "structure"}`}
        language={script ? "deluge" : "text"}
        lint={lint}
      />
    </div>
  );
}

/**
 * Raises only the first letter: "on success" with the field "Status" gives "On success · Status".
 */
function eventLabel({ event, field }: ComponentScript): string {
  const words = event.charAt(0).toUpperCase() + event.slice(1);
  return field ? `${words} · ${field}` : words;
}
