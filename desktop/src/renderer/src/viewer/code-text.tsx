import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";
import { lazy, Suspense, useMemo, type ReactNode } from "react";
import { findSecretSpans } from "../editor/secret-spans.ts";
import { fileKey } from "../navigation/navigation.ts";
import type { ComponentRef } from "../creator/kinds.ts";
import { useFindingsShown } from "./findings.tsx";
import { useLineRequest } from "./shown-part.ts";

export interface CodeTextProps {
  workspaceId: string;
  componentRef: ComponentRef;
  /** Which of the component's texts it is. */
  part: string;
  /** Its file in the mirror. */
  path?: string | undefined;
  code: string;
  label: string;
  language?: "deluge" | "text";
  lint?: readonly LintDiagnostic[];
  notice?: ReactNode;
}

/** A third of the window's code, for which the first picture need not wait. */
const ComponentEditor = lazy(async () => {
  const { ComponentEditor: editor } = await import("../editor/component-editor.tsx");
  return { default: editor };
});

/** One text of a component, with its secrets masked and its findings shown. */
export function CodeText({
  workspaceId,
  componentRef,
  part,
  path,
  code,
  ...others
}: CodeTextProps) {
  const inline = useFindingsShown((findings) => findings.shown);
  const request = useLineRequest(componentRef);
  const isElsewhere = request?.path !== undefined && path !== undefined && request.path !== path;
  const secrets = useMemo(() => findSecretSpans(code), [code]);
  return (
    <Suspense>
      <ComponentEditor
        code={code}
        version={`${workspaceId}|${fileKey(componentRef)}|${part}`}
        inline={inline}
        secrets={secrets}
        reveal={isElsewhere ? null : request}
        {...others}
      />
    </Suspense>
  );
}
