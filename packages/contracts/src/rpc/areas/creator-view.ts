/*
 * Describes the calls that place, steer and read an embedded Creator view. Addresses pass through
 * one shared URL schema whether the view is being shown or navigated, and components are named
 * either by ids or by a component reference.
 */
import * as v from "valibot";
import { componentRefParam } from "../../creator/component-ref.ts";
import { id, noParams } from "../shared/building-blocks.ts";
import { creatorViewUrlParam } from "../shared/zoho-address.ts";

/**
 * Zero is allowed, so a view can be collapsed, but a negative width or height is refused. `x` and
 * `y` have no such floor.
 */
const size = v.pipe(v.number(), v.minValue(0));

/**
 * `creatorView.show` needs an object, though an empty one will do. `creatorView.openComponent`
 * without `mode` comes out of parsing with "edit".
 */
export const creatorViewParams = {
  "creatorView.show": v.object({
    workspaceId: v.optional(v.string()),
    accountId: v.optional(v.string()),
    url: v.optional(creatorViewUrlParam),
  }),
  "creatorView.hide": noParams,
  "creatorView.setBounds": v.object({ x: v.number(), y: v.number(), width: size, height: size }),
  "creatorView.setOcclusion": v.object({ occluded: v.boolean() }),
  "creatorView.capture": noParams,
  "creatorView.navigate": v.object({ url: creatorViewUrlParam }),
  "creatorView.copyForCreator": v.object({ workspaceId: id, featureId: id, componentId: id }),
  "creatorView.openComponent": v.object({
    workspaceId: id,
    ref: componentRefParam,
    mode: v.optional(v.picklist(["edit", "live"]), "edit"),
  }),
  "creatorView.back": noParams,
  "creatorView.forward": noParams,
  "creatorView.reload": noParams,
  "creatorView.getState": noParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface CreatorViewResults {}
