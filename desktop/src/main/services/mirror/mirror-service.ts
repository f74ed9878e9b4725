/** What others ask of the one reader of the workspaces' mirrors. */
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import type { ComponentDetail } from "@torvel/contracts/mirror/component-detail";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type { DsHeader } from "@torvel/creator-core/model/app-model";

export interface MirrorService {
  /** Null for a component that the mirror doesn't hold. */
  getComponent(workspaceId: string, ref: ComponentRef): Promise<ComponentDetail | null>;
  /** By its qualified or its bare name. */
  functionSource(workspaceId: string, name: string): string | null;
  /** Null while the workspace has no index. */
  stats(workspaceId: string): IndexStats | null;
  /** To be called after each write of the index; announces `mirror.changed`. */
  reopen(workspaceId: string): Promise<IndexStats | null>;
}

export interface IndexInfo {
  exists: boolean;
  schemaVersion: number | null;
  parserVersion: string | null;
  writerVersion: number | null;
}

export interface MirrorInternals {
  /** Lets go of the workspace's index file, so that it can be moved or deleted. */
  close(workspaceId: string): void;
  indexInfo(workspaceId: string): IndexInfo;
  /** The application's header as of the last pull. */
  header(workspaceId: string): DsHeader | null;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    mirror: MirrorService;
  }
}

declare module "../../core/service-internals.ts" {
  interface InternalMap {
    mirror: MirrorInternals;
  }
}
