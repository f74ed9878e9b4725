import * as v from "valibot";
import type { Workspace } from "../../workspaces/workspace-record.ts";
import { id, noParams } from "../shared/building-blocks.ts";

/** The sample application untouched, with the sample feature shipped, or with half of it. */
const demoVariantParam = v.picklist(["pristine", "golden-applied", "half-applied"]);

export const demoParams = {
  "demo.ensureWorkspace": v.optional(
    v.object({ completeOnboarding: v.optional(v.boolean(), false) }),
    {},
  ),
  "demo.reset": v.optional(v.object({ variant: v.optional(demoVariantParam) }), {}),
  "demo.simulateStep": v.object({ runId: id, stepId: id }),
  "demo.status": noParams,
};

export interface DemoStatus {
  /** The active workspace is the demo's. */
  active: boolean;
  workspaceId: string | null;
  /** "unavailable" when the sample application can't be built. */
  fixtureVersion: string;
  /** The scripted model stands in for every provider. */
  mockLlm: boolean;
}

/** What each method answers; one that is not named here answers `unknown`. */
export interface DemoResults {
  "demo.ensureWorkspace": Workspace;
  "demo.reset": void;
  "demo.status": DemoStatus;
}
