/*
 * Pairs a runtime check of what goes into each application-level call with a compile-time type of
 * what comes back. The two tables share their keys, the method names, so a renamed method has to
 * change in both; nothing here makes the compiler compare them. Parameters are valibot schemas and
 * can reject or fill in a value, while results are plain interfaces that vanish at runtime and
 * check nothing.
 */
import * as v from "valibot";
import type { AppInfo, AppState, ShellNotice } from "../../app-state.ts";
import type { StoredAttachment } from "../../attachment.ts";
import type { DbRecoveryStatus, RestoreStaged } from "../../database-recovery.ts";
import { onboardingStepSchema } from "../../settings/settings-schema.ts";
import { fullAddress, id, idUpTo, noParams, textUpTo } from "../shared/building-blocks.ts";

/**
 * Shared by the open and the save dialog, so a change to its shape reaches both methods.
 */
const filters = v.optional(
  v.array(v.object({ name: v.string(), extensions: v.array(v.string()) })),
);
/** A pasted item of about 20 MB, once decoded. */
const MAX_PASTED_BASE64 = 28_000_000;

/** The window's answer when it is asked for unsaved text before closing. */
const unsavedReplyParam = v.object({
  requestId: id,
  unsaved: v.pipe(
    v.array(v.object({ label: textUpTo(400), scope: v.picklist(["edits", "feature"]) })),
    v.maxLength(500),
  ),
  failed: v.optional(
    v.pipe(v.array(v.object({ label: textUpTo(400), message: textUpTo(1000) })), v.maxLength(500)),
  ),
});
/**
 * Inferred from the schema, so the two can't drift apart. The length limits don't show in the
 * type: a list of 501 labels compiles but fails when parsed.
 */
export type UnsavedReply = v.InferOutput<typeof unsavedReplyParam>;

/**
 * Defaults apply only on parsing: `app.shellNotice` called with undefined yields `{}`, so its
 * handler can read `ack` without a check for a missing object. In `app.saveAttachment` the limit
 * counts encoded text, four characters for three bytes: 28,000,000 characters hold at most
 * 21,000,000 bytes.
 */
export const appParams = {
  "app.getInfo": noParams,
  "app.getState": noParams,
  "app.pickFolder": v.object({
    title: v.optional(v.string()),
    defaultPath: v.optional(v.string()),
  }),
  "app.pickFile": v.object({ title: v.optional(v.string()), filters }),
  "app.openExternal": v.object({ url: fullAddress }),
  "app.unlockSavedKeys": noParams,
  "app.revealPath": v.object({ path: id }),
  "app.completeOnboarding": noParams,
  "app.setOnboardingStep": v.object({ step: onboardingStepSchema }),
  /** The path was picked or dropped by the user; nothing else can be attached. */
  "app.registerAttachment": v.object({ path: id }),
  "app.saveAttachment": v.object({
    name: idUpTo(200),
    mime: idUpTo(100),
    base64: textUpTo(MAX_PASTED_BASE64),
  }),
  "app.saveFile": v.object({ defaultPath: v.optional(v.string()), text: v.string(), filters }),
  "app.exportDiagnostics": noParams,
  "app.unsavedReply": unsavedReplyParam,
  "app.cancelClose": noParams,
  "app.shellNotice": v.optional(v.object({ ack: v.optional(v.string()) }), {}),
  "app.legalNotices": noParams,
  "app.openChromiumLicenses": noParams,
  "app.dbRecovery.status": noParams,
  "app.dbRecovery.copyDiagnostics": noParams,
  "app.dbRecovery.restoreFromBackup": v.object({ backupId: id }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface AppResults {
  "app.getInfo": AppInfo;
  "app.getState": AppState;
  /** Null when the user cancelled, as with every picker. */
  "app.pickFolder": string | null;
  "app.pickFile": string | null;
  "app.openExternal": void;
  "app.unlockSavedKeys": { unlocked: boolean };
  "app.revealPath": void;
  "app.completeOnboarding": AppState;
  "app.setOnboardingStep": AppState;
  "app.registerAttachment": StoredAttachment;
  "app.saveAttachment": StoredAttachment;
  "app.saveFile": string | null;
  "app.exportDiagnostics": { path: string };
  "app.unsavedReply": void;
  "app.cancelClose": void;
  "app.shellNotice": ShellNotice | null;
  "app.legalNotices": { text: string | null; chromiumLicenses: boolean };
  "app.openChromiumLicenses": { opened: boolean };
  "app.dbRecovery.status": DbRecoveryStatus;
  "app.dbRecovery.copyDiagnostics": { text: string };
  "app.dbRecovery.restoreFromBackup": RestoreStaged;
}
