/**
 * Imports point one way, towards plainer code. This check refuses any other import.
 * The map is in ARCHITECTURE.md.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, posix, relative, sep } from "node:path";

/** An area of the project, told by the start of its path, and the areas it may import from. */
interface Area {
  path: string;
  from: string[];
  /** May import Node's own modules. */
  node: boolean;
}

const CORE = "packages/creator-core/src/";
const CONTRACTS = "packages/contracts/src/";
const ANYWHERE = [
  "components",
  "model",
  "ds",
  "fields",
  "apply",
  "deluge",
  "secrets",
  "hashes",
  "demo",
];
const IN_NODE = ["files", "history", "mirror", "index", "pipeline", "jobs"];
const anywhere = [
  CONTRACTS,
  `${CORE}code-operations`,
  ...ANYWHERE.map((folder) => `${CORE}${folder}/`),
];
const library = [CONTRACTS, CORE];

/** The longest path that fits a file decides. */
export const AREAS: Area[] = [
  { path: CONTRACTS, from: [], node: false },
  { path: CORE, from: anywhere, node: false },
  ...IN_NODE.map((folder) => ({ path: `${CORE}${folder}/`, from: library, node: true })),
  { path: "desktop/src/main/platform/", from: [CONTRACTS], node: true },
  { path: "desktop/src/main/worker/", from: library, node: true },
  {
    path: "desktop/src/main/core/",
    from: [...library, "desktop/src/main/platform/types"],
    node: true,
  },
  {
    path: "desktop/src/main/services/",
    from: [...library, "desktop/src/main/core/", "desktop/src/main/platform/types"],
    node: true,
  },
  // The one file that knows the list of all services.
  {
    path: "desktop/src/main/core/service-registry",
    from: [...library, "desktop/src/main/"],
    node: true,
  },
  // Gives tests the whole kernel over the platform in memory.
  {
    path: "desktop/src/main/core/test-context",
    from: [...library, "desktop/src/main/core/", "desktop/src/main/platform/"],
    node: true,
  },
  // It also tells the application's version.
  {
    path: "desktop/src/main/main",
    from: [...library, "desktop/src/main/", "desktop/package.json"],
    node: true,
  },
  { path: "desktop/src/main/", from: [...library, "desktop/src/main/"], node: true },
  { path: "desktop/src/window-bridge/", from: [CONTRACTS], node: false },
  { path: "desktop/src/renderer/", from: [...anywhere, "desktop/src/window-bridge/"], node: false },
];

const IMPORT =
  /(?:^|\n)\s*(import|export)\s(type\s)?[^"';]*?from\s*"([^"]+)"|import\(\s*"([^"]+)"\s*\)|(?:^|\n)import\s*"([^"]+)"/g;

function areaOf(file: string): Area | undefined {
  return AREAS.filter((area) => file.startsWith(area.path)).sort(
    (a, b) => b.path.length - a.path.length,
  )[0];
}

function resolveImport(file: string, specifier: string): string | null {
  if (specifier.startsWith(".")) return posix.join(posix.dirname(file), specifier);
  const own = /^@torvel\/(contracts|creator-core)\/(.+)$/.exec(specifier);
  return own ? `packages/${own[1]}/src/${own[2]}` : null;
}

/** A service may see another service's types, never its code: it asks the locator. */
function isOtherService(file: string, target: string): boolean {
  const service = /^desktop\/src\/main\/services\/([^/]+)\//;
  const [own, other] = [service.exec(file)?.[1], service.exec(target)?.[1]];
  return own !== undefined && other !== undefined && own !== other;
}

/** The imports of a file that cross a border the wrong way, each as a sentence. */
export function wrongImports(file: string, source: string): string[] {
  const area = areaOf(file);
  if (!area) return [];
  const isTest = /\.test\.tsx?$/.test(file);
  const wrong: string[] = [];
  for (const match of source.matchAll(IMPORT)) {
    const specifier = match[3] ?? match[4] ?? match[5] ?? "";
    const typeOnly = match[2] !== undefined;
    if (specifier.startsWith("node:") && !area.node && !isTest) {
      wrong.push(`${file} runs outside Node too and can't import ${specifier}`);
      continue;
    }
    const target = resolveImport(file, specifier);
    if (target === null) continue;
    if (isOtherService(file, target)) {
      if (!typeOnly && !isTest) wrong.push(`${file} may import only types from ${target}`);
      continue;
    }
    const allowed =
      target.startsWith(area.path) || area.from.some((path) => target.startsWith(path));
    if (!allowed && !isTest) wrong.push(`${file} may not import ${target}`);
  }
  return wrong;
}

function* sources(folder: string): Generator<string> {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.name === "node_modules" || entry.name === "dist") continue;
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* sources(path);
    else if (/\.tsx?$/.test(entry.name)) yield path;
  }
}

if (import.meta.main) {
  const root = dirname(import.meta.dirname);
  const wrong = ["packages", "desktop"].flatMap((folder) =>
    [...sources(join(root, folder))].flatMap((path) =>
      wrongImports(relative(root, path).split(sep).join("/"), readFileSync(path, "utf8")),
    ),
  );
  for (const line of wrong) console.log(line);
  process.exit(wrong.length > 0 ? 1 : 0);
}
