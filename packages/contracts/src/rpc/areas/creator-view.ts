import { unsettledParams } from "../shared/building-blocks.ts";

export const creatorViewParams = {
  "creatorView.show": unsettledParams,
  "creatorView.hide": unsettledParams,
  "creatorView.setBounds": unsettledParams,
  "creatorView.setOcclusion": unsettledParams,
  "creatorView.capture": unsettledParams,
  "creatorView.navigate": unsettledParams,
  "creatorView.copyForCreator": unsettledParams,
  "creatorView.openComponent": unsettledParams,
  "creatorView.back": unsettledParams,
  "creatorView.forward": unsettledParams,
  "creatorView.reload": unsettledParams,
  "creatorView.getState": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface CreatorViewResults {}
