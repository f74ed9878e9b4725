/*
 * Describes calls that serve tests: canned RPC answers, emitted events, and readings of network
 * and performance.
 */
import * as v from "valibot";
import { componentRefParam } from "../../creator/component-ref.ts";
import { mapOf } from "../../map-of.ts";
import { id, noParams } from "../shared/building-blocks.ts";
import { rpcFixtureParam } from "../shared/rpc-fixture.ts";

/**
 * Without `replace`, parsing yields false and the earlier fixtures stay. The `target` of
 * `test.nativeRead` must pass `id` first and then the length check: 300 characters pass, 301 fail.
 */
export const testParams = {
  "test.setRpcFixtures": v.object({
    fixtures: mapOf(rpcFixtureParam),
    /** Forget the earlier ones first. */
    replace: v.optional(v.boolean(), false),
  }),
  "test.emit": v.object({ topic: id, payload: v.optional(v.unknown()) }),
  "test.networkLog": noParams,
  "test.perf": v.optional(
    v.object({
      reset: v.optional(v.boolean()),
      lag: v.optional(v.picklist(["start", "stop"])),
    }),
    {},
  ),
  "test.presenceNoteSaved": v.object({ workspaceId: id, ref: componentRefParam, text: v.string() }),
  "test.nativeRead": v.object({ workspaceId: id, target: v.pipe(id, v.maxLength(300)) }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface TestResults {}
