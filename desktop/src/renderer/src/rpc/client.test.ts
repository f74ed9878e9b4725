/*
 * Runs the client's calls against a bridge that answers from a table, to check how failures come
 * back and what is sent.
 */
import { expect, test } from "vitest";
import { rpcApi, rpcInvoke, rpcInvokeOrNull, RpcError } from "./client.ts";
import { installFakeBridge } from "./fake-bridge.ts";

test("a not-ok answer rejects with its code, message and data", async () => {
  const refusal = {
    code: "conflict",
    message: "Changed meanwhile",
    data: { reason: "hash" },
  } as const;
  installFakeBridge({
    "app.getState": () => {
      // The fake bridge turns this into a not-ok answer, from which the client builds a new error.
      throw new RpcError(refusal);
    },
  });
  await expect(rpcInvoke("app.getState")).rejects.toMatchObject(refusal);
  expect(await rpcInvokeOrNull("app.getState")).toBeNull();
});

test("the area's functions send the same method and parameters", async () => {
  // The key has to be present even with an undefined result, or the bridge answers that the method
  // is unknown.
  const bridge = installFakeBridge({ "workspaces.revealFolder": undefined });
  await rpcApi.workspaces.revealFolder({ workspaceId: "ws_1" });
  expect(bridge.calls).toEqual([
    { method: "workspaces.revealFolder", params: { workspaceId: "ws_1" } },
  ]);
});
