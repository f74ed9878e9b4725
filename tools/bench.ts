/** `npm run bench -- <name>` runs `tools/bench/<name>.ts`, which prints its figures. */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

const folder = join(import.meta.dirname, "bench");
const names = readdirSync(folder)
  .filter((file) => file.endsWith(".ts"))
  .map((file) => file.slice(0, -3));
const name = process.argv[2] ?? "";
if (!names.includes(name)) {
  console.error(`npm run bench -- <name>, with one of: ${names.join(", ")}`);
  process.exit(2);
}
await import(pathToFileURL(join(folder, `${name}.ts`)).href);
