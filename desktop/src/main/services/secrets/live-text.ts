import { parseQname } from "@torvel/creator-core/components/qualified-names";
import type { ServiceContext } from "../../core/service-context.ts";

/** A component's code as it was last read from Creator; null when there is none to be had. */
export async function liveTextOf(
  { services }: ServiceContext,
  workspaceId: string,
  qname: string,
): Promise<string | null> {
  const mirror = services.find("mirror");
  if (!mirror) return null;
  const ref = parseQname(qname);
  try {
    if (!ref || ref.kind === "function") {
      return mirror.functionSource(workspaceId, ref?.name ?? qname);
    }
    const component = mirror.getComponent(workspaceId, ref);
    return component && "code" in component ? (component.code ?? null) : null;
  } catch {
    return null;
  }
}
