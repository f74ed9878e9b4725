import type { ComponentScript, OtherDetail } from "@torvel/contracts/mirror/component-detail";
import { useState } from "react";
import { displayNameOf } from "../creator/kinds.ts";
import { useScriptFindings } from "../editor/lint-script.ts";
import { SegmentedControl } from "../kit/choices.tsx";
import { CodeText } from "./code-text.tsx";
import { FindingsButton } from "./findings.tsx";
import type { DetailViewProps } from "./function-view.tsx";
import { scheduleSummary } from "./schedule-summary.ts";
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
  const [part, setPart] = useState("0");
  const showsStructure = part === "structure" && json !== undefined;
  const script = scripts[Number(part)] ?? scripts[0];
  const code = showsStructure ? json : (script?.code ?? "");
  const lint = useScriptFindings(showsStructure ? "" : code, {
    context: kind === "schedule" ? "schedule" : "workflow",
    saved: true,
    boundForm: form ?? null,
  });
  const name = displayNameOf(componentRef);
  const runs = kind === "schedule" ? json && scheduleSummary(json) : form && `on ${form}`;
  const parts = [
    ...scripts.map((each, place) => ({ value: String(place), label: eventLabel(each) })),
    ...(json ? [{ value: "structure", label: "Structure" }] : []),
  ];
  const choice = parts.length > 1 && (
    <SegmentedControl
      ariaLabel="Script"
      size="sm"
      wrap
      value={showsStructure ? "structure" : String(scripts.indexOf(script!))}
      onChange={setPart}
      options={parts}
    />
  );
  const fitsHeader = parts.length <= MOST_PARTS_IN_HEADER;
  return (
    <div className="viewer-detail">
      <ViewerHeader
        title={name}
        kind={kind}
        facts={[runs, showsStructure || !script ? path : script.path]}
        tools={
          <>
            <FindingsButton lint={lint} />
            {fitsHeader && choice}
          </>
        }
      />
      {!fitsHeader && <div className="viewer-parts">{choice}</div>}
      {!showsStructure && script?.criteria && (
        <p className="viewer-criteria">
          Runs when <span className="code">{script.criteria}</span>
        </p>
      )}
      <CodeText
        workspaceId={workspaceId}
        componentRef={componentRef}
        part={part}
        code={code}
        label={`${name} · ${showsStructure ? "structure" : "script"}`}
        language={showsStructure ? "text" : "deluge"}
        lint={lint}
      />
    </div>
  );
}

function eventLabel({ event, field }: ComponentScript): string {
  const words = event.charAt(0).toUpperCase() + event.slice(1);
  return field ? `${words} · ${field}` : words;
}
