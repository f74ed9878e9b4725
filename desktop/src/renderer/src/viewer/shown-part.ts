import { useState } from "react";
import type { ComponentRef } from "../creator/kinds.ts";
import { fileKey, useNavigation, type LineRequest } from "../navigation/navigation.ts";

/** The newest request to show a line of this component. */
export function useLineRequest(ref: ComponentRef): LineRequest | null {
  const key = fileKey(ref);
  return useNavigation(({ lineRequest }) => (lineRequest?.fileKey === key ? lineRequest : null));
}

/**
 * Which text of a component is shown: the one chosen last, by the user or by a request for a line that
 * stands in it.
 */
export function useShownPart<Part extends string>(
  ref: ComponentRef,
  parts: readonly { id: Part; path?: string | undefined }[],
): [Part | undefined, (part: Part) => void] {
  const request = useLineRequest(ref);
  const [chosen, choose] = useState<{ part: Part | null; after: LineRequest | null }>({
    part: null,
    after: null,
  });
  const asked =
    request?.path !== undefined && request !== chosen.after
      ? parts.find(({ path }) => path === request.path)
      : undefined;
  const shown = asked ?? parts.find(({ id }) => id === chosen.part) ?? parts[0];
  return [shown?.id, (part) => choose({ part, after: request })];
}
