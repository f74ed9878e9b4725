/**
 * `npm run picture -- <route or command> [arguments as JSON]` starts the built application with the
 * sample application in it, goes to that screen and writes pictures of it. It also names the texts and
 * controls there that some people can't read or use.
 *
 *     npm run picture -- home
 *     npm run picture -- settings/appearance --light --size 1100x700
 *     npm run picture -- explorer --fail mirror.tree
 *     npm run picture -- ui.searchMirror --all
 *
 * `--all` takes it dark and light, large and small; `--fail` lets a method of the main process fail;
 * `--empty` leaves the sample application out.
 */
import type { Settings } from "@torvel/contracts/settings/settings-schema";
import { call, prepare, runCommand, startApplication } from "./application.ts";
import { quietDisplay } from "./display.ts";
import { faultsOf, takePicture } from "./pictures.ts";

/** The commands that lead to the routes a person may name here. */
const COMMAND_OF_ROUTE: Record<string, string> = {
  home: "ui.openHome",
  explorer: "ui.openExplorer",
  search: "ui.searchMirror",
  settings: "ui.openSettings",
};

const args = process.argv.slice(2);
const all = takeFlag("--all");
const light = takeFlag("--light");
const empty = takeFlag("--empty");
const failing = takeValue("--fail");
const size = takeValue("--size") ?? "1600x1000";
const [target = "home", json] = args;
const themes: Settings["appearance"]["theme"][] = all
  ? ["dark", "light"]
  : [light ? "light" : "dark"];
const sizes = all ? ["1600x1000", "1100x700"] : [size];

await prepare();
const display = await quietDisplay(sizes[0]);
const application = await startApplication({ env: display.env });
try {
  const { page } = application;
  if (!empty) await call(page, "demo.ensureWorkspace", { completeOnboarding: true });
  if (failing) {
    const error = { code: "internal", message: "The file could not be read" };
    await call(page, "test.setRpcFixtures", { fixtures: { [failing]: { error } } });
  }
  const [route = "", section] = target.split("/");
  const command = COMMAND_OF_ROUTE[route] ?? target;
  await runCommand(page, command, json ? JSON.parse(json) : section ? { section } : undefined);
  for (const theme of themes) {
    await call(page, "settings.update", { patch: { appearance: { theme } } });
    for (const each of sizes) {
      const [width = 1600, height = 1000] = each.split("x").map(Number);
      await page.setViewportSize({ width, height });
      const name = `${target.replaceAll(/[^\w.-]+/g, "-")}-${theme}-${each}.png`;
      console.log(await takePicture(page, `pictures/${name}`));
    }
    for (const fault of await faultsOf(page)) console.log(`  ${fault}`);
  }
} finally {
  await application.close();
  display.close();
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
