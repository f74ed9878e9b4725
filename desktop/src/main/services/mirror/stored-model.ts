import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import type { AppModel } from "@torvel/creator-core/model/app-model";
import { MODEL_JSON } from "@torvel/creator-core/pipeline/pull-records";
import type { ServiceContext } from "../../core/service-context.ts";

/** The whole application as of the last pull, with what was refreshed since. */
export function createStoredModels({ services }: Pick<ServiceContext, "services">) {
  const models = new Map<string, Promise<AppModel | null>>();

  function pathOf(workspaceId: string): string {
    return join(services.get("workspaces").paths(workspaceId).dotTorvel, MODEL_JSON);
  }

  async function read(workspaceId: string): Promise<AppModel | null> {
    try {
      return JSON.parse(await readFile(pathOf(workspaceId), "utf8")) as AppModel;
    } catch {
      return null;
    }
  }

  return {
    /** Null when there is none that can be read. Nobody may change it. */
    async model(workspaceId: string): Promise<AppModel | null> {
      // Kept before it is there: a pull that ends meanwhile must be able to have it forgotten.
      const reading = models.get(workspaceId) ?? read(workspaceId);
      models.set(workspaceId, reading);
      const model = await reading;
      if (!model && models.get(workspaceId) === reading) models.delete(workspaceId);
      return model;
    },

    /** Does nothing while there is no model. The caller lets no other writer in between. */
    async patchModel(workspaceId: string, patch: (model: AppModel) => void): Promise<void> {
      const model = await read(workspaceId);
      if (!model) return;
      patch(model);
      await atomicWriteFile(pathOf(workspaceId), JSON.stringify(model));
      models.set(workspaceId, Promise.resolve(model));
    },

    forget: (workspaceId: string) => void models.delete(workspaceId),
  };
}
