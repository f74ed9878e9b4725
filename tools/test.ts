/** `npm test`: every check, also those of the whole application. */
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { prepare } from "./application.ts";

await prepare();
const checks = ["types", "lint", "format", "borders", "tests", "application"];
const { status } = spawnSync(process.execPath, [join(import.meta.dirname, "check.ts"), ...checks], {
  stdio: "inherit",
});
process.exit(status ?? 1);
