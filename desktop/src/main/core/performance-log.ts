/** Where start-up and the window's calls spend their time. Off in packaged builds. */
export interface PerformanceMark {
  name: string;
  /** Milliseconds since the process started. */
  at: number;
  epochMs: number;
}

export interface RpcTiming {
  method: string;
  epochMs: number;
  /** Null until the call has ended, like `ok`. */
  ms: number | null;
  ok: boolean | null;
  from: "renderer" | "internal";
}

export interface PerformanceSnapshot {
  enabled: boolean;
  marks: PerformanceMark[];
  rpc: RpcTiming[];
  counts: Record<string, number>;
}

export const PERF_RPC_LOG_MAX = 5000;

let enabled = false;
let marks: PerformanceMark[] = [];
let timings: RpcTiming[] = [];
const countByMethod = new Map<string, number>();

const oneDecimal = (ms: number) => Math.round(ms * 10) / 10;

export function enablePerf(on: boolean): void {
  enabled = on;
  if (!on) {
    marks = [];
    resetRpcLog();
  } else if (!marks.some(({ name }) => name === "process-start")) {
    marks.unshift({ name: "process-start", at: 0, epochMs: Math.round(performance.timeOrigin) });
  }
}

export function perfEnabled(): boolean {
  return enabled;
}

/** Only the first mark of a name counts. */
export function perfMark(name: string): void {
  if (!enabled || marks.some((mark) => mark.name === name)) return;
  marks.push({ name, at: oneDecimal(performance.now()), epochMs: Date.now() });
}

export function perfSnapshot(): PerformanceSnapshot {
  return {
    enabled,
    marks: marks.map((mark) => ({ ...mark })),
    rpc: timings.map((timing) => ({ ...timing })),
    counts: Object.fromEntries(countByMethod),
  };
}

export function resetRpcLog(): void {
  timings = [];
  countByMethod.clear();
}

/** Notes the start of a call; the answer notes its end. */
export function timeRpc(method: string, from: RpcTiming["from"]): (ok: boolean) => void {
  const started = performance.now();
  const timing: RpcTiming = {
    method,
    epochMs: oneDecimal(performance.timeOrigin + started),
    ms: null,
    ok: null,
    from,
  };
  timings.push(timing);
  if (timings.length > PERF_RPC_LOG_MAX) timings.shift();
  countByMethod.set(method, (countByMethod.get(method) ?? 0) + 1);
  return (ok) => {
    timing.ms = oneDecimal(performance.now() - started);
    timing.ok = ok;
  };
}
