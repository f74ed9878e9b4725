/**
 * `npm start`: opens Torvel in this very process; without a display on a virtual one, with a
 * picture of its window.
 */
import { join } from "node:path";
import { chooseUserData } from "../desktop/src/main/core/user-data-folder.ts";
import { connect, MAIN, prepare } from "./application.ts";
import { hasDisplay, virtualDisplay } from "./display.ts";

await prepare();

const args = process.argv.slice(2);
const display = hasDisplay() ? null : await virtualDisplay();
if (display) {
  Object.assign(process.env, display.env, { TORVEL_DEBUG_PORT: "0" });
  process.on("exit", display.close);
}
if (!display) console.log("Torvel opens. Close its window or press Ctrl+C to end it.");
// The application reads its own path here, and starts with it again when the user logs in.
process.argv[1] = MAIN;
await import(MAIN);

if (display) {
  console.log("This machine has no display, so Torvel runs on a virtual one.");
  const { takePicture } = await import("./pictures.ts");
  const { userData } = chooseUserData({ packaged: false, environment: process.env, args });
  const { page, disconnect } = await connect(userData);
  const file = await takePicture(page, join("pictures", "torvel.png"));
  await disconnect();
  console.log(`A picture of its window: ${file}\nCtrl+C ends it.`);
}
