/** What others ask of the project context. */
export interface KnowledgeService {
  /** The folder's real path; fails for one that is too wide to be a project's. */
  assertProjectFolder(path: string): Promise<string>;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    knowledge: KnowledgeService;
  }
}
