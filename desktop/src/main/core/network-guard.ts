/**
 * End-to-end runs never leave the computer: every request passes here first, those of browsing
 * sessions and those that the main process sends itself.
 */
import type { Platform, WebSession } from "../platform/types.ts";
import { isLoopback } from "./runtime-flags.ts";

export interface NetworkLog {
  /** Refused addresses without query and fragment, at most 200. */
  blocked: string[];
  allowedCount: number;
}

const LOCAL_SCHEMES = new Set([
  "app:",
  "file:",
  "devtools:",
  "chrome:",
  "chrome-extension:",
  "data:",
  "blob:",
  "about:",
  "torvel-demo:",
]);
const WEB_SCHEMES = new Set(["http:", "https:", "ws:", "wss:"]);
const MAX_BLOCKED = 200;

const log: NetworkLog = { blocked: [], allowedCount: 0 };

export function isAllowedE2EUrl(
  address: string,
  { devServerUrl }: { devServerUrl: string | null },
): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  if (LOCAL_SCHEMES.has(url.protocol)) return true;
  if (!WEB_SCHEMES.has(url.protocol)) return false;
  return (
    isLoopback(url.hostname) ||
    (devServerUrl !== null && url.origin === new URL(devServerUrl).origin)
  );
}

export function recordRequest(address: string, allowed: boolean): void {
  if (allowed) log.allowedCount += 1;
  else if (log.blocked.length < MAX_BLOCKED) log.blocked.push(address.replace(/[?#].*$/s, ""));
}

export function networkLog(): NetworkLog {
  return { blocked: [...log.blocked], allowedCount: log.allowedCount };
}

/**
 * The platform with the guard in front of its network: every session that anybody asks for, and
 * the fetch that belongs to none.
 */
export function installNetworkGuard(
  platform: Platform,
  options: { devServerUrl: string | null },
): Platform {
  const guarded = new WeakSet<WebSession>();

  function admit(address: string): boolean {
    const allowed = isAllowedE2EUrl(address, options);
    recordRequest(address, allowed);
    return allowed;
  }

  return {
    ...platform,
    session(partition) {
      const session = platform.session(partition);
      if (!guarded.has(session)) {
        guarded.add(session);
        session.filter(({ url }) => admit(url));
      }
      return session;
    },
    fetch: (input, init) => {
      const address = input instanceof Request ? input.url : String(input);
      if (!admit(address)) {
        return Promise.reject(new Error("This run may not leave the computer"));
      }
      return platform.fetch(input, init);
    },
  };
}
