/** Makes a feature's planned component in an application model, as Creator would hold it afterwards. */
import type { FeatureComponent } from "@torvel/contracts/features/feature-components";
import { isAcme } from "../demo/sample-identity.ts";
import type { AppModel } from "../model/app-model.ts";
import {
  applyGeneric,
  applyReportAction,
  applySchedule,
  applyWorkflow,
} from "./apply-automation.ts";
import { applyField, applyForm } from "./apply-forms.ts";
import { applyFunction } from "./apply-functions.ts";
import { applyPage, applyReport } from "./apply-reports-and-pages.ts";
import type { ApplyAction, ApplyContext, ApplyResult, Drafts } from "./apply-result.ts";

export type { ApplyAction, ApplyResult, Drafts } from "./apply-result.ts";

export interface ApplyOptions {
  /** Default: the component's own change. */
  action?: ApplyAction;
  /**
   * In the sample application, a component that agrees with the example feature's definition becomes
   * that definition, which holds what Creator adds by itself. Default true.
   */
  goldenOverlay?: boolean;
  /** Store functions in Creator's layout. Default true. */
  creatorFormatting?: boolean;
}

/** Never changes the given model, never throws: a refusal is in the result. */
export function applyFeatureComponent(
  model: AppModel,
  component: FeatureComponent,
  drafts: Drafts,
  options: ApplyOptions = {},
): ApplyResult {
  switch (component.kind) {
    case "gate":
      return {
        model,
        applied: false,
        message: `${component.title}: a gate is a human test checkpoint; nothing changes in Creator`,
      };
    case "manual":
      return {
        model,
        applied: false,
        message: `${component.title}: manual steps are done by hand in Creator`,
      };
  }
  const context: ApplyContext = {
    model: structuredClone(model),
    action: options.action ?? component.change,
    drafts,
    overlay: (options.goldenOverlay ?? true) && isAcme(model),
    creatorFormatting: options.creatorFormatting ?? true,
  };
  switch (component.kind) {
    case "function":
      return applyFunction(context, component);
    case "form":
      return applyForm(context, component);
    case "field":
      return applyField(context, component);
    case "workflow":
      return applyWorkflow(context, component);
    case "schedule":
      return applySchedule(context, component);
    case "action":
      return applyReportAction(context, component);
    case "report":
      return applyReport(context, component);
    case "page":
      return applyPage(context, component);
    default:
      return applyGeneric(context, component);
  }
}
