/** `npm start`: opens Torvel; without a display on a virtual one, with a picture of its window. */
import { spawn } from "node:child_process";
import { join } from "node:path";
import { chooseUserData } from "../desktop/src/main/core/user-data-folder.ts";
import { connect, MAIN, prepare } from "./application.ts";
import { hasDisplay, virtualDisplay } from "./display.ts";
import { takePicture } from "./pictures.ts";

const args = process.argv.slice(2);
await prepare();

const display = hasDisplay() ? null : await virtualDisplay();
const debugging = display ? { ...display.env, TORVEL_DEBUG_PORT: "0" } : {};
const child = spawn(process.execPath, [MAIN, ...args], {
  stdio: "inherit",
  env: { ...process.env, ...debugging },
});
// Ctrl+C reaches the application too, which ends in its own time.
process.on("SIGINT", () => {});
process.on("SIGTERM", () => child.kill("SIGTERM"));
child.on("exit", (code) => {
  display?.close();
  process.exit(code ?? 1);
});

if (display) {
  console.log("This machine has no display, so Torvel runs on a virtual one.");
  const { userData } = chooseUserData({ packaged: false, environment: process.env, args });
  const { page, disconnect } = await connect(userData, child);
  const file = await takePicture(page, join("pictures", "torvel.png"));
  await disconnect();
  console.log(`A picture of its window: ${file}\nCtrl+C ends it.`);
}
