/** What others ask of the project context. */
export interface KnowledgeService {
  /** The folder's real path; fails for one that is too wide to be a project's. */
  assertProjectFolder(path: string): Promise<string>;
  pack(): { docs: KnowledgeDoc[] };
  searchProjectDocs(
    workspaceId: string,
    query: string,
    limit: number,
  ): Promise<{ path: string; title: string }[]>;
}

export interface KnowledgeDoc {
  id: string;
  title: string;
  tags: string[];
  summary: string;
  tokensEst: number;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    knowledge: KnowledgeService;
  }
}
