/*
 * Shows a function: a header with its facts and tools, its code, and what calls it or is called by
 * it. The reference lists go both to the popovers in the header and to the rail beside the code,
 * and the findings both to their button and to the code text.
 */
import type { FunctionDetail } from "@torvel/contracts/mirror/component-detail";
import { displayNameOf, type ComponentRef } from "../creator/kinds.ts";
import { relativeAgeLabel } from "../text/ages.ts";
import { CodeText } from "./code-text.tsx";
import { FindingsButton } from "./findings.tsx";
import { RefPopovers, RefRail } from "./references.tsx";
import { ViewerHeader } from "./viewer-header.tsx";

/**
 * What the views of a component take in common; only the type of the detail differs.
 */
export interface DetailViewProps<Detail> {
  workspaceId: string;
  componentRef: ComponentRef;
  detail: Detail;
}

export function FunctionView({
  workspaceId,
  componentRef,
  detail,
}: DetailViewProps<FunctionDetail>) {
  const { code, calledBy, calls, lint, returnType, lastChangedAt } = detail;
  // Counts the pieces between line breaks, so empty code is "1 line" and a closing line break adds
  // one.
  const lines = code.split("\n").length;
  const name = displayNameOf(componentRef);
  return (
    <div className="viewer-detail">
      <ViewerHeader
        title={name}
        kind="function"
        facts={[
          returnType !== "void" && `returns ${returnType}`,
          `${lines} ${lines === 1 ? "line" : "lines"}`,
          lastChangedAt && `edited ${relativeAgeLabel(lastChangedAt)}`,
        ]}
        tools={
          <>
            <FindingsButton lint={lint} />
            <RefPopovers calledBy={calledBy} calls={calls} />
          </>
        }
      />
      <div className="viewer-columns">
        <CodeText
          workspaceId={workspaceId}
          componentRef={componentRef}
          part="code"
          code={code}
          label={`${name} · function`}
          lint={lint}
        />
        <RefRail calledBy={calledBy} calls={calls} />
      </div>
    </div>
  );
}
