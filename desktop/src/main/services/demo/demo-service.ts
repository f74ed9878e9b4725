export interface DemoService {
  isDemoWorkspace(workspaceId: string): boolean;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    demo: DemoService;
  }
}
