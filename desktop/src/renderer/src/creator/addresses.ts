/** Which of Creator's hosts an address names, and whether it belongs to the application at work. */
import { DC_HOSTS, dcRegistrableDomains, safeHost } from "@torvel/contracts/creator/addresses";
import type { AppRef } from "@torvel/contracts/creator/app-ref";

export type HostRole = "builder" | "live" | "docs";
type Dc = AppRef["dc"];

/** Only plain https addresses without a query count. */
export function creatorHostRole(url: URL): { dc: Dc; role: HostRole } | null {
  const plain = !url.username && !url.password && !url.port && !url.search;
  if (url.protocol !== "https:" || !plain) return null;
  const host = url.hostname.toLowerCase();
  for (const { dc, builder, live } of Object.values(DC_HOSTS)) {
    if (dc === "demo") continue;
    if (host === safeHost(builder)) return { dc, role: "builder" };
    if (host === safeHost(live)) return { dc, role: "live" };
    if (host === `www.${dcRegistrableDomains(dc)[0]}`) return { dc, role: "docs" };
  }
  return null;
}

/** Ways to write a path that a server may read as another one. */
const AMBIGUOUS_PATH = /;|\/\/|%(?:2e|2f|5c|3b|00|25)/i;

/** The link shows the given application, or documentation. */
export function isAppCreatorUrl(text: string, app: AppRef | null): boolean {
  const url = URL.parse(text);
  const host = url && creatorHostRole(url);
  if (!host) return false;
  if (host.role === "docs") return true;
  // The parsed address has its dots resolved already, so the text itself is looked at.
  const rawPath = /^[^:]+:\/\/[^/?#]*([^?#]*)/.exec(text)?.[1] ?? "";
  if (!app || app.dc !== host.dc || AMBIGUOUS_PATH.test(rawPath)) return false;
  const segments = decodedSegments(url.pathname);
  if (host.role === "builder" && segments?.shift() !== "appbuilder") return false;
  return segments?.[0] === app.owner && segments[1] === app.app;
}

function decodedSegments(path: string): string[] | null {
  try {
    return path
      .split("/")
      .filter((segment) => segment !== "")
      .map((segment) => decodeURIComponent(segment));
  } catch {
    return null;
  }
}
