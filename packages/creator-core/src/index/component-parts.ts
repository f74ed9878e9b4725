/** Puts together what the rows of each component are made from. */
import { hash } from "node:crypto";
import { type MirrorPlan, planMirror } from "../mirror/plan.ts";
import type { AppModel } from "../model/app-model.ts";
import { mapMirrorFiles, primaryPath } from "./mirror-owners.ts";
import type { CodeUnit, ComponentRow, ModelEdge, ModelRows } from "./model-rows.ts";
import { byCodeUnits } from "./ordering.ts";

export interface IndexedFile {
  /** Within the workspace folder. */
  path: string;
  /**
   * Null for a mirror file that belongs to no single component; it is still listed among the
   * files, but under no component.
   */
  qname: string | null;
  text: string;
  sha1: string;
}

export interface ComponentParts {
  row: ComponentRow;
  units: CodeUnit[];
  edges: ModelEdge[];
  files: IndexedFile[];
  /** Of a page: its scripts live in files of their own. */
  snippetFiles: IndexedFile[];
  path: string | null;
}

export interface MirroredModel {
  model: AppModel;
  /** Texts by path within the mirror folder. */
  files: Readonly<Record<string, string>>;
  /** The plan by which the files were named, when it isn't the model's own. */
  plan?: MirrorPlan;
}

/**
 * Rows come first, since units, edges and files are then attached by qualified name, and those
 * without a matching row are left out of `components`. Paths follow once the files are in place,
 * because they are chosen from them.
 */
export function gatherComponents(
  { rows, units, edges }: ModelRows,
  { model, files: texts, plan = planMirror(model) }: MirroredModel,
): { components: Map<string, ComponentParts>; files: IndexedFile[] } {
  const components = new Map<string, ComponentParts>();
  for (const row of rows) {
    // Made anew for each row: the arrays are filled by `push` below, so shared ones would mix the
    // components.
    const parts = { units: [], edges: [], files: [], snippetFiles: [] };
    components.set(row.qname, { row, ...parts, path: null });
  }
  for (const unit of units) components.get(unit.qname)?.units.push(unit);
  for (const edge of edges) components.get(edge.src)?.edges.push(edge);

  const files: IndexedFile[] = [];
  for (const [path, qname] of mapMirrorFiles(Object.keys(texts), plan)) {
    const text = texts[path]!;
    const file = { path: `mirror/${path}`, qname, text, sha1: hash("sha1", text) };
    files.push(file);
    // The same object goes into both lists, so a change to it would show in both.
    if (qname !== null) components.get(qname)?.files.push(file);
  }
  // Connections and variables have no file of their own here and point to this one, if the mirror
  // holds it.
  const appFile = texts["app.json"] === undefined ? null : "mirror/app.json";
  for (const component of components.values()) {
    const { kind } = component.row;
    if (kind === "connection" || kind === "variable") component.path = appFile;
    else if (kind !== "field") {
      component.path = primaryPath(
        kind,
        component.files.map(({ path }) => path),
      );
    }
  }
  // A second pass, because a field takes over the path of its parent, which the first pass must
  // have set whatever the order of the rows.
  for (const component of components.values()) {
    const { kind, parentQname } = component.row;
    const parent = components.get(parentQname ?? "");
    if (kind === "field") component.path = parent?.path ?? null;
    if (kind === "page_snippet") parent?.snippetFiles.push(...component.files);
  }
  return { components, files };
}

/** Equal for components whose rows are equal but for their place in the application. */
export function fingerprint(component: ComponentParts): string {
  const { row, units, edges, files, snippetFiles, path } = component;
  // The place is overwritten with null rather than removed, so the other values keep their
  // positions. The flags become sorted text without `has_secrets`, so neither their order nor that
  // flag changes the result.
  const columns = { ...row, path, flags: flagsText(row, false), ord: null, dsLine: null };
  // The order of units, edges and files counts: the same edges in another order give another hash.
  // An absent `boundForm` is written as null and so keeps its position. A page's hash also covers
  // its snippet files, so an edited snippet changes the page's fingerprint too.
  return hash(
    "sha1",
    JSON.stringify([
      Object.values(columns),
      units.map(({ code, context, boundForm, recordParams, linted }) => [
        hash("sha1", code),
        context,
        boundForm,
        recordParams,
        linted,
      ]),
      edges.map(({ dst, kind }) => [dst, kind]),
      files.map((file) => [file.path, file.sha1]),
      snippetFiles.map((file) => [file.path, file.sha1]),
    ]),
  );
}

/**
 * Sorts a copy, so the row's own flags stay as they are. With `withSecrets` false, `has_secrets`
 * is left out and the rest is kept.
 */
export function flagsText({ flags }: ComponentRow, withSecrets: boolean): string {
  return [...flags]
    .filter((flag) => withSecrets || flag !== "has_secrets")
    .sort(byCodeUnits)
    .join(",");
}

/** The file that holds a script; a component may have several. */
export function pathOfUnit({ code }: CodeUnit, { files, path }: ComponentParts): string | null {
  const scripts = files.filter((file) => file.path.endsWith(".deluge"));
  // With one script there is nothing to choose, so its text isn't compared; with none, the
  // component's own path serves.
  if (scripts.length < 2) return scripts[0]?.path ?? path;
  const trimmed = code.trim();
  // Compared without outer whitespace. If no text fits, the first script is taken; two units with
  // equal code also get the same file, the first that fits.
  return (scripts.find(({ text }) => text.trim() === trimmed) ?? scripts[0]!).path;
}
