/** Lints beside the page, so that reading and typing never wait for it. */
import { lintDeluge } from "@torvel/creator-core/deluge/lint/engine";
import type { LintRequest, LintAnswer } from "./lint-script.ts";

self.addEventListener("message", ({ data }: MessageEvent<LintRequest>) => {
  const { id, code, options } = data;
  const answer: LintAnswer = { id, diagnostics: lintDeluge(code, options) };
  self.postMessage(answer);
});
