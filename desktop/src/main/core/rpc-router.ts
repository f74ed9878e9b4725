/**
 * The way from a method's name to its handler: parameters are read by the method's schema, and
 * every failure becomes an answer.
 */
import { checkRecord } from "@torvel/contracts/check-record";
import type { RpcEnvelope } from "@torvel/contracts/rpc/envelope";
import type { ErrorCode } from "@torvel/contracts/rpc/error-codes";
import {
  rpcParamSchemas,
  type RpcInput,
  type RpcMethod,
  type RpcParams,
  type RpcResult,
} from "@torvel/contracts/rpc/rpc-param-schemas";
import type { RpcFixture } from "@torvel/contracts/rpc/shared/rpc-fixture";
import { toErrorShape } from "./error-shape.ts";
import type { Logger } from "./logger.ts";
import { perfEnabled, timeRpc } from "./performance-log.ts";
import { TorvelError } from "./torvel-error.ts";

export interface RpcCall {
  /** The calling window page, or -1 for a call from inside the main process. */
  senderId: number;
  /**
   * Counts from 1 in each router. Only calls that get as far as a handler take a number, not
   * refused or canned ones.
   */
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
  /**
   * Takes the same path as dispatch, checks included, but returns the bare result and throws a
   * TorvelError on failure.
   */
  call<M extends RpcMethod>(method: M, params: RpcInput<M>): Promise<RpcResult<M>>;
  /** Canned answers, for end-to-end runs only. */
  setFixtures(fixtures: Record<string, RpcFixture>, replace?: boolean): void;
  registered(): string[];
  /** Methods that have a schema and no handler. */
  missing(): string[];
}

const INTERNAL_SENDER = -1;

/**
 * The performance setting is read once here: a router made while it is off never times calls, even
 * if it is switched on later.
 */
export function createRpcRouter(
  log: Logger,
  { allowFixtures = false, instrument = perfEnabled() } = {},
): RpcRouter {
  const handlers = new Map<string, RpcHandler<RpcMethod>>();
  // The count says how many answers the fixture has given, which picks the step of a sequence.
  const fixtures = new Map<string, { fixture: RpcFixture; calls: number }>();
  let calls = 0;

  async function dispatch(
    method: string,
    params: unknown,
    senderId = INTERNAL_SENDER,
  ): Promise<RpcEnvelope> {
    const handler = handlers.get(method);
    // Both are needed: a handler without a schema would get unchecked parameters, and a schema
    // alone has nothing to run.
    if (!isMethod(method) || !handler) return refusal("unknown_method", `Unknown method ${method}`);

    const checked = checkRecord(rpcParamSchemas[method], params);
    if (!checked.ok) {
      return refusal("invalid_params", `Invalid params for ${method}`, checked.problems);
    }
    // Placed after the checks, so that canned methods refuse bad parameters just as real ones do.
    const canned = fixtures.get(method);
    // The count is passed on before it is raised, so the first answer sees 0.
    if (canned) return fixtureAnswer(canned.fixture, canned.calls++);

    const callId = ++calls;
    try {
      // The await inside the try matters: without it, a handler's rejected promise would escape
      // the catch. The handler receives the checked value, not the raw parameters.
      return { ok: true, result: await handler(checked.value, { senderId, callId }) };
    } catch (failure) {
      const error = toErrorShape(failure);
      // Other codes are answers the caller is meant to deal with, so they are not logged.
      if (error.code === "internal") {
        log.error(`rpc ${method} failed`, { callId, message: error.message });
      }
      return { ok: false, error };
    }
  }

  async function timedDispatch(
    method: string,
    params: unknown,
    senderId = INTERNAL_SENDER,
  ): Promise<RpcEnvelope> {
    const known = isMethod(method);
    // Asks again on each call, because timing may have been switched off since the router was
    // made. Known test methods are left out, so that reading the log doesn't add to it.
    if (!perfEnabled() || (known && method.startsWith("test."))) {
      return dispatch(method, params, senderId);
    }
    const from = senderId === INTERNAL_SENDER ? "internal" : "renderer";
    // Unknown names share one entry, so a caller can't grow the counts with invented names.
    const end = timeRpc(known ? method : "(unknown)", from);
    const envelope = await dispatch(method, params, senderId);
    // A failing handler reaches this line too, since dispatch turns its failure into an envelope.
    end(envelope.ok);
    return envelope;
  }

  const answer = instrument ? timedDispatch : dispatch;

  return {
    handle(method, handler) {
      // A second handler for a name is a programming error and throws, rather than quietly
      // replacing the first.
      if (handlers.has(method)) throw new Error(`RPC handler already registered: ${method}`);
      handlers.set(method, handler as unknown as RpcHandler<RpcMethod>);
    },
    dispatch: answer,
    async call(method, params) {
      const envelope = await answer(method, params);
      if (envelope.ok) return envelope.result as never;
      const { code, message, data } = envelope.error;
      // Rebuilds the error from the envelope, so callers inside the main process still see its
      // code and data.
      throw new TorvelError(code, message, data);
    },
    setFixtures(added, replace = false) {
      if (!allowFixtures) {
        throw new TorvelError("forbidden_sender", "RPC fixtures are only available in E2E builds");
      }
      if (replace) fixtures.clear();
      for (const [method, fixture] of Object.entries(added)) {
        if (!isMethod(method) || method.startsWith("test.")) {
          throw new TorvelError("invalid_params", `Cannot fixture ${method}`);
        }
        // Setting a method again starts its sequence from the beginning.
        fixtures.set(method, { fixture, calls: 0 });
      }
    },
    registered: () => [...handlers.keys()],
    missing: () => Object.keys(rpcParamSchemas).filter((method) => !handlers.has(method)),
  };
}

function isMethod(method: string): method is RpcMethod {
  // Only own properties count, so inherited names such as "constructor" are no methods.
  return Object.hasOwn(rpcParamSchemas, method);
}

function refusal(code: ErrorCode, message: string, data?: unknown): RpcEnvelope {
  // Leaves the data key out entirely when there is none, instead of sending it as undefined.
  return { ok: false, error: data === undefined ? { code, message } : { code, message, data } };
}

function fixtureAnswer(fixture: RpcFixture, earlierCalls: number): RpcEnvelope {
  if ("error" in fixture) {
    return refusal(fixture.error.code as ErrorCode, fixture.error.message);
  }
  if ("sequence" in fixture) {
    const { sequence } = fixture;
    // Once the sequence is used up, its last step repeats: with two steps, earlier calls of 0, 1
    // and 2 give the indexes 0, 1 and 1.
    return { ok: true, result: sequence[Math.min(earlierCalls, sequence.length - 1)] };
  }
  return { ok: true, result: fixture.result };
}
