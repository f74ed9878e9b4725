/** Whether what was shipped to Creator stands in an export as it was meant to. */
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import type { VerifySpec } from "@torvel/contracts/features/verify-spec";
import type { CoreDeps } from "../jobs/core-deps.ts";
import type { AppModel, DsWorkflowAction } from "../model/app-model.ts";
import { sameName } from "./keep-refreshed.ts";
import type { VerifyRequest, VerifyResult } from "./pull-records.ts";

type VerifyDeps = Pick<CoreDeps, "canonicalHash" | "verifyAgainstModel">;

/** One result for each request, in order. */
export function verifyModel(
  requests: readonly VerifyRequest[],
  model: AppModel,
  deps: VerifyDeps,
): VerifyResult[] {
  return requests.map((request) => verifyOne(request, model, deps));
}

function verifyOne(request: VerifyRequest, model: AppModel, deps: VerifyDeps): VerifyResult {
  const { componentId, spec, expectedHash } = request;
  const base = { ...(componentId !== undefined && { componentId }), ref: refFor(spec) };
  if (expectedHash !== undefined) {
    const live = liveCode(spec, model);
    if (live === "missing") return { ...base, outcome: "missing", expectedHash };
    if (live === "no script") {
      const detail = "exists, but has no script to compare";
      return { ...base, outcome: "partial", detail, expectedHash };
    }
    if (live !== null) {
      const hashes = live.map((code) => deps.canonicalHash(code));
      if (hashes.includes(expectedHash)) {
        return { ...base, outcome: "match", expectedHash, liveHash: expectedHash };
      }
      const detail = "live code differs from the shipped version";
      return { ...base, outcome: "mismatch", detail, expectedHash, liveHash: hashes.at(-1)! };
    }
  }
  try {
    const [result] = deps.verifyAgainstModel([request], model);
    return result ?? { ...base, outcome: "unverifiable" };
  } catch {
    return { ...base, outcome: "unverifiable" };
  }
}

/**
 * The texts of which one must be the expected code; the last one stands for the component. Null for
 * a spec that asks for anything but code.
 */
function liveCode(spec: VerifySpec, model: AppModel): string[] | "missing" | "no script" | null {
  switch (spec.method) {
    case "function_hash": {
      const fn = model.functions.find(({ qname }) => sameName(qname, spec.qname));
      return fn ? [fn.code] : "missing";
    }
    case "workflow_script_hash": {
      const workflow = model.workflows.find(
        ({ linkName, form }) =>
          sameName(linkName, spec.name) && (!spec.form || sameName(form, spec.form)),
      );
      return workflow ? scriptOf(workflow.events.flatMap(({ actions }) => actions)) : "missing";
    }
    case "schedule_script_hash":
    case "action_script_hash": {
      const items = spec.method === "action_script_hash" ? model.actions : model.schedules;
      const item = items.find(({ linkName }) => sameName(linkName, spec.name));
      return item ? scriptOf(item.actions) : "missing";
    }
    case "page_content_hash": {
      const page = model.pages.find(({ linkName }) => sameName(linkName, spec.name));
      if (!page) return "missing";
      const script = page.script === undefined ? [] : [page.script];
      return [...script, ...page.snippets.map(({ code }) => code), page.zml];
    }
    default:
      return null;
  }
}

function scriptOf(actions: readonly DsWorkflowAction[]): string[] | "no script" {
  const scripts = actions.filter(({ kind }) => kind === "script");
  return scripts.length > 0 ? [scripts.map(({ code }) => code).join("\n")] : "no script";
}

/** The component that a spec is about. */
export function refFor(spec: VerifySpec): ComponentRef {
  switch (spec.method) {
    case "function_hash":
    case "function_absent":
      return { kind: "function", name: spec.qname };
    case "workflow_script_hash":
    case "workflow_exists":
    case "workflow_trigger":
      return { kind: "workflow", name: spec.name, ...(spec.form && { parent: spec.form }) };
    case "workflow_active":
    case "workflow_absent":
      return { kind: "workflow", name: spec.name };
    case "schedule_script_hash":
    case "schedule_exists":
    case "schedule_active":
    case "schedule_settings":
    case "schedule_absent":
      return { kind: "schedule", name: spec.name };
    case "action_script_hash":
    case "action_exists":
      return { kind: "action", name: spec.name };
    case "page_content_hash":
    case "page_exists":
    case "page_embeds":
    case "page_absent":
      return { kind: "page", name: spec.name };
    case "report_exists":
    case "report_props":
    case "report_absent":
      return { kind: "report", name: spec.name };
    case "form_exists":
      return { kind: "form", name: spec.form };
    case "field_exists":
    case "field_absent":
      return { kind: "field", name: spec.field, parent: spec.form };
    case "field_props":
      return { kind: "field", name: spec.field.linkName, parent: spec.form };
    case "manual":
      return { kind: "form", name: "(manual)" };
  }
}
