import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";
import { useMemo, type ReactNode } from "react";
import { ComponentEditor } from "../editor/component-editor.tsx";
import { findSecretSpans } from "../editor/secret-spans.ts";
import { fileKey, useNavigation } from "../navigation/navigation.ts";
import type { ComponentRef } from "../creator/kinds.ts";
import { useFindingsShown } from "./findings.tsx";

export interface CodeTextProps {
  workspaceId: string;
  componentRef: ComponentRef;
  /** Which of the component's texts it is. */
  part: string;
  code: string;
  label: string;
  language?: "deluge" | "text";
  lint?: readonly LintDiagnostic[];
  notice?: ReactNode;
}

/** One text of a component, with its secrets masked and its findings shown. */
export function CodeText({ workspaceId, componentRef, part, code, ...others }: CodeTextProps) {
  const key = fileKey(componentRef);
  const inline = useFindingsShown((findings) => findings.shown);
  const reveal = useNavigation(({ lineRequest }) =>
    lineRequest?.fileKey === key ? lineRequest : null,
  );
  const secrets = useMemo(() => findSecretSpans(code), [code]);
  return (
    <ComponentEditor
      code={code}
      version={`${workspaceId}|${key}|${part}`}
      inline={inline}
      secrets={secrets}
      reveal={reveal}
      {...others}
    />
  );
}
