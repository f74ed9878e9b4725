/**
 * Every write into Creator is admitted here, so that closing can wait for those in flight and
 * start no new ones.
 */
import type { ServiceContext } from "./service-context.ts";
import { TorvelError } from "./torvel-error.ts";

export const CLOSING_MESSAGE =
  "Torvel is closing, so it starts no new push. Open Torvel again to push.";

export interface WriteHandle {
  readonly label: string;
  readonly open: boolean;
  release(): void;
}

export interface WriteRegistry {
  /** `under` is an open write that this one belongs to: it may go on while others are refused. */
  admit(label: string, under?: WriteHandle | null): WriteHandle;
  /** Null in place of a refusal. */
  tryAdmit(label: string, under?: WriteHandle | null): WriteHandle | null;
  hold(on: boolean): void;
  held(): boolean;
  busy(): boolean;
  outstanding(): string[];
}

export function createWriteRegistry(): WriteRegistry {
  const handles = new Set<WriteHandle>();
  let held = false;

  function tryAdmit(label: string, under?: WriteHandle | null): WriteHandle | null {
    if (held && !(under && handles.has(under))) return null;
    const handle: WriteHandle = {
      label,
      get open() {
        return handles.has(handle);
      },
      release: () => void handles.delete(handle),
    };
    handles.add(handle);
    return handle;
  }

  return {
    admit(label, under) {
      const handle = tryAdmit(label, under);
      if (!handle) throw new TorvelError("conflict", CLOSING_MESSAGE, { reason: "closing" });
      return handle;
    },
    tryAdmit,
    hold: (on) => void (held = on),
    held: () => held,
    busy: () => handles.size > 0,
    outstanding: () => [...handles].map(({ label }) => label),
  };
}

const registryByContext = new WeakMap<ServiceContext, WriteRegistry>();

export function writesOf(ctx: ServiceContext): WriteRegistry {
  const registry = registryByContext.get(ctx) ?? createWriteRegistry();
  registryByContext.set(ctx, registry);
  return registry;
}
