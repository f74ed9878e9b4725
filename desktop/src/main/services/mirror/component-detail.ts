/** One component as people and the agent read it: from the index, with the texts of its files. */
import type {
  ComponentDetail,
  ComponentScript,
  FormDetail,
  FunctionDetail,
  OtherDetail,
} from "@torvel/contracts/mirror/component-detail";
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import {
  attributesOf,
  flagsOf,
  type IndexedComponent,
  type IndexHandle,
  refOf,
} from "./index-handle.ts";
import { scriptPlaces, variableText } from "./mirror-json.ts";
import { storedLint } from "./mirror-lint.ts";

/** A file of the workspace without its last line break; null when it can't be read. */
export type ReadMirrorFile = (path: string) => string | null;

export function getComponent(
  handle: IndexHandle,
  ref: ComponentRef,
  readFile: ReadMirrorFile,
): ComponentDetail | null {
  // The row decides from here on, not the ref: its kind selects the reader, and its qname has the
  // stored spelling.
  const row = handle.rowFor(ref);
  if (!row) return null;
  if (row.kind === "function") return functionDetail(handle, row, readFile);
  if (row.kind === "form") return formDetail(handle, row);
  return otherDetail(handle, row, row.kind, readFile);
}

function functionDetail(
  handle: IndexHandle,
  row: IndexedComponent,
  readFile: ReadMirrorFile,
): FunctionDetail {
  const { qname, path, paramsJson, changedAt } = row;
  // Triggers count as callers, so a workflow or batch that starts the function is listed too. What
  // the function itself calls is read from plain calls only.
  const callers = handle.stmt(
    `SELECT DISTINCT src_qname AS other FROM edges
     WHERE dst_qname = ? AND kind IN ('calls', 'triggers') ORDER BY 1`,
  );
  const callees = handle.stmt(
    "SELECT DISTINCT dst_qname AS other FROM edges WHERE src_qname = ? AND kind = 'calls' ORDER BY 1",
  );
  // Takes either statement, since both have the function's qname as their one parameter and name
  // their column alike.
  const others = (edges: typeof callers) =>
    (edges.all(qname) as { other: string }[]).map(({ other }) => other);
  return {
    kind: "function",
    qname,
    signature: row.signature ?? "",
    returnType: row.returnType ?? "void",
    params: paramsJson === null ? [] : (JSON.parse(paramsJson) as FunctionDetail["params"]),
    code: (path && readFile(path)) ?? "",
    path: path ?? "",
    contentHash: row.contentHash ?? "",
    calledBy: others(callers),
    calls: others(callees),
    lint: storedLint(handle, qname),
    flags: flagsOf(row),
    ...(changedAt && { lastChangedAt: changedAt }),
  };
}

function formDetail(handle: IndexHandle, row: IndexedComponent): FormDetail {
  const names = (kind: "report" | "schedule" | "action") =>
    handle.children(row.qname, kind).map(({ name }) => name);
  return {
    kind: "form",
    qname: row.qname,
    linkName: row.name,
    displayName: row.displayName,
    fields: attributesOf(row).fields ?? [],
    workflows: handle.children(row.qname, "workflow").flatMap((workflow) => {
      const { events = [], recordEvent } = attributesOf(workflow);
      // A workflow without events still gets one entry, with an empty event; one with two events
      // gets two entries of the same name.
      const names = events.length > 0 ? events.map(({ event }) => event) : [""];
      return names.map((event) => ({
        name: workflow.name,
        event,
        ...(recordEvent && { recordEvent }),
      }));
    }),
    reports: names("report"),
    schedules: names("schedule"),
    actions: names("action"),
    path: row.path ?? "",
  };
}

function otherDetail(
  handle: IndexHandle,
  row: IndexedComponent,
  kind: OtherDetail["kind"],
  readFile: ReadMirrorFile,
): OtherDetail {
  // A field's row names its form's file.
  const files = kind === "field" ? [] : handle.files(row.qname);
  // Undefined for a field, whose list is empty, and for other components that have no JSON file.
  const jsonPath = files.find((path) => path.endsWith(".json"));
  // Only a component without a JSON file falls back to the index. A JSON file that is listed but
  // can't be read gives null, and the answer then has no json at all.
  const json = jsonPath === undefined ? textWithoutFile(row, readFile) : readFile(jsonPath);
  // An empty text means that there is no code to show, and the property is left out below.
  const code = joinedCode(files, readFile);
  return {
    kind,
    qname: row.qname,
    ref: refOf(row),
    title: row.displayName || row.name,
    ...(json !== null && { json }),
    ...(code !== "" && { code }),
    path: row.path ?? jsonPath ?? "",
    ...((kind === "workflow" || kind === "schedule") &&
      jsonPath !== undefined &&
      json !== null &&
      scriptsOf(json, jsonPath, readFile)),
    ...(kind === "page" && pageParts(files, readFile)),
  };
}

function textWithoutFile(row: IndexedComponent, readFile: ReadMirrorFile): string | null {
  const { kind, name, path, attrsJson } = row;
  // The index holds no values: the application's file has them, without their secrets.
  if (kind === "variable") return variableText((path && readFile(path)) || "", name);
  // Parsed and written again just for the indentation; a row without attributes gives an empty
  // object.
  return JSON.stringify(JSON.parse(attrsJson ?? "{}"), null, 2);
}

function joinedCode(files: readonly string[], readFile: ReadMirrorFile): string {
  const scripts = files.filter((path) => /\.(?:deluge|zml)$/.test(path));
  // A single script stands as it is. With several, each gets a comment line with its file name
  // above it, so that a reader can tell where one ends: a page's files appear under "//
  // script.deluge" and "// page.zml".
  if (scripts.length === 1) return readFile(scripts[0]!) ?? "";
  return scripts
    .map((path) => `// ${path.slice(path.lastIndexOf("/") + 1)}\n${readFile(path) ?? ""}`)
    .join("\n\n");
}

function scriptsOf(
  json: string,
  jsonPath: string,
  readFile: ReadMirrorFile,
): { scripts?: ComponentScript[] } {
  // The places come from the JSON, and their order is kept. A script whose file can't be read
  // stays in the list with empty code, so the others keep their places. When no places can be
  // told, the scripts property is absent, which differs from an empty list.
  const scripts = scriptPlaces(json, jsonPath)?.map((place) => ({
    ...place,
    code: readFile(place.path) ?? "",
  }));
  return scripts ? { scripts } : {};
}

function pageParts(
  files: readonly string[],
  readFile: ReadMirrorFile,
): Pick<OtherDetail, "pageScript" | "pageLayout"> {
  // The page's script decides: without one in the list, neither part is given. The script comes
  // with its path, the layout as bare text.
  const path = files.find((file) => file.endsWith("/script.deluge"));
  if (path === undefined) return {};
  const code = readFile(path);
  const layoutPath = files.find((file) => file.endsWith("/page.zml"));
  const layout = layoutPath === undefined ? null : readFile(layoutPath);
  // Null means unreadable and leaves the part out, while an empty file is still shown as an empty
  // text.
  return {
    ...(code !== null && { pageScript: { path, code } }),
    ...(layout !== null && { pageLayout: layout }),
  };
}
