/**
 * Every way out of Torvel passes here: unsaved text is saved, discarded or kept with the window
 * open, and a write into Creator is never cut in half. When in doubt, Torvel stays open.
 */
import type { EventTopics } from "@torvel/contracts/event-topics";
import type { UnsavedReply } from "@torvel/contracts/rpc/areas/app";
import { messageOf } from "./error-shape.ts";
import type { Logger } from "./logger.ts";
import type { ExitReason } from "./shutdown-state.ts";
import type { UnsavedAction, UnsavedEdit } from "./unsaved-edits-channel.ts";
import { pause } from "./with-timeout.ts";

export type CloseReason = ExitReason | "close";
export type UnsavedChoice = "save-all" | "discard" | "cancel";

export interface CloseGateBindings {
  /** Null when the window did not answer in time. */
  askWindow(action: UnsavedAction, timeoutMs: number): Promise<UnsavedReply | null>;
  /** There is a window whose page lives. */
  hasShell(): boolean;
  askUser(reason: CloseReason, unsaved: readonly UnsavedEdit[]): Promise<UnsavedChoice>;
  /** Asks about schedules that stop while Torvel is closed. */
  mayQuit(): Promise<boolean>;
  tellUser(message: string, detail: string): Promise<void>;
  isWriting(): boolean;
  /** Refuses new writes, or admits them again. */
  hold(on: boolean): void;
  emit(state: EventTopics["app.closeState"]): void;
  retryExit(reason: CloseReason): void | Promise<void>;
  /** There is nobody to ask. */
  isSilent(): boolean;
  log: Logger;
}

export interface CloseGate {
  /** True when the caller may go on; false when Torvel stays open. */
  run(reason: CloseReason, options?: { stopsApp?: boolean }): Promise<boolean>;
  /** The user keeps Torvel open. */
  cancel(): void;
}

/**
 * A caller who joins can change `reason` and `stopsApp`, and `cancel` can set `cancelled`, while
 * the attempt is waiting on something. Code that runs after an await must read the fields again
 * and not rely on earlier copies.
 */
interface Attempt {
  readonly id: number;
  reason: CloseReason;
  /** False when only the window closes: then writes go on. */
  stopsApp: boolean;
  cancelled: boolean;
}

export const CLOSE_DRAIN_MS = 10_000;
export const CLOSE_WAIT_MESSAGE = "A push is still running. Torvel closes when it ends.";
const POLL_MS = 100;
const REPORT_TIMEOUT_MS = 3000;
const SAVE_TIMEOUT_MS = 60_000;
const NOT_CLOSED = "Torvel did not close";
const NOT_CHECKED =
  "The window did not answer, so Torvel could not check for unsaved edits. Nothing was lost. Try again.";

/**
 * The gate has two states beside idle. `current` is set while an attempt is being decided, and
 * `waiting` is set when an attempt ended with false because a write was still running and the exit
 * is to be tried again later.
 */
