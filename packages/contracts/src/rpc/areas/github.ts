/*
 * Lists the RPC methods for signing in to GitHub, linking a repository and syncing with it, all
 * with one common parameter schema and untyped answers.
 */
import { unsettledParams } from "../shared/building-blocks.ts";

/**
 * Browser sign-in and the device flow each have their own start and cancel, and `github.cancel` is
 * a separate method, so the three cancels are not interchangeable names.
 */
export const githubParams = {
  "github.cancel": unsettledParams,
  "github.cancelBrowserSignIn": unsettledParams,
  "github.cancelDeviceFlow": unsettledParams,
  "github.checkRepoName": unsettledParams,
  "github.connectWithToken": unsettledParams,
  "github.createRepo": unsettledParams,
  "github.disconnect": unsettledParams,
  "github.linkRepo": unsettledParams,
  "github.owners": unsettledParams,
  "github.resolve": unsettledParams,
  "github.runs": unsettledParams,
  "github.startBrowserSignIn": unsettledParams,
  "github.startDeviceFlow": unsettledParams,
  "github.status": unsettledParams,
  "github.syncNow": unsettledParams,
  "github.unlink": unsettledParams,
  "github.updateLink": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface GithubResults {}
