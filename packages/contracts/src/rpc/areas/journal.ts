import { unsettledParams } from "../shared/building-blocks.ts";

export const journalParams = {
  "journal.compare": unsettledParams,
  "journal.holds": unsettledParams,
  "journal.list": unsettledParams,
  "journal.pushAgain": unsettledParams,
  "journal.resolve": unsettledParams,
  "journal.runState": unsettledParams,
  "journal.undoSelection": unsettledParams,
  "journal.unlockRun": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface JournalResults {}