export function createCloseGate(bindings: CloseGateBindings): CloseGate {
  const { askWindow, emit, hasShell, hold, isSilent, isWriting, log, mayQuit, tellUser } = bindings;
  let attempts = 0;
  let current: { attempt: Attempt; result: Promise<boolean> } | null = null;
  /** An exit that waits for a push to end. */
  let waiting: { reason: CloseReason } | null = null;

  // Calls that overlap share one attempt and one promise, so the user never faces two sets of
  // questions at once.
  function run(reason: CloseReason, { stopsApp = reason !== "close" } = {}): Promise<boolean> {
    if (current) {
      const { attempt, result } = current;
      // Joining can only widen an attempt. A quit that joins a window close turns it into a quit,
      // while a window close that joins a quit changes nothing.
      if (stopsApp && !attempt.stopsApp) {
        attempt.stopsApp = true;
        attempt.reason = reason;
        const data = { reason, attempt: attempt.id };
        log.info("close gate: window close upgraded to a full drain", data);
      }
      return result;
    }
    // A new attempt replaces the exit that was waiting. Clearing `waiting` makes the old polling
    // loop stop, and the new attempt takes its own hold if it gets to the drain.
    if (waiting) {
      waiting = null;
      hold(false);
    }
    const attempt: Attempt = { id: ++attempts, reason, stopsApp, cancelled: false };
    // `decide` starts one microtask later, when `current` is already set. Started directly, it
    // could cause a second `run` that finds no attempt to join. This also turns a synchronous
    // throw into a rejection for the catch.
    const result = Promise.resolve()
      .then(() => decide(attempt))
      .catch((error: unknown) => {
        // Staying open is the safe answer; the next close starts afresh.
        log.error("close gate: failed", { message: messageOf(error) });
        return callOff(attempt, "failed");
      })
      .finally(() => void (current = null));
    current = { attempt, result };
    return result;
  }

  function cancel(): void {
    // An attempt in progress is only marked. It calls itself off at its next check, so an open
    // dialog stays open until it is answered.
    if (current) current.attempt.cancelled = true;
    if (!waiting) return;
    const { reason } = waiting;
    waiting = null;
    hold(false);
    emit({ phase: "idle" });
    log.info("close gate: kept open", { reason });
  }

  // Lifting a hold that was never taken is part of the design, since attempts end here from before
  // and after the drain. The result is the literal false, so a caller can return it directly.
  function callOff(attempt: Attempt, why: string): false {
    hold(false);
    emit({ phase: "idle" });
    log.info("close gate: called off", { reason: attempt.reason, attempt: attempt.id, why });
    return false;
  }

  // The questions come first, then a last look at the window, then the drain. The last look must
  // follow the questions, because the user can type while a dialog is open.
  async function decide(attempt: Attempt): Promise<boolean> {
    const unsaved = await passUnsaved(attempt);
    if (!unsaved.passed) return callOff(attempt, "unsaved");
    let askedSchedules = unsaved.askedSchedules;
    if (attempt.stopsApp && !askedSchedules) {
      if (!(await mayQuit())) return callOff(attempt, "schedules");
      askedSchedules = true;
    }
    if (!(await passFinalLook())) return callOff(attempt, "edited while closing");
    if (attempt.cancelled) return callOff(attempt, "kept open");
    // A window close ends here: it takes no hold and announces no phase, and running writes go on.
    if (!attempt.stopsApp) return true;
    // A quit may have joined the window's close meanwhile.
    if (!askedSchedules && !(await mayQuit())) return callOff(attempt, "schedules");
    if (attempt.cancelled) return callOff(attempt, "kept open");
    return drain(attempt);
  }

  async function drain(attempt: Attempt): Promise<boolean> {
    emit({ phase: "closing" });
    // The hold comes before the polling. If new writes were still admitted, one after another
    // could keep `isWriting` true until the deadline. On success the hold stays on.
    hold(true);
    const deadline = Date.now() + CLOSE_DRAIN_MS;
    while (isWriting() && !attempt.cancelled && Date.now() < deadline) await pause(POLL_MS);
    if (attempt.cancelled) return callOff(attempt, "kept open");
    // Looks once more after the loop, so a write that ended during the last pause still counts as
    // finished.
    if (!isWriting()) return true;
    if (isSilent()) {
      log.warn("close gate: a write is still in flight; closing anyway (no one to ask)");
      return true;
    }
    log.info("close gate: a push is still running; Torvel closes when it ends");
    emit({ phase: "waiting", message: CLOSE_WAIT_MESSAGE });
    // Not awaited, because the caller needs its false now. The function runs up to its first pause
    // at once, so `waiting` is set before this attempt returns.
    void exitWhenWritten(attempt.reason);
    return false;
  }

  async function exitWhenWritten(reason: CloseReason): Promise<void> {
    // The object serves as a token. If `cancel` or a new `run` clears `waiting`, the comparison
    // fails and this loop leaves without touching a hold that may by then belong to another
    // attempt.
    const wait = { reason };
    waiting = wait;
    while (waiting === wait && isWriting()) await pause(POLL_MS);
    if (waiting !== wait) return;
    waiting = null;
    hold(false);
    log.info("close gate: the push ended; trying the exit again");
    try {
      await bindings.retryExit(reason);
    } catch (error) {
      log.warn("close gate: the exit did not start again", { message: messageOf(error) });
      emit({ phase: "idle" });
    }
  }

  async function passUnsaved(
    attempt: Attempt,
  ): Promise<{ passed: boolean; askedSchedules: boolean }> {
    const refused = { passed: false, askedSchedules: false };
    const passed = { passed: true, askedSchedules: false };
    // With nobody to ask, the schedule question counts as asked, so `decide` skips it as well.
    if (isSilent()) return { passed: true, askedSchedules: true };
    if (!hasShell()) return passed;

    const report = await askWindow("report", REPORT_TIMEOUT_MS);
    if (!report) {
      // The page may have gone during the wait. Then there is nothing left to save, and the
      // silence is no reason to stay open.
      if (!hasShell()) return passed;
      log.warn("close gate: the window did not answer the unsaved check; Torvel stays open");
      await tellUser(NOT_CLOSED, NOT_CHECKED);
      return refused;
    }
    if (report.unsaved.length === 0) return passed;

    // The question names the schedules only when the application is to end, so remember how it
    // was put: a quit may join a window's close while the question is open.
    const askedReason = attempt.reason;
    const choice = await bindings.askUser(askedReason, report.unsaved);
    const count = report.unsaved.length;
    log.info("close gate: unsaved edits", { reason: askedReason, count, choice });
    if (choice === "cancel") return refused;

    // The choice itself is the request: the window saves or discards, then reports what is still
    // unsaved. This wait is much longer than the one for a report, because saving takes time.
    const left = await askWindow(choice, SAVE_TIMEOUT_MS);
    if (!left) {
      const detail = "The window did not answer, so your edits were not saved. Try again.";
      await tellUser(NOT_CLOSED, detail);
      return refused;
    }
    const trouble = troubleWith(choice, left);
    if (trouble) {
      log.warn("close gate: edits are still unsaved after the answer; Torvel stays open");
      await tellUser(trouble.message, trouble.detail);
      return refused;
    }
    // Uses the reason as it was when the question was put. If the question said "closing" and a
    // quit joined meanwhile, this is false and `decide` asks about the schedules separately.
    return { passed: true, askedSchedules: askedReason !== "close" };
  }

  async function passFinalLook(): Promise<boolean> {
    if (isSilent() || !hasShell()) return true;
    const report = await askWindow("final", REPORT_TIMEOUT_MS);
    if (!report) {
      if (!hasShell()) return true;
      await tellUser(NOT_CLOSED, NOT_CHECKED);
      return false;
    }
    if (report.unsaved.length === 0 && !report.failed?.length) return true;
    log.info("close gate: an edit came in while Torvel was closing; it stays open");
    // A report can name a failure and yet list nothing unsaved. The minimum of 1 avoids a message
    // about "0 edits".
    const edits = countEdits(Math.max(1, report.unsaved.length));
    await tellUser(
      NOT_CLOSED,
      `${edits} came in while Torvel was closing. Nothing was lost. Save or discard, then close again.`,
    );
    return false;
  }

  return { run, cancel };
}

function troubleWith(
  choice: "save-all" | "discard",
  { failed = [], unsaved }: UnsavedReply,
): { message: string; detail: string } | null {
  // Failures take precedence over what is left. One failure "b" with "Disk full." gives "1 edit
  // could not be saved" and a detail that starts "b: Disk full." With no failures, the edits still
  // unsaved are counted.
  const count = failed.length || unsaved.length;
  if (count === 0) return null;
  const done = choice === "discard" ? "discarded" : "saved";
  const advice = choice === "discard" ? "Try again." : "Save them, or choose Discard.";
  const [first] = failed;
  return {
    message: `${countEdits(count)} could not be ${done}`,
    detail: first
      ? `${first.label}: ${first.message} Torvel stays open so nothing is lost.`
      : `Torvel stays open so nothing is lost. ${advice}`,
  };
}

export function countEdits(count: number): string {
  return count === 1 ? "1 edit" : `${count} edits`;
}
