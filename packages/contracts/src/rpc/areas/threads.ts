import { unsettledParams } from "../shared/building-blocks.ts";

export const threadsParams = {
  "threads.list": unsettledParams,
  "threads.create": unsettledParams,
  "threads.promote": unsettledParams,
  "threads.get": unsettledParams,
  "threads.send": unsettledParams,
  "threads.cancel": unsettledParams,
  "threads.buildStep": unsettledParams,
  "threads.removeQueued": unsettledParams,
  "threads.updateQueued": unsettledParams,
  "threads.sendQueuedNow": unsettledParams,
  "threads.reorderQueued": unsettledParams,
  "threads.editAndResend": unsettledParams,
  "threads.retryTurn": unsettledParams,
  "threads.setMode": unsettledParams,
  "threads.setHarness": unsettledParams,
  "threads.setModel": unsettledParams,
  "threads.answer": unsettledParams,
  "threads.approve": unsettledParams,
  "threads.compact": unsettledParams,
  "threads.fork": unsettledParams,
  "threads.rename": unsettledParams,
  "threads.archive": unsettledParams,
  "threads.search": unsettledParams,
  "threads.contextBreakdown": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ThreadsResults {}
