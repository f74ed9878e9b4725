import { type ComponentRef, parseQname } from "@torvel/creator-core/components/qualified-names";
import type { ServiceContext } from "../../core/service-context.ts";

/** What is asked of the mirror service, which may be missing. */
interface MirrorTexts {
  functionSource(workspaceId: string, name: string): Promise<string | null> | string | null;
  getComponent(
    workspaceId: string,
    ref: ComponentRef,
  ): Promise<{ code?: unknown } | null> | { code?: unknown } | null;
}

/** A component's code as it was last read from Creator; null when there is none to be had. */
export async function liveTextOf(
  { services }: ServiceContext,
  workspaceId: string,
  qname: string,
): Promise<string | null> {
  if (!services.has("mirror" as never)) return null;
  const mirror: MirrorTexts = services.get("mirror" as never);
  const ref = parseQname(qname);
  try {
    if (!ref || ref.kind === "function") {
      return await mirror.functionSource(workspaceId, ref?.name ?? qname);
    }
    const code = (await mirror.getComponent(workspaceId, ref))?.code;
    return typeof code === "string" ? code : null;
  } catch {
    return null;
  }
}
