/*
 * Checks the parameters of every `zoho.` call, from accounts and captures to saving and running
 * code. The small schemas at the top are shared by several methods, so that a limit is the same
 * wherever it applies. Running a function takes the fields of `zoho.prepareRun` again and also
 * demands an `approvalId`; for scratch code that id may be left out. The results interface is
 * empty, so these answers are typed `unknown`.
 */
import * as v from "valibot";
import { shipTargetParam } from "../../creator/environments.ts";
import { SCRATCH_CODE_CHAR_CAP } from "../../scratch-code.ts";
import { id, idUpTo, integer, noParams, textUpTo } from "../shared/building-blocks.ts";
import { functionArgumentsParam, typedNameParam } from "../shared/function-arguments.ts";

const workspaceId = id;
const accountId = id;
/**
 * It has no default: a flag that is left out reaches the handler as undefined, not as false.
 */
const optionalFlag = v.optional(v.boolean());
/** The application's link name, where the user had to type it. */
const typedAppLinkName = v.optional(v.string());
/**
 * A list with bounds on its length and on each entry. `texts(1, 20, 40)` takes 1 to 20 entries of
 * 1 to 40 units; `texts(0, 50, 300)` also takes an empty list, yet no entry in it may be empty.
 */
const texts = (minLength: number, maxLength: number, textLength: number) =>
  v.pipe(v.array(idUpTo(textLength)), v.minLength(minLength), v.maxLength(maxLength));

const MAX_SCRIPT = 2_000_000;
/**
 * Spread into the three save methods. An edit may start from an empty `base`, but `script` goes
 * through `idUpTo` and so can't be empty.
 */
const scriptEdit = {
  /** The text that the edit started from. */
  base: textUpTo(MAX_SCRIPT),
  script: idUpTo(MAX_SCRIPT),
};
/**
 * Preparing and running share this schema, so code that passes the cap in one passes it in the
 * other.
 */
const scratchCode = textUpTo(SCRATCH_CODE_CHAR_CAP);

/**
 * Calling `zoho.requestLog` with nothing reads as an empty record. Its `limit` has only an upper
 * bound: 1000 passes, 1001 doesn't. `oneClick` is true or left out; false is refused. The bounds
 * of `index` and `count` fit together, as the last of 1000 scripts has position 999.
 */
export const zohoParams = {
  "zoho.status": noParams,
  "zoho.accounts": noParams,
  "zoho.disconnect": v.object({ accountId, clearSession: optionalFlag }),
  "zoho.listApps": v.object({ accountId }),
  "zoho.detectApp": noParams,
  "zoho.capabilities": v.object({ workspaceId }),
  "zoho.captureStart": v.object({
    workspaceId,
    kind: v.picklist(["function-save", "function-create", "function-delete", "function-rename"]),
  }),
  "zoho.captureStop": noParams,
  "zoho.captureList": noParams,
  "zoho.captureDelete": v.object({ templateId: id }),
  "zoho.captureValidate": v.object({ workspaceId, templateId: id }),
  "zoho.requestLog": v.optional(v.object({ limit: v.optional(integer(-Infinity, 1000)) }), {}),
  "zoho.setWritesEnabled": v.object({
    workspaceId,
    enabled: v.boolean(),
    typedAppLinkName,
    oneClick: v.optional(v.literal(true)),
    environments: v.optional(v.array(shipTargetParam)),
    allowCapturedUpdate: optionalFlag,
    allowEditorDrive: optionalFlag,
  }),
  "zoho.writeGrants": noParams,
  "zoho.scratchRunStatus": v.object({ workspaceId }),
  "zoho.setScratchRuns": v.object({ workspaceId, enabled: v.boolean(), typedAppLinkName }),
  "zoho.protectedApps": noParams,
  "zoho.setAppProtected": v.object({ workspaceId, protected: v.boolean(), typedAppLinkName }),
  "zoho.saveFunction": v.object({ workspaceId, qname: id, ...scriptEdit }),
  "zoho.saveWorkflowScript": v.object({
    workspaceId,
    workflow: id,
    kind: v.optional(v.picklist(["workflow", "schedule"])),
    /** The script's position in Creator's order, from 0. */
    index: integer(0, 999),
    /** How many scripts there were when the edit started. */
    count: integer(1, 1000),
    ...scriptEdit,
  }),
  "zoho.savePageScript": v.object({ workspaceId, page: id, ...scriptEdit }),
  "zoho.confirmSave": v.object({ saveId: id }),
  "zoho.prepareRun": v.object({
    workspaceId,
    qname: id,
    args: v.optional(functionArgumentsParam),
  }),
  "zoho.runFunction": v.object({
    workspaceId,
    qname: id,
    args: v.optional(functionArgumentsParam),
    approvalId: id,
    typedName: typedNameParam,
  }),
  "zoho.prepareScratch": v.object({ workspaceId, code: scratchCode }),
  "zoho.runScratch": v.object({
    workspaceId,
    code: scratchCode,
    approvalId: v.optional(id),
    typedName: typedNameParam,
  }),
  "zoho.nativeStatus": v.object({ workspaceId, refresh: optionalFlag }),
  "zoho.contractCheck": v.object({
    workspaceId,
    components: v.optional(
      v.pipe(
        v.array(
          v.picklist([
            "forms",
            "fields",
            "formWorkflows",
            "workflows",
            "schedules",
            "reports",
            "pages",
            "code",
          ]),
        ),
        v.maxLength(8),
      ),
    ),
    seed: optionalFlag,
  }),
  "zoho.readProbe": v.object({
    workspaceId,
    candidates: texts(1, 20, 40),
    targets: texts(0, 50, 300),
  }),
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface ZohoResults {}
