/*
 * Creates the secrets service as soon as the module is registered, and adds its type to the shared
 * service map.
 */
import type { ServiceModule } from "../../core/service-module.ts";
import { createSecretsService, type SecretsService } from "./secrets-service.ts";

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    secrets: SecretsService;
  }
}

export const secretsServiceModule: ServiceModule = {
  name: "secrets",
  register(ctx) {
    ctx.services.provide("secrets", createSecretsService(ctx));
  },
};
