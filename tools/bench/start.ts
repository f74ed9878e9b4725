/**
 * Times the start of the built application with the sample in it, from its process to the first
 * picture and to the first content. Other programs disturb it a lot: look at the quickest start.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { call, prepare, startApplication } from "../application.ts";
import { quietDisplay } from "../display.ts";

const STARTS = 7;

await prepare();
const display = await quietDisplay();
const userData = mkdtempSync(join(tmpdir(), "torvel-bench-"));
const timesByStep = new Map<string, number[]>();

async function start(): Promise<void> {
  const started = Date.now();
  const application = await startApplication({ userData, env: display.env });
  const { page } = application;
  await call(page, "demo.ensureWorkspace", { completeOnboarding: true });
  const steps = await page.evaluate(async () => {
    const at = (name: string) => performance.getEntriesByName(name)[0]?.startTime;
    while (!at("first-contentful-paint")) await new Promise((resolve) => setTimeout(resolve, 20));
    return {
      "page begins to load": performance.timeOrigin,
      "first picture": performance.timeOrigin + (at("first-paint") ?? 0),
      "first content": performance.timeOrigin + (at("first-contentful-paint") ?? 0),
    };
  });
  await application.close();
  for (const [step, time] of Object.entries(steps)) {
    timesByStep.set(step, [...(timesByStep.get(step) ?? []), Math.round(time - started)]);
  }
}

try {
  // The first start makes the profile and the sample.
  await start();
  timesByStep.clear();
  for (let round = 0; round < STARTS; round++) await start();
} finally {
  display.close();
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
}
for (const [step, times] of timesByStep) {
  times.sort((a, b) => a - b);
  const [quickest, usual] = [times[0], times[STARTS >> 1]].map((ms) => `${ms} ms`.padStart(8));
  console.log(`${step.padEnd(20)} usually ${usual}, at best ${quickest}`);
}
