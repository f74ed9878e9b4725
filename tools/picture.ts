/**
 * `npm run picture -- <route or command> [arguments as JSON]` starts the built application with the
 * sample application in it, goes to that screen and writes pictures of it.
 *
 *     npm run picture -- home
 *     npm run picture -- settings/appearance --light --size 1100x700
 *     npm run picture -- ui.searchMirror --empty
 *
 * `--empty` leaves the sample application out.
 */
import { call, prepare, runCommand, startApplication } from "./application.ts";
import { hasDisplay, virtualDisplay } from "./display.ts";
import { takePicture } from "./pictures.ts";

/** The commands that lead to the routes a person may name here. */
const COMMAND_OF_ROUTE: Record<string, string> = {
  home: "ui.openHome",
  explorer: "ui.openExplorer",
  search: "ui.searchMirror",
  settings: "ui.openSettings",
};

const args = process.argv.slice(2);
const light = takeFlag("--light");
const empty = takeFlag("--empty");
const size = takeValue("--size") ?? "1600x1000";
const [target = "home", json] = args;

await prepare();
const display = hasDisplay() ? null : await virtualDisplay(size);
const application = await startApplication({ env: display?.env ?? {} });
try {
  const { page } = application;
  const [width = 1600, height = 1000] = size.split("x").map(Number);
  await page.setViewportSize({ width, height });
  if (!empty) await call(page, "demo.ensureWorkspace", { completeOnboarding: true });
  if (light) await call(page, "settings.update", { patch: { appearance: { theme: "light" } } });
  const [route = "", section] = target.split("/");
  const command = COMMAND_OF_ROUTE[route] ?? target;
  await runCommand(page, command, json ? JSON.parse(json) : section ? { section } : undefined);
  const name = `${target.replaceAll(/[^\w.-]+/g, "-")}-${light ? "light" : "dark"}-${size}.png`;
  console.log(await takePicture(page, `pictures/${name}`));
} finally {
  await application.close();
  display?.close();
}

function takeFlag(name: string): boolean {
  const at = args.indexOf(name);
  if (at >= 0) args.splice(at, 1);
  return at >= 0;
}

function takeValue(name: string): string | undefined {
  const at = args.indexOf(name);
  return at >= 0 ? args.splice(at, 2)[1] : undefined;
}
