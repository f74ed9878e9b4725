/** Methods by which an end-to-end run looks into the application; every other run refuses them. */
import type { RpcMethod } from "@torvel/contracts/rpc/rpc-param-schemas";
import { networkLog } from "../../core/network-guard.ts";
import { perfSnapshot, resetRpcLog } from "../../core/performance-log.ts";
import type { RpcHandler } from "../../core/rpc-router.ts";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { type LagMonitor, type LagReport, startLagMonitor } from "./lag-monitor.ts";

/**
 * The methods are registered in every run; the refusal comes at each call.
 */
export function handleTestMethods({ rpc, bus, flags, services }: ServiceContext): void {
  function handle<M extends RpcMethod>(method: M, handler: RpcHandler<M>): void {
    rpc.handle(method, (params, call) => {
      // Both conditions must hold: a packaged build refuses even when the end-to-end flag is set.
      if (!flags.e2e || flags.packaged) {
        throw new TorvelError("forbidden_sender", "test.* RPCs are only available in E2E runs");
      }
      return handler(params, call);
    });
  }

  handle("test.setRpcFixtures", ({ fixtures, replace }) => rpc.setFixtures(fixtures, replace));
  handle("test.emit", ({ topic, payload }) => bus.emit(topic as never, payload as never));
  handle("test.networkLog", () => networkLog());
  handle("test.presenceNoteSaved", (saved) => services.get("presence").noteSaved(saved));
  handle("test.nativeRead", async ({ workspaceId, target }) => {
    const client = await services.get("zoho").clientFor(workspaceId);
    // Checked before the read, so that a workspace connected in any other way is never read from
    // here.
    if (client.transport !== "fixture") {
      throw new TorvelError("forbidden_sender", "test.nativeRead reads the demo app only");
    }
    if (!client.nativeRead) {
      throw new TorvelError("not_found", "This connection has no native reads");
    }
    return client.nativeRead(target);
  });

  // At most one monitor runs, and it lives on between calls.
  let monitor: LagMonitor | null = null;
  handle("test.perf", ({ reset, lag }) => {
    if (reset) resetRpcLog();
    let report: (LagReport & { over50: number }) | null = null;
    // Both "start" and "stop" end a monitor that is running; otherwise a second start would leave
    // the first timer ticking for good. Only "stop" reports, and it answers null if nothing ran. A
    // call without `lag` leaves the monitor alone.
    if (lag !== undefined && monitor) {
      // Gaps of 12 and 60 ms give an `over10` of 2 and an `over50` of 1.
      const over50 = monitor.gaps().filter(({ ms }) => ms > 50).length;
      const stopped = { ...monitor.stop(), over50 };
      if (lag === "stop") report = stopped;
      monitor = null;
    }
    if (lag === "start") monitor = startLagMonitor();
    return { ...perfSnapshot(), lag: report };
  });
}
