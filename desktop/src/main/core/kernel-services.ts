/**
 * The few things that the kernel itself asks of services. It can't import them, so what it needs
 * of each stands here. Any of them may be missing: not built in, or failed to register.
 */
import type { ShellNotice } from "@torvel/contracts/app-state";
import type { Settings } from "@torvel/contracts/settings/settings-schema";
import type { ServiceContext } from "./service-context.ts";

interface KernelServices {
  app: {
    markDegraded(service: string, message: string): void;
    publishState(): void;
    setShellNotice(notice: ShellNotice): void;
  };
  scheduledRuns: {
    /** How many schedules are on. */
    onCount(): number | Promise<number>;
  };
  settings: { get(): Settings };
  ship: { engine: { stopAll(): Promise<void> } };
  workspaces: {
    list(): { id: string }[];
    /** Fails for a workspace that is gone. */
    paths(workspaceId: string): { features: string; dotTorvel: string };
  };
}

export function serviceIfAny<K extends keyof KernelServices>(
  ctx: ServiceContext,
  name: K,
): KernelServices[K] | null {
  return ctx.services.has(name as never) ? ctx.services.get(name as never) : null;
}
