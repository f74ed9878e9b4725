/*
 * Names the RPC methods for rules, project context, memory and imports that make up the knowledge
 * area. They all take the same shared parameter schema, and their answers stay `unknown` because
 * the results interface is empty.
 */
import { unsettledParams } from "../shared/building-blocks.ts";

/**
 * The schemas say nothing about order between calls, such as `knowledge.previewImport` before
 * `knowledge.applyImport`, so any such rule has to be kept by the code that handles them.
 */
export const knowledgeParams = {
  "knowledge.addContextSource": unsettledParams,
  "knowledge.applyContext": unsettledParams,
  "knowledge.applyImport": unsettledParams,
  "knowledge.buildContext": unsettledParams,
  "knowledge.deleteProjectRule": unsettledParams,
  "knowledge.discardContext": unsettledParams,
  "knowledge.estimateContext": unsettledParams,
  "knowledge.get": unsettledParams,
  "knowledge.list": unsettledParams,
  "knowledge.memoryProposals": unsettledParams,
  "knowledge.personalMemory": unsettledParams,
  "knowledge.previewImport": unsettledParams,
  "knowledge.projectContext": unsettledParams,
  "knowledge.projectOverview": unsettledParams,
  "knowledge.projectRules": unsettledParams,
  "knowledge.refreshProjectDocs": unsettledParams,
  "knowledge.removeContextSource": unsettledParams,
  "knowledge.resolveMemory": unsettledParams,
  "knowledge.rules": unsettledParams,
  "knowledge.saveBusinesses": unsettledParams,
  "knowledge.saveProjectRule": unsettledParams,
  "knowledge.setEnabled": unsettledParams,
  "knowledge.suggestBusinesses": unsettledParams,
  "knowledge.updatePersonalMemory": unsettledParams,
  "knowledge.updateProjectContext": unsettledParams,
};

/** What each method answers; one that is not named here answers `unknown`. */
export interface KnowledgeResults {}
