import type { RpcEnvelope } from "@torvel/contracts/rpc/envelope";
import type {
  RpcInput,
  RpcMethod,
  RpcParams,
  RpcResult,
} from "@torvel/contracts/rpc/rpc-param-schemas";

export interface RpcCall {
  /** The calling window page, or -1 for a call from inside the main process. */
  senderId: number;
  callId: number;
}

export type RpcHandler<M extends RpcMethod> = (
  params: RpcParams<M>,
  call: RpcCall,
) => RpcResult<M> | Promise<RpcResult<M>>;

export interface RpcRouter {
  handle<M extends RpcMethod>(method: M, handler: RpcHandler<M>): void;
  /** Answers an envelope; a handler's failure never comes out as an exception. */
  dispatch(method: string, params: unknown, senderId?: number): Promise<RpcEnvelope>;
  call<M extends RpcMethod>(method: M, params: RpcInput<M>): Promise<RpcResult<M>>;
  /** Canned answers, for end-to-end runs only. */
  setFixtures(fixtures: Record<string, unknown>, replace?: boolean): void;
  registered(): string[];
  /** Methods that have a schema and no handler. */
  missing(): string[];
}
