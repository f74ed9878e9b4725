/*
 * Maps the RPC methods for changes and their comments to parameter schemas, and leaves every
 * answer untyped.
 */
import { unsettledParams } from "../shared/building-blocks.ts";

/**
 * All entries point to the same schema object. To give one method its own shape, replace its entry
 * here; altering the shared schema reaches the other areas too.
 */
export const changesParams = {
  "changes.addComment": unsettledParams,
  "changes.comments": unsettledParams,
  "changes.diff": unsettledParams,
  "changes.get": unsettledParams,
  "changes.markReviewed": unsettledParams,
  "changes.rebase": unsettledParams,
  "changes.resolveComment": unsettledParams,
  "changes.revert": unsettledParams,
  "changes.saveEdit": unsettledParams,
  "changes.sendComments": unsettledParams,
  "changes.setDraft": unsettledParams,
  "changes.setField": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ChangesResults {}
