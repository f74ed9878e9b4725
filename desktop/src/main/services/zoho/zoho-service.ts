/** What others ask of the Zoho accounts. */
import type { DataCenter } from "@torvel/contracts/features/change-vocabulary";
import type { ZohoClient } from "./zoho-client.ts";

/** Tells the request scheduler how urgent Creator requests are, and what they are for. */
export interface RequestContext {
  priority: "interactive" | "background" | "sync" | "scheduled";
  purpose: string;
}

export interface ZohoAccountState {
  id: string;
  dc: DataCenter;
}

export interface ZohoService {
  accounts(): ZohoAccountState[];
  /** Fails for a workspace that lives from export files, and without a usable account. */
  clientFor(workspaceId: string): Promise<ZohoClient>;
  /** Every Creator request that `work` makes runs in this context. */
  withRequestContext<T>(context: RequestContext, work: () => Promise<T>): Promise<T>;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    zoho: ZohoService;
  }
}
