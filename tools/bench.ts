/** Runs one of the measurements in `bench/`: `npm run bench -- pull`. */
import { readdirSync } from "node:fs";
import { join } from "node:path";

const folder = join(import.meta.dirname, "bench");
const names = readdirSync(folder)
  .filter((file) => file.endsWith(".ts") && !file.startsWith("large-"))
  .map((file) => file.slice(0, -".ts".length));
const [name = ""] = process.argv.splice(2, 1);
if (!names.includes(name)) {
  console.error(`Name what to measure: ${names.join(", ")}`);
  process.exit(2);
}
await import(join(folder, `${name}.ts`));
