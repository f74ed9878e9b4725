/** `npm test`: every check, with all that the end-to-end tests need. */
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { prepare } from "./application.ts";
import { hasDisplay, virtualDisplay } from "./display.ts";

await prepare();
const display = hasDisplay() ? null : await virtualDisplay();
const checks = ["types", "lint", "format", "borders", "tests", "application"];
const { status } = spawnSync(process.execPath, [join(import.meta.dirname, "check.ts"), ...checks], {
  stdio: "inherit",
  env: { ...process.env, ...display?.env },
});
display?.close();
process.exit(status ?? 1);
