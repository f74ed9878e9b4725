import type { ErrorCode } from "./error-codes.ts";

export interface ErrorShape {
  code: ErrorCode;
  message: string;
  data?: unknown;
}

/** The answer of every call: it never throws across the border. */
export type RpcEnvelope<T = unknown> = { ok: true; result: T } | { ok: false; error: ErrorShape };

export interface RpcRequest {
  method: string;
  params?: unknown;
}
