/**
 * Pictures of the window over the sample application, to look at while building screens:
 *
 *   node tools/window-pictures.ts home="route=home" code="route=explorer&open=fn:Orders.Create"
 *
 * Each is taken dark and light, at 1600 × 1000 and at 1100 × 700, into `pictures/`; texts of too little
 * contrast are named. What an address can say stands in desktop/src/renderer/development/main.ts.
 */
import { join } from "node:path";
import { chromium } from "playwright-core";
import { createServer } from "vite";
import { takePicture } from "./pictures.ts";

const SIZES = [
  { width: 1600, height: 1000 },
  { width: 1100, height: 700 },
];

const root = join(import.meta.dirname, "..");

const server = await createServer({
  configFile: join(root, "desktop/src/renderer/vite.config.ts"),
  server: { port: 0, hmr: false, watch: null },
  logLevel: "error",
});
await server.listen();
const address = server.resolvedUrls?.local[0] ?? "";

const browser = await chromium.launch({
  executablePath: process.env["TORVEL_BROWSER"] ?? "/usr/bin/chromium",
  args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
});
for (const asked of process.argv.slice(2)) {
  const [name = "", ...query] = asked.split("=");
  for (const theme of ["dark", "light"]) {
    const page = await browser.newPage();
    page.on("pageerror", (error) => console.error(`${name}: ${error.message}`));
    page.on(
      "console",
      (line) => line.type() === "error" && console.error(`${name}: ${line.text()}`),
    );
    for (const size of SIZES) {
      await page.setViewportSize(size);
      await page.goto(`${address}development/?theme=${theme}&${query.join("=")}`);
      await takePicture(page, `pictures/${name}-${theme}-${size.width}.png`);
    }
    const texts = await page.evaluate<string[]>("lowContrastTexts()");
    for (const text of texts) console.log(`${name}, ${theme}: ${text}`);
    await page.close();
  }
}
await browser.close();
await server.close();
