/** The last resort: after an uncaught failure the state can't be trusted, so runs pause and the process ends. */
import type { ServiceContext } from "./service-context.ts";
import { withTimeout } from "./with-timeout.ts";

export const EXIT_CODE = 1;
export const MAX_FRAMES = 8;
const STOP_BUDGET_MS = 3000;

/** Answers a function that removes the guards. */
export function installProcessGuards(
  ctx: ServiceContext,
  exit: (code: number) => void = process.exit,
): () => void {
  let ending = false;

  // A rejection is logged and the process carries on. With this listener in place, Node doesn't
  // turn it into an uncaught exception.
  const onRejection = (reason: unknown) => {
    ctx.log.error("unhandled promise rejection", describe(reason));
  };
  const onException = (error: unknown) => {
    // A second exception during the ending exits at once, instead of starting the same steps
    // again.
    if (ending) exit(EXIT_CODE);
    else void end(error);
  };

  // The order matters: the log comes first in case a later step hangs or fails, and the engine
  // stops before the database is closed. Each step is wrapped, so exit is reached even when one
  // throws.
  async function end(error: unknown): Promise<void> {
    ending = true;
    await attempt(() =>
      ctx.log.error("uncaught exception: pausing runs and exiting", describe(error)),
    );
    await attempt(async () => {
      const ship = ctx.services.find("ship");
      if (ship) await withTimeout(ship.engine.stopAll(), STOP_BUDGET_MS);
    });
    await attempt(() => ctx.db.close());
    exit(EXIT_CODE);
  }

  process.on("unhandledRejection", onRejection);
  process.on("uncaughtException", onException);
  return () => {
    process.off("unhandledRejection", onRejection);
    process.off("uncaughtException", onException);
  };
}

/** Nothing may keep the process from ending. */
async function attempt(step: () => unknown): Promise<void> {
  try {
    // Awaiting inside the try catches rejected promises as well as direct throws.
    await step();
  } catch {}
}

function describe(error: unknown): object {
  if (!(error instanceof Error)) return { message: String(error).slice(0, 500) };
  // Keeps only the "at" lines, because the stack's text usually begins with the message, which is
  // returned separately.
  const frames = (error.stack ?? "")
    .split("\n")
    .filter((line) => /^\s+at /.test(line))
    .slice(0, MAX_FRAMES)
    .map((line) => line.trim());
  return { name: error.name, message: error.message, frames };
}
