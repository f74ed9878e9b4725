/** What the operating system tells a plain process: end, please; and that time was skipped. */
import type { LifeNotices } from "./life.ts";
import type { Life } from "./types.ts";

const TICK_MS = 5000;
/** A tick that comes this much late was slept through. */
const SLEPT_MS = 15_000;
/** Terminals and npm may both pass on one Ctrl+C. */
const SAME_INTERRUPT_MS = 1000;
/** Later than this after the last one, a Ctrl+C asks anew. */
const INSISTING_MS = 10_000;

export function listenToSystem(life: Life, notices: LifeNotices): void {
  process.on("SIGTERM", notices.shutdown);
  process.on("SIGHUP", notices.shutdown);

  let interruptedAt = -Infinity;
  process.on("SIGINT", () => {
    const sinceLast = Date.now() - interruptedAt;
    if (sinceLast < SAME_INTERRUPT_MS) return;
    // The application may be asking about unsaved work; whoever insists gets out.
    if (sinceLast < INSISTING_MS) process.exit(130);
    interruptedAt = Date.now();
    life.quit();
  });

  let lastTick = Date.now();
  // It also keeps the process alive while no window is open.
  setInterval(() => {
    const now = Date.now();
    if (now - lastTick > TICK_MS + SLEPT_MS) notices.resume();
    lastTick = now;
  }, TICK_MS);
}
