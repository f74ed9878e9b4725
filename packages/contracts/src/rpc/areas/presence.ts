import { unsettledParams } from "../shared/building-blocks.ts";

export const presenceParams = {
  "presence.ackSave": unsettledParams,
  "presence.get": unsettledParams,
  "presence.poke": unsettledParams,
  "presence.reset": unsettledParams,
  "presence.setEditing": unsettledParams,
  "presence.setOpen": unsettledParams,
  "presence.touch": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface PresenceResults {}
