/** Where a web address leads, read from a text of which some parts aren't known. */
import { endpointSegments } from "./shared-hosts.ts";
import { UNKNOWN } from "./text-folding.ts";

export interface WebTarget {
  /** Null when the text names no web host, or none that is known. */
  host: string | null;
  /** On a host that many owners share: the host with the path that names one of them. */
  endpoint: string | null;
  /** The host, or its endpoint, is settled only when the script runs. */
  dynamic: boolean;
}

const NOWHERE: WebTarget = { host: null, endpoint: null, dynamic: false };
const DYNAMIC: WebTarget = { host: null, endpoint: null, dynamic: true };

const SCHEME = /^[A-Za-z][A-Za-z0-9+.-]*:/;
const BARE_HOST = /^([A-Za-z0-9-]+(?:\.[A-Za-z0-9-]+)+)(?::\d+)?(?=[/?#\0]|$)/;

export function webTarget(address: string): WebTarget {
  const text = address.replace(/[\t\r\n]/g, "").replace(/^[\u0001-\u0020]+/, "");
  if (text.startsWith(UNKNOWN)) return DYNAMIC;
  const written = SCHEME.exec(text)?.[0] ?? "";
  // `example.com:443` begins with a host, not with a scheme.
  const scheme = written.includes(".") ? "" : written.toLowerCase();
  const isWeb = scheme === "" || scheme === "http:" || scheme === "https:";
  const afterScheme = text.slice(scheme.length);
  if (!afterScheme.startsWith("//")) {
    const bare = scheme === "" ? BARE_HOST.exec(afterScheme) : null;
    if (bare) return onHost(bare[1]!.toLowerCase(), afterScheme.slice(bare[0].length));
    return isWeb && text.includes(UNKNOWN) ? DYNAMIC : NOWHERE;
  }
  if (!isWeb) return NOWHERE;
  const authority = /^[^/?#\s"']*/.exec(afterScheme.slice(2))![0];
  const rest = afterScheme.slice(2 + authority.length);
  const host = authority
    .slice(authority.lastIndexOf("@") + 1)
    .replace(/:\d*$/, "")
    .toLowerCase();
  // Also refuses what browsers and servers may read differently: a backslash, an unknown part.
  const isCertain = /^[a-z0-9.-]+$/.test(host) && !/[\\\p{Cc}]/u.test(authority);
  return isCertain && /^(?:[/?#]|$)/.test(rest) ? onHost(host, rest) : DYNAMIC;
}

function onHost(host: string, rest: string): WebTarget {
  const path = rest.split(/[?#]/, 1)[0]!;
  const cut = path.indexOf(UNKNOWN);
  const parts = (cut < 0 ? path : path.slice(0, cut)).toLowerCase().split("/");
  // The part before an unknown one may go on.
  if (cut >= 0) parts.pop();
  const known = parts.filter((part) => part !== "");
  const count = endpointSegments(host, known);
  if (count === null) return { host, endpoint: null, dynamic: false };
  if (cut >= 0 && known.length < count) return { host, endpoint: null, dynamic: true };
  return { host, endpoint: [host, ...known.slice(0, count)].join("/"), dynamic: false };
}
