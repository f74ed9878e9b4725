/** The window's pages come from the interface folder, under Torvel's own scheme. */
import { extname, normalize, resolve, sep } from "node:path";
import type { SchemeHandler } from "../platform/types.ts";

export const SHELL_ORIGIN = "app://torvel";
export const SHELL_START = `${SHELL_ORIGIN}/index.html`;

const CONTENT_TYPE: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".woff2": "font/woff2",
  ".woff": "font/woff",
  ".ttf": "font/ttf",
  ".otf": "font/otf",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".wasm": "application/wasm",
  ".txt": "text/plain; charset=utf-8",
};

export const SHELL_CSP = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "worker-src 'self' blob:",
  "connect-src 'self'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-src 'none'",
  "frame-ancestors 'none'",
].join("; ");

export interface ShellAsset {
  file: string;
  contentType: string;
}

/** Null for whatever may not be served, whether it exists or not. */
export function resolveShellAsset(rootDir: string, address: string): ShellAsset | null {
  const parts = /^app:\/\/torvel(\/[^?#]*)?(?:[?#]|$)/i.exec(address);
  const path = parts && decoded(parts[1] ?? "");
  if (path === null || /[\0\\]/.test(path)) return null;

  const root = resolve(rootDir);
  const inside = normalize(path === "" || path === "/" ? "/index.html" : path);
  const file = resolve(root, inside.replace(/^[/\\]+/, ""));
  const contentType = CONTENT_TYPE[extname(file).toLowerCase()];
  if (!file.startsWith(root + sep) || contentType === undefined) return null;
  return { file, contentType };
}

export function createShellProtocolHandler(
  rootDir: string,
  readFile: (path: string) => Promise<Uint8Array>,
): SchemeHandler {
  return async ({ url, method }) => {
    if (method !== "GET" && method !== "HEAD") return { status: 405, headers: {}, body: "" };
    const asset = resolveShellAsset(rootDir, url);
    const body = asset && (await readFile(asset.file).catch(() => null));
    if (!asset || !body) return { status: 404, headers: {}, body: "" };

    const headers: Record<string, string> = {
      "content-type": asset.contentType,
      "x-content-type-options": "nosniff",
      "cache-control": "no-cache",
    };
    if (asset.contentType.startsWith("text/html")) headers["content-security-policy"] = SHELL_CSP;
    return { status: 200, headers, body: method === "HEAD" ? "" : body };
  };
}

function decoded(path: string): string | null {
  try {
    return decodeURIComponent(path);
  } catch {
    return null;
  }
}
