/** Where the components of the mirror lie, for whoever lays out a part of the application. */
import type { KnownFiles } from "../mirror/plan.ts";
import type { IndexDatabase } from "./schema.ts";

const IN_MIRROR = "mirror/".length;

export function readKnownFiles(db: IndexDatabase): KnownFiles {
  const rows = db.prepare("SELECT path, qname FROM files ORDER BY path").raw().all() as [
    path: string,
    qname: string | null,
  ][];
  const stems = new Map<string, string>();
  for (const [full, qname] of rows) {
    const path = full.slice(IN_MIRROR);
    const stem = qname === null ? null : stemOf(qname, path);
    if (qname !== null && stem !== null) stems.set(qname, stem);
  }
  return { paths: rows.map(([path]) => path.slice(IN_MIRROR)), stems };
}

/** Null for a file that doesn't tell it, such as one script of several. */
function stemOf(qname: string, path: string): string | null {
  const prefix = qname.slice(0, qname.indexOf(":"));
  const ending =
    prefix === "form"
      ? "/form.json"
      : prefix === "page"
        ? "/page.json"
        : prefix === "fn" || prefix === "snippet"
          ? ".deluge"
          : ".json";
  return path.endsWith(ending) ? path.slice(0, -ending.length) : null;
}
