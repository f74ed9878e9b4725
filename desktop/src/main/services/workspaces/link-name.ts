import { parse } from "node:path";

/** The link name to suppose for an export of which only the file's name is known. */
export function linkNameFromFile(path: string): string {
  const name = parse(path)
    .name.replace(/\.ds$/i, "")
    // A browser's mark of a second download, then the day that Creator puts behind the name.
    .replace(/\s*\(\d+\)$/, "")
    .replace(/[_\s-]?\d{4}-\d{2}-\d{2}(?:T[\d-]+)?Z?$/i, "")
    .replace(/\W+/g, "_")
    .replace(/^_+|_+$/g, "");
  return name || "imported_app";
}
