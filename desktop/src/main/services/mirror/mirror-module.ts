/*
 * Creates the mirror service, offers it to the other services and exposes its questions over RPC.
 * The handlers mostly unpack the request into positional arguments and pass the answer on as it
 * is. A component that is not found is the exception: the service answers null, the RPC call
 * fails.
 */
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import type { ServiceModule } from "../../core/service-module.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { createMirrorService } from "./mirror-service.ts";

export const mirrorServiceModule: ServiceModule = {
  name: "mirror",

  register(ctx) {
    const mirror = createMirrorService(ctx);
    ctx.services.provide("mirror", mirror);
    ctx.rpc.handle("mirror.tree", ({ workspaceId }) => mirror.tree(workspaceId));
    // A limit of 0 becomes undefined, so it counts as no limit given rather than as a request for
    // zero hits.
    ctx.rpc.handle("mirror.search", ({ workspaceId, query, kinds, limit }) =>
      mirror.search(workspaceId, query, { kinds, limit: limit || undefined }),
    );
    ctx.rpc.handle("mirror.grep", ({ workspaceId, pattern, limit, ...options }) =>
      mirror.grep(workspaceId, pattern, { ...options, limit: limit || undefined }),
    );
    // The service gives null both for an unknown component and for a workspace without an index,
    // so callers get the same `not_found` for either.
    ctx.rpc.handle("mirror.getComponent", ({ workspaceId, ref }) => {
      const detail = mirror.getComponent(workspaceId, ref);
      if (!detail) throw notInMirror(ref);
      return detail;
    });
    ctx.rpc.handle("mirror.stats", ({ workspaceId }) => mirror.stats(workspaceId));
    ctx.rpc.handle("mirror.callGraph", ({ workspaceId, qname, direction, depth }) =>
      mirror.callGraph(workspaceId, qname, direction, depth),
    );
    ctx.rpc.handle("mirror.planGraph", (input) => mirror.planGraph(input));
    ctx.rpc.handle("mirror.whoUses", ({ workspaceId, form, field, mode }) =>
      mirror.whoUses(workspaceId, form, field, mode),
    );
    ctx.rpc.handle("mirror.mentions", ({ workspaceId, query, featureId, limit }) =>
      mirror.mentions(workspaceId, query, { featureId, limit: limit || undefined }),
    );
    ctx.rpc.handle("mirror.lint", ({ workspaceId, ...input }) => mirror.lint(workspaceId, input));
    ctx.rpc.handle("mirror.history", ({ workspaceId, ref }) => mirror.history(workspaceId, ref));
    ctx.rpc.handle("mirror.drift", ({ workspaceId }) => mirror.drift(workspaceId));
  },
};

function notInMirror({ parent, name }: ComponentRef): TorvelError {
  // Parent "A" and name "Orders" give "A.Orders"; without a parent the name stands alone.
  const fullName = parent ? `${parent}.${name}` : name;
  return new TorvelError("not_found", `${fullName} is not in the mirror`);
}
