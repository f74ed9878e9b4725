import * as v from "valibot";
import { id, noParams, textUpTo } from "../shared/building-blocks.ts";

export const diagnosticsParams = {
  "diagnostics.preview": v.object({
    purpose: v.picklist(["consent", "manual"]),
    workspaceId: v.optional(id),
  }),
  /** Turned on only with the one-use id of the report that the user was shown. */
  "diagnostics.setEnabled": v.variant("enabled", [
    v.object({
      enabled: v.literal(true),
      confirmed: v.literal(true),
      previewId: v.pipe(v.string(), v.regex(/^dp_[A-Za-z0-9_-]{10,40}$/)),
    }),
    v.object({ enabled: v.literal(false) }),
  ]),
  "diagnostics.discardPreview": v.object({ previewId: textUpTo(60) }),
  "diagnostics.outbox": noParams,
  "diagnostics.status": noParams,
  "diagnostics.sendNow": v.object({
    reportId: v.pipe(v.string(), v.regex(/^dr_[A-Za-z0-9_-]{10,40}$/)),
  }),
  "diagnostics.forget": noParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface DiagnosticsResults {}
