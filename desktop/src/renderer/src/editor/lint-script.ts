/*
 * Has Deluge scripts linted in a single worker, started at the first request, and gives the
 * findings to React components. Each request gets a number under which its resolver waits; the
 * answer carries the same number and settles that promise. The hook asks anew when the script or
 * options change.
 */
import type { LintDiagnostic, LintOptions } from "@torvel/creator-core/deluge/lint/diagnostic";
import { useEffect, useState } from "react";

export interface LintRequest {
  id: number;
  code: string;
  options: LintOptions;
}

export interface LintAnswer {
  id: number;
  diagnostics: LintDiagnostic[];
}

let worker: Worker | undefined;
let requests = 0;
const waiting = new Map<number, (diagnostics: LintDiagnostic[]) => void>();

/** The findings of a script that the mirror keeps none for. */
export function lintScript(code: string, options: LintOptions): Promise<LintDiagnostic[]> {
  worker ??= startWorker();
  const id = ++requests;
  const { promise, resolve } = Promise.withResolvers<LintDiagnostic[]>();
  waiting.set(id, resolve);
  worker.postMessage({ id, code, options } satisfies LintRequest);
  return promise;
}

function startWorker(): Worker {
  const started = new Worker(new URL("./lint-worker.ts", import.meta.url), { type: "module" });
  started.addEventListener("message", ({ data }: MessageEvent<LintAnswer>) => {
    waiting.get(data.id)?.(data.diagnostics);
    waiting.delete(data.id);
  });
  return started;
}

const NONE: LintDiagnostic[] = [];

/** Empty until the script has been linted. */
export function useScriptFindings(code: string, options: LintOptions): LintDiagnostic[] {
  // Comparing by content keeps an options object that is made anew on each render from linting
  // again.
  const asked = JSON.stringify([code, options]);
  const [found, setFound] = useState({ asked, diagnostics: NONE });
  useEffect(() => {
    let current = true;
    const [text, settings] = JSON.parse(asked) as [string, LintOptions];
    void lintScript(text, settings).then((diagnostics) => {
      if (current) setFound({ asked, diagnostics });
    });
    return () => void (current = false);
  }, [asked]);
  // Right after a change `found` still belongs to the earlier script, so its findings are held
  // back until the new ones come.
  return found.asked === asked ? found.diagnostics : NONE;
}
