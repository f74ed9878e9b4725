import * as v from "valibot";
import { id, idUpTo, integer, textUpTo } from "../shared/building-blocks.ts";
import { recoveryHowSchema, type RecoveryHow } from "../shared/recovery-how.ts";

/** In characters; the longest unsaved text that is kept. */
export const RECOVERY_MAX_TEXT = 2_000_000;

const workspaceId = id;
const key = idUpTo(2000);
const revision = v.pipe(v.number(), v.finite());
/** The editor session that made the copy. */
const session = v.optional(textUpTo(200));
/** One certain copy of the key, instead of the newest. */
const seq = v.optional(integer(0));

const recoveryPutParam = v.object({
  workspaceId,
  key,
  scope: v.picklist(["edits", "feature"]),
  featureId: v.optional(v.string()),
  target: textUpTo(2000),
  label: textUpTo(2000),
  how: recoveryHowSchema,
  revision,
  baseHash: textUpTo(200),
  session,
  text: textUpTo(RECOVERY_MAX_TEXT),
});
export type RecoveryPut = v.InferOutput<typeof recoveryPutParam>;

export const recoveryParams = {
  "recovery.drop": v.object({ workspaceId, key, revision, session, seq }),
  "recovery.get": v.object({
    workspaceId,
    key,
    seq,
    /** The text that the copy is compared with. */
    baseline: v.optional(v.string()),
  }),
  "recovery.list": v.object({ workspaceId }),
  "recovery.put": recoveryPutParam,
};

/** A kept copy of unsaved text, without the text. */
export interface RecoveryItem {
  key: string;
  scope: "edits" | "feature";
  featureId?: string;
  target: string;
  label: string;
  how: RecoveryHow;
  revision: number;
  baseHash: string;
  at: string;
  session?: string;
  seq?: number;
}

/** A copy that can't be used. */
export interface DamagedCopy {
  damaged: true;
  /** Of its file. */
  name: string;
  at: string;
}

export type RecoveryPutResult =
  | { ok: true; at: string; revision: number }
  | {
      ok: false;
      reason: "no_workspace" | "unavailable" | "stale" | "no_secure_storage";
      why?: "other_process" | "budget";
    };

export type RecoveryGetResult =
  | {
      ok: true;
      item: RecoveryItem;
      /** What a restore writes. */
      text: string;
      /** The highest revision of this session among the newer copies. */
      latest: number;
      seq: number;
      highestSeq: number;
      /** A newer copy can't be used. */
      fallback: boolean;
      newerSession?: true;
      /** What is shown where it differs, with secrets masked; null: show nothing. */
      displayText?: string | null;
      displayBaseline?: string | null;
    }
  | { ok: false; reason: "absent" | "unavailable" | "damaged" };

/** `kept` is the highest revision of the session that stays. */
export type RecoveryDropResult = { ok: true; kept: number | null } | { ok: false; reason: "io" };

/** What each method answers; one that is not named here answers `unknown`. */
export interface RecoveryResults {
  "recovery.drop": RecoveryDropResult;
  "recovery.get": RecoveryGetResult;
  /** Newest first. */
  "recovery.list": (RecoveryItem | DamagedCopy)[];
  "recovery.put": RecoveryPutResult;
}
