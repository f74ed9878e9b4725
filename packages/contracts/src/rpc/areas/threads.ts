/*
 * Defines the calls that drive agent threads, from creating and listing them to sending input,
 * managing the queue, answering questions and approvals, and forking. Nearly all of them name a
 * thread by `threadId`; creating, listing and searching start from a workspace or feature instead.
 * Sending, editing a queued input and resending a turn spread the same input fields, so a change
 * to those reaches all of them.
 */
import * as v from "valibot";
import { mapOf } from "../../map-of.ts";
import { agentModeSchema, harnessIdSchema } from "../../settings/settings-schema.ts";
import { id, idUpTo, integer, textUpTo } from "../shared/building-blocks.ts";
import { typedNameParam } from "../shared/function-arguments.ts";
import { modelSelectionParam } from "../shared/model-selection.ts";
import { queuedInputParam } from "../shared/queued-input.ts";

/**
 * Named after the field so that the objects below can use the shorthand.
 */
const threadId = id;
/**
 * Undefined passes and stays undefined; null is refused.
 */
const optionalText = v.optional(v.string());
/**
 * No default, so a handler can tell false from not given.
 */
const optionalFlag = v.optional(v.boolean());
/**
 * Leaves the model out, but can't clear it; only `threads.setModel` takes null.
 */
const optionalModel = v.optional(modelSelectionParam);

/**
 * `threads.list` checks its fields first and then that one scope is given: `{ chatsOnly: true }`
 * fails, `{ featureId: "f1" }` passes. Where `queuedInputParam` is spread, later keys win, so
 * `delivery` in `threads.send` overrides a field of that name. `threads.setModel` needs its
 * `model` key even to clear the model. `threads.search` refuses a query of one character.
 */
export const threadsParams = {
  "threads.list": v.pipe(
    v.object({
      workspaceId: optionalText,
      featureId: optionalText,
      chatsOnly: optionalFlag,
      includeArchived: optionalFlag,
    }),
    v.check(
      ({ workspaceId, featureId }) => workspaceId !== undefined || featureId !== undefined,
      "workspaceId or featureId is required",
    ),
  ),
  "threads.create": v.object({
    workspaceId: id,
    /** Without one the thread is a chat about the workspace. */
    featureId: optionalText,
    title: optionalText,
    mode: v.optional(agentModeSchema),
    harness: v.optional(harnessIdSchema),
    modelOverride: optionalModel,
    /** Another name for `modelOverride`, which wins. */
    model: optionalModel,
  }),
  "threads.promote": v.object({ threadId, title: optionalText }),
  "threads.get": v.object({ threadId }),
  "threads.send": v.object({
    threadId,
    ...queuedInputParam,
    delivery: v.optional(v.picklist(["send", "queue", "steer", "stop-and-send"]), "send"),
  }),
  "threads.cancel": v.object({ threadId }),
  "threads.buildStep": v.object({
    threadId,
    runId: v.optional(idUpTo(80)),
    action: v.picklist(["retry", "answer", "continue"]),
    stepId: v.optional(idUpTo(40)),
    answer: v.optional(textUpTo(4000)),
  }),
  "threads.removeQueued": v.object({ threadId, queuedId: id }),
  "threads.updateQueued": v.object({ threadId, queuedId: id, ...queuedInputParam }),
  "threads.sendQueuedNow": v.object({ threadId, queuedId: id }),
  "threads.reorderQueued": v.object({ threadId, order: v.array(id) }),
  "threads.editAndResend": v.object({ threadId, turnId: id, ...queuedInputParam }),
  "threads.retryTurn": v.object({ threadId, turnId: id, model: optionalModel }),
  "threads.setMode": v.object({ threadId, mode: agentModeSchema }),
  "threads.setHarness": v.object({ threadId, harness: harnessIdSchema }),
  /** Null takes the thread's own model away. */
  "threads.setModel": v.object({ threadId, model: v.nullable(modelSelectionParam) }),
  "threads.answer": v.object({
    threadId,
    askId: id,
    answers: mapOf(v.array(v.string())),
  }),
  "threads.approve": v.object({
    threadId,
    approvalId: id,
    decision: v.picklist(["approve", "deny"]),
    scope: v.optional(v.picklist(["once", "feature", "workspace"])),
    typedName: typedNameParam,
  }),
  "threads.compact": v.object({ threadId }),
  "threads.fork": v.object({
    threadId,
    fromTurnId: optionalText,
    fromSummary: optionalFlag,
    model: optionalModel,
  }),
  "threads.rename": v.object({ threadId, title: id }),
  "threads.archive": v.object({ threadId, archived: v.boolean() }),
  "threads.search": v.object({
    workspaceId: id,
    query: v.pipe(v.string(), v.minLength(2)),
    limit: v.optional(integer(1, 100)),
  }),
  "threads.contextBreakdown": v.object({ threadId }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ThreadsResults {}
