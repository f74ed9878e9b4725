import * as v from "valibot";

/** Where a change goes: one of Creator's three environments, or `live` where there are none. */
export const shipTargetEnum = v.picklist(["development", "stage", "production", "live"]);
export const shipTargetParam = shipTargetEnum;
export type ShipTarget = v.InferOutput<typeof shipTargetEnum>;

/** Real users work there. */
export function isProductionLike(target: ShipTarget): boolean {
  return target === "production" || target === "live";
}

/** Only a development environment takes a push that nobody was asked about. */
export function allowsAutoPush(environment: ShipTarget, environmentsEnabled: boolean): boolean {
  return environmentsEnabled && environment === "development";
}

export function defaultShipTarget(environmentsEnabled: boolean): ShipTarget {
  return environmentsEnabled ? "development" : "live";
}
