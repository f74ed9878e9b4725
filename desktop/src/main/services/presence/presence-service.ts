/** What others ask of the service that shows colleagues to each other. */
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";

export interface PresenceService {
  /** Colleagues who look at the component learn that its text was saved. */
  noteSaved(saved: { workspaceId: string; ref: ComponentRef; text: string }): void;
}

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    presence: PresenceService;
  }
}
