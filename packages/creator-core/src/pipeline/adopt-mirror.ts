/**
 * The index is sometimes rebuilt from the last export that was kept. Files that Torvel has written
 * since then are newer than that export: the index takes them as they are.
 */
import { hash } from "node:crypto";
import { parseFunctionText } from "../apply/function-records.ts";
import type { IndexDatabase } from "../index/schema.ts";
import { componentForPath } from "../mirror/plan.ts";
import type { MirrorFiles, renderMirrorFiles } from "../mirror/render.ts";
import type { AppModel } from "../model/app-model.ts";
import { sameName } from "./keep-refreshed.ts";
import { readTextWithin } from "./mirror-write.ts";

/** Also puts newer functions into the model. Paths are within the mirror folder. */
export function adoptNewerMirror(
  mirrorDir: string,
  model: AppModel,
  deps: { renderMirrorFiles: typeof renderMirrorFiles },
  recorded: ReadonlyMap<string, string>,
): { files: MirrorFiles; kept: string[] } {
  let files = deps.renderMirrorFiles(model);
  const newer = (): [path: string, text: string][] =>
    Object.entries(files).flatMap(([path, rendered]) => {
      const text = readOwnFile(mirrorDir, path, recorded);
      return text === null || text === rendered ? [] : [[path, text]];
    });

  const formNames = new Set(model.forms.map(({ linkName }) => linkName));
  const patched: string[] = [];
  let diverging = newer();
  for (const [path, text] of diverging) {
    const owner = componentForPath(path, model);
    if (owner?.kind !== "function") continue;
    const fn = model.functions.find(({ qname }) => sameName(qname, owner.name));
    if (!fn) continue;
    const code = text.replace(/\n$/, "");
    // A new first line brings another signature along.
    const parsed = parseFunctionText(code, formNames);
    Object.assign(fn, parsed && sameName(parsed.qname, fn.qname) ? parsed : { code });
    patched.push(path);
  }
  if (patched.length > 0) {
    files = deps.renderMirrorFiles(model);
    diverging = newer();
  }
  for (const [path, text] of diverging) files[path] = text;
  const rest = diverging.map(([path]) => path).filter((path) => !patched.includes(path));
  return { files, kept: [...patched, ...rest] };
}

/** The text of a file that Torvel itself wrote; null for any other. */
function readOwnFile(
  mirrorDir: string,
  path: string,
  recorded: ReadonlyMap<string, string>,
): string | null {
  const known = recorded.get(`mirror/${path}`);
  if (known === undefined) return null;
  const text = readTextWithin(mirrorDir, path);
  return text !== null && hash("sha1", text) === known ? text : null;
}

/** When the owner of each file last changed. Paths are within the mirror folder. */
export function changedAtOfFiles(
  db: IndexDatabase,
  paths: readonly string[],
): Map<string, string | null> {
  const changedAt = db
    .prepare(
      `SELECT changed_at FROM files JOIN components ON components.qname = files.qname
       WHERE files.path = ?`,
    )
    .pluck();
  return new Map(
    paths.map((path) => [path, (changedAt.get(`mirror/${path}`) as string | undefined) ?? null]),
  );
}

/** The owners did not change now; and the next export decides anew whether they are as it says. */
export function markAdopted(
  db: IndexDatabase,
  changedAtByPath: ReadonlyMap<string, string | null>,
): void {
  const mark = db.prepare(
    `UPDATE components SET changed_at = coalesce(?, changed_at), raw_hash = NULL
     WHERE qname = (SELECT qname FROM files WHERE path = ?)`,
  );
  db.transaction(() => {
    for (const [path, changedAt] of changedAtByPath) mark.run(changedAt, `mirror/${path}`);
  })();
}
