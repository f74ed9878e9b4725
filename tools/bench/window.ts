/**
 * Times the window in a real browser over an application of 20,000 functions, without a main process:
 * from an input to the frame that shows its effect, and how long the page's thread worked for it.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { build, preview } from "vite";

const ROUNDS = 5;
const root = join(import.meta.dirname, "../..");
const configFile = join(root, "desktop/src/renderer/vite.config.ts");
const outDir = mkdtempSync(join(tmpdir(), "torvel-bench-"));
await build({
  configFile,
  logLevel: "error",
  build: {
    outDir,
    rolldownOptions: { input: join(root, "desktop/src/renderer/development/index.html") },
  },
});
const server = await preview({ configFile, build: { outDir }, preview: { port: 0 } });
const address = server.resolvedUrls?.local[0] ?? "";

const browser = await chromium.launch({
  executablePath: process.env["TORVEL_BROWSER"] ?? "/usr/bin/chromium",
  args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
});
const page = await browser.newPage({ viewport: { width: 1600, height: 1000 } });
const devtools = await page.context().newCDPSession(page);
await devtools.send("Performance.enable", { timeDomain: "threadTicks" });

const started = performance.now();
await page.goto(`${address}development/?many=20000&route=explorer`);
await page.waitForSelector("[role=treeitem]");
console.log(`  first tree after ${Math.round(performance.now() - started)} ms`);
await page.evaluate(`
  globalThis.typed = (selector, text) => {
    const input = document.querySelector(selector);
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(input, text);
    input.dispatchEvent(new Event("input", { bubbles: true }));
  };
  globalThis.row = (text) =>
    [...document.querySelectorAll("[role=treeitem]")].find((each) => each.textContent.startsWith(text));
  globalThis.shown = (test) => new Promise((resolve) => {
    const look = () => requestAnimationFrame(() => test() ? setTimeout(resolve) : look());
    look();
  });
`);

const FILTER = "[data-testid=explorer-filter]";
const filterFor = (text: string) => `typed("${FILTER}", "${text}")`;
const heading = (name: string) =>
  `document.querySelector(".viewer-title")?.textContent === "${name}" && document.querySelector(".cm-line")`;

await time("filter, all match", filterFor("function"), "row('Function_0')", filterFor(""));
await time("filter, 20 match", filterFor("function_199"), "!row('Function_0')", filterFor(""));
await page.evaluate(filterFor("function_1"));
const [long, other] = ["Function_1", "Function_10"].map((name) => `Generated_0.${name}`);
await time(
  "open 2,000 lines",
  "row('Function_1void').click()",
  heading(long ?? ""),
  "row('Function_10void').click()",
);
await time(
  "switch the tab",
  "document.querySelector('[data-testid=tab-file]').click()",
  `!(${heading(other ?? "")})`,
  "document.querySelectorAll('[data-testid=tab-file]')[1].click()",
);
const PALETTE = "[data-testid=palette-input]";
const press = (key: string, more = "") =>
  `(document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent("keydown", { key: "${key}", bubbles: true, cancelable: true, ${more} }))`;
const paletteRows = "document.querySelector('.palette-row')";
await time("open the palette", press("k", "ctrlKey: true"), paletteRows, press("Escape"));
await page.evaluate(press("k", "ctrlKey: true"));
await time(
  "type into the palette",
  `typed("${PALETTE}", "order")`,
  `${paletteRows}?.dataset.kind === "component"`,
  `typed("${PALETTE}", ">")`,
);
await page.evaluate(press("Escape"));
const scroll = (selector: string) =>
  `for (let i = 0; i < 40; i++) { document.querySelector("${selector}").scrollTop += 700; await shown(() => true); }`;
await time("40 frames of scrolling code", scroll(".cm-scroller"), "true");
await time("40 frames of scrolling the tree", scroll("[role=tree]"), "true");

await browser.close();
await server.close();
rmSync(outDir, { recursive: true });

/** `done` is looked at in every frame; `back` restores what was before. */
async function time(label: string, act: string, done: string, back = ""): Promise<void> {
  const waits: number[] = [];
  const works: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const before = await threadTime();
    waits.push(
      await page.evaluate<number>(`(async () => {
        const started = performance.now();
        ${act};
        await shown(() => ${done});
        return performance.now() - started;
      })()`),
    );
    works.push((await threadTime()) - before);
    await page.evaluate(
      `(async () => { ${back}; await shown(() => true); await shown(() => true); })()`,
    );
  }
  const [first = 0] = waits;
  const best = (values: number[]) => `${Math.min(...values).toFixed(0)} ms`;
  console.log(
    `  ${label.padEnd(34)} first ${first.toFixed(0)} ms, best ${best(waits)}, of work ${best(works)}`,
  );
}

async function threadTime(): Promise<number> {
  const { metrics } = await devtools.send("Performance.getMetrics");
  return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0) * 1000;
}
