import { join } from "node:path";
import type { AppState } from "@torvel/contracts/app-state";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import { scrub, scrubData } from "../../core/secret-scrubber.ts";
import type { ServiceContext } from "../../core/service-context.ts";

/** Writes what helps to find a fault, without secrets; answers the file's path. */
export async function exportDiagnostics(
  { paths, tasks, services }: ServiceContext,
  { info, flags, degraded }: AppState,
): Promise<string> {
  const bundle = {
    info,
    // The names of applications are the user's business.
    flags: { ...flags, protectedApps: flags.protectedApps.length },
    degraded,
    tasks: tasks.list(),
    settings: services.get("settings").get(),
  };
  const time = new Date().toISOString().replace(/[:.]/g, "-");
  const path = join(paths.logs, `torvel-diagnostics-${time}.json`);
  await atomicWriteFile(path, scrub(JSON.stringify(scrubData(bundle), null, 2)));
  return path;
}
