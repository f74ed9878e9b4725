import type { FunctionDetail } from "@torvel/contracts/mirror/component-detail";
import { useRef } from "react";
import { displayNameOf, type ComponentRef } from "../creator/kinds.ts";
import { useElementWidth } from "../kit/hooks.ts";
import { relativeAgeLabel } from "../text/ages.ts";
import { CodeText } from "./code-text.tsx";
import { FindingsButton } from "./findings.tsx";
import { RefPopovers, RefRail } from "./references.tsx";
import { ViewerHeader } from "./viewer-header.tsx";

/** Below it the code would have no room beside the references. */
const LEAST_WIDTH_WITH_RAIL = 860;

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
  const view = useRef<HTMLDivElement>(null);
  const width = useElementWidth(view);
  const narrow = width > 0 && width < LEAST_WIDTH_WITH_RAIL;
  const lines = code.split("\n").length;
  const name = displayNameOf(componentRef);
  return (
    <div ref={view} className="viewer-detail">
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
            {narrow && <RefPopovers calledBy={calledBy} calls={calls} />}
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
        {!narrow && <RefRail calledBy={calledBy} calls={calls} />}
      </div>
    </div>
  );
}
