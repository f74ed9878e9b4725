/*
 * Lists the RPC methods for features, their plans, components and imported parts. Each is bound to
 * one common parameter schema, and no answer has a type yet.
 */
import { unsettledParams } from "../shared/building-blocks.ts";

/**
 * The keys are the full method names, prefix included. A method added to `FeaturesResults` must be
 * spelled exactly as here, since nothing in this file ties the two together.
 */
export const featuresParams = {
  "features.alignDrafts": unsettledParams,
  "features.approvePlan": unsettledParams,
  "features.create": unsettledParams,
  "features.evidence": unsettledParams,
  "features.export": unsettledParams,
  "features.get": unsettledParams,
  "features.getPlan": unsettledParams,
  "features.importFolder": unsettledParams,
  "features.list": unsettledParams,
  "features.refreshImportedFields": unsettledParams,
  "features.refreshImportedParts": unsettledParams,
  "features.removeComponent": unsettledParams,
  "features.revealFolder": unsettledParams,
  "features.update": unsettledParams,
  "features.updatePlan": unsettledParams,
  "features.updateTodos": unsettledParams,
  "features.upsertComponent": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface FeaturesResults {}
