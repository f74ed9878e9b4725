/**
 * Times the real window over an application of 20,000 functions: from an input to the frame that shows
 * its effect, how long the page's thread worked for it, and its longest task. The times of the thread
 * don't count what other programs do meanwhile.
 */
import type { FunctionDetail } from "@torvel/contracts/mirror/component-detail";
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import { ACME_MODEL } from "@torvel/creator-core/demo/sample-application";
import { call, prepare, runCommand, startApplication } from "../application.ts";
import { quietDisplay } from "../display.ts";

/**
 * Keep this odd: `usual` takes the value at ROUNDS >> 1, which for 7 sorted values is index 3, the
 * exact middle.
 */
const ROUNDS = 7;
const FUNCTIONS = 20_000;
/**
 * Must divide FUNCTIONS evenly, since the quotient is the number of areas: 20,000 / 100 makes 200.
 */
const IN_NAMESPACE = 100;
const LINES = 2000;

await prepare();
const display = await quietDisplay();
const application = await startApplication({ env: display.env });
const { page } = application;
const browser = page.context().browser();
try {
  // Read before the reload below, because a reload starts a new timeline and the entry would then
  // belong to the second load.
  const paint = await page.evaluate("performance.getEntriesByName('first-paint')[0].startTime");
  console.log(`  ${"first paint of the page".padEnd(34)} ${Math.round(Number(paint))} ms`);
  await call(page, "demo.ensureWorkspace", { completeOnboarding: true });
  // Set before the reload, so that the fresh page gets the large tree and the long function when
  // it asks for them.
  await call(page, "test.setRpcFixtures", {
    fixtures: {
      "mirror.tree": { result: largeTree() },
      "mirror.getComponent": { result: longFunction() },
    },
  });
  await page.setViewportSize({ width: 1600, height: 1000 });
  await page.reload();
  // The helpers live on the page's global object, which a reload replaces, so they can only be
  // installed after it.
  await page.evaluate(helpers());
  await runCommand(page, "ui.openExplorer");
  await page.waitForSelector("[role=treeitem]");

  const filterFor = (text: string) => `typed("explorer-filter", "${text}")`;
  // `row` compares the start of a row's text. The "void" from the node's meta ends the name, so
  // that Function_1 doesn't also fit Function_10 or Function_100.
  const open = (name: string) => `row("${name}void").click()`;
  const shows = (name: string) =>
    `document.querySelector(".viewer-title")?.textContent === "${name}" && document.querySelector(".cm-line")`;
  await time("filter, all match", filterFor("function"), "row('Function_0')", filterFor(""));
  await time("filter, 20 match", filterFor("function_199"), "row('Function_199')", filterFor(""));
  // This filter stays on while the functions are opened. A click on a row that isn't there would
  // throw, hence the wait.
  await page.evaluate(filterFor("function_1"));
  await page.waitForFunction("row('Function_1void')");
  // Going back opens Function_10, so that the title has to change again in the next round.
  // Otherwise `done` would hold before anything happened.
  await time(
    `open ${LINES} lines`,
    open("Function_1"),
    shows("Area_0.Function_1"),
    open("Function_10"),
  );
  // The last step back left Function_10 in front, so the first tab has something to switch from.
  // The second tab restores that state after each round.
  await time(
    "switch the tab",
    "document.querySelector('[data-testid=tab-file]').click()",
    shows("Area_0.Function_1"),
    "document.querySelectorAll('[data-testid=tab-file]')[1].click()",
  );
  // Serves both as a whole test and as the beginning of a longer one, where `?.` covers the frames
  // without a row.
  const paletteRows = "document.querySelector('.palette-row')";
  const openPalette = `press("k", { ctrlKey: true })`;
  await time("open the palette", openPalette, paletteRows, `press("Escape")`);
  await page.evaluate(openPalette);
  // The palette stays open through these rounds, and only its text changes. The test looks at the
  // kind of the first row alone, so the text put back must not leave a component there.
  await time(
    "type into the palette",
    `typed("palette-input", "order")`,
    `${paletteRows}?.dataset.kind === "component"`,
    `typed("palette-input", ">")`,
  );
  await page.evaluate(`press("Escape")`);
  for (const [what, selector] of Object.entries({
    code: ".cm-scroller",
    "the tree": "[role=tree]",
  })) {
    // Each round starts at the top again, since 40 steps of 700 pixels move up to 28,000 pixels
    // down and a list at its end would have nothing left to draw.
    const top = `document.querySelector("${selector}").scrollTop = 0`;
    await time(`40 frames of scrolling ${what}`, `scrolled("${selector}", 40)`, "true", top);
  }
} finally {
  await application.close();
  display.close();
}

/** Functions for the expressions that are timed. */
function helpers(): string {
  // This is source text for the page, so the type checker doesn't see it. `typed` calls the
  // prototype's setter because React puts its own on the input and would take the event for no
  // change. `shown` resolves from a timeout set within the frame's callback, which lets that
  // frame's work come before the end of the measurement.
  return `
    globalThis.typed = (id, text) => {
      const input = document.querySelector("[data-testid=" + id + "]");
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value").set.call(input, text);
      input.dispatchEvent(new Event("input", { bubbles: true }));
    };
    globalThis.press = (key, more = {}) => {
      const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...more });
      (document.activeElement ?? document.body).dispatchEvent(event);
    };
    globalThis.row = (text) =>
      [...document.querySelectorAll("[role=treeitem]")].find((each) => each.textContent.startsWith(text));
    globalThis.shown = (test) => new Promise((resolve) => {
      const look = () => requestAnimationFrame(() => test() ? setTimeout(resolve) : look());
      look();
    });
    globalThis.scrolled = async (selector, frames) => {
      for (let frame = 0; frame < frames; frame++) {
        document.querySelector(selector).scrollTop += 700;
        await shown(() => true);
      }
    };`;
}

