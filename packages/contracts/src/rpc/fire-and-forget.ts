import type { RpcMethod } from "./rpc-param-schemas.ts";

/** The methods that the window may send without waiting for an answer. */
export const FIRE_AND_FORGET: ReadonlySet<string> = new Set<RpcMethod>([
  "creatorView.setBounds",
  "creatorView.setOcclusion",
  "presence.touch",
  "presence.poke",
  "presence.reset",
]);