/** `done` is looked at in every frame; `back` restores what was before. */
async function time(label: string, act: string, done: string, back = ""): Promise<void> {
  const waits: number[] = [];
  const works: number[] = [];
  const longest: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Tracing covers one round and stops before `back` runs, so that restoring the state doesn't
    // count as work.
    await browser?.startTracing(page, { categories: ["toplevel", "devtools.timeline"] });
    // `act` and `done` are pasted in as source. The `await` lets an act be a promise, as
    // `scrolled` is, and the arrow function evaluates `done` anew in each frame. The page's own
    // clock is read, so the way between this process and the page isn't counted.
    const wait = await page.evaluate<number>(`(async () => {
      const started = performance.now();
      await ${act};
      await shown(() => ${done});
      return performance.now() - started;
    })()`);
    waits.push(wait);
    const tasks = tasksOf(String(await browser?.stopTracing()));
    works.push(tasks.reduce((sum, task) => sum + task, 0));
    longest.push(Math.max(...tasks));
    // The extra frame and the pause let the work that `back` causes settle before the next trace
    // starts.
    await page.evaluate(`(async () => { ${back}; await shown(() => true); })()`);
    await page.waitForTimeout(200);
  }
  // The median, so one disturbed round doesn't matter: 9, 11, 12, 14, 15, 20, 90 gives 14. The
  // sort needs its comparison, as numbers would else be ordered as text.
  const usual = (values: number[]) =>
    `${values.sort((a, b) => a - b)[ROUNDS >> 1]?.toFixed(0)} ms`.padStart(7);
  console.log(
    `  ${label.padEnd(34)} shown after ${usual(waits)}, work ${usual(works)}, longest task ${usual(longest)}`,
  );
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  ts: number;
  dur?: number;
  /** The time of the thread, in microseconds. */
  tdur?: number;
  args: { name?: string };
}

/** How long each task kept the page's thread, in milliseconds. */
function tasksOf(trace: string): number[] {
  const { traceEvents } = JSON.parse(trace) as { traceEvents: TraceEvent[] };
  // A trace holds the threads of several processes. The first call of a script tells which is
  // taken for the page's; without one, no task matches and the list is empty.
  const busy = traceEvents.find(({ name }) => name === "FunctionCall");
  const tasks = traceEvents
    .filter(
      ({ name, pid, tid }) => name.endsWith("RunTask") && pid === busy?.pid && tid === busy.tid,
    )
    .sort((a, b) => a.ts - b.ts);
  // In microseconds, like `ts`. The check below relies on the tasks being sorted by their start,
  // so that an outer task comes before what lies inside it.
  let end = 0;
  // A task may be told twice, once inside the other.
  return tasks.flatMap(({ ts, dur = 0, tdur = 0 }) => {
    // After a task at 1000 that lasts 500, one at 1010 is inside it and dropped, while one at 1500
    // counts.
    if (ts < end) return [];
    end = ts + dur;
    // Overlap is judged by the clock, but the thread's own time is reported: a `tdur` of 3200
    // becomes 3.2 ms.
    return [tdur / 1000];
  });
}

function largeTree(): TreeNode[] {
  const areas = Array.from({ length: FUNCTIONS / IN_NAMESPACE }, (_, area): TreeNode => {
    const children = Array.from({ length: IN_NAMESPACE }, (_, at): TreeNode => {
      // Numbers run on across the areas: area 1 starts with Function_100, and area 199 ends with
      // Function_19999.
      const label = `Function_${area * IN_NAMESPACE + at}`;
      const name = `Area_${area}.${label}`;
      const ref = { kind: "function" as const, name };
      return { id: `fn:${name}`, label, kind: "function", ref, meta: "void" };
    });
    const label = `Area_${area}`;
    return { id: `group:ns:${label}`, label, kind: "group", meta: `${IN_NAMESPACE}`, children };
  });
  const meta = String(FUNCTIONS);
  return [{ id: "group:functions", label: "Functions", kind: "group", meta, children: areas }];
}

/** As long as the longest that people write, made of what the sample's functions do. */
function longFunction(): FunctionDetail {
  // Leaves out the first two lines and the last, which are the signature and the braces in code
  // laid out like the one built below.
  const lines = ACME_MODEL.functions.flatMap(({ code }) => code.split("\n").slice(2, -1));
  // The signature and two braces make up the other three lines: 1997 + 3 = 2000. The modulo starts
  // over when the sample's lines run out.
  const body = Array.from({ length: LINES - 3 }, (_, at) => lines[at % lines.length]);
  const signature = "void Area_0.Function_1()";
  return {
    kind: "function",
    qname: "fn:Area_0.Function_1",
    signature,
    returnType: "void",
    params: [],
    code: [signature, "{", ...body, "}"].join("\n"),
    path: "functions/Area_0/Function_1.deluge",
    contentHash: "0".repeat(64),
    calledBy: ["fn:Area_1.Function_100"],
    calls: ["fn:Area_2.Function_200"],
    lint: [],
    flags: [],
  };
}
