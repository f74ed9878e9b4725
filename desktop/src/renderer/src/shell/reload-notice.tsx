/*
 * Asks the main process for a pending notice when mounted, shows it, and acknowledges it by its
 * id. A failed request is repeated after `retryMs`, while an answer without a notice ends the
 * asking. Dismissing clears the local state and sends nothing.
 */
import type { ShellNotice as Notice } from "@torvel/contracts/app-state";
import { useEffect, useState } from "react";
import { ActionButton } from "../kit/button.tsx";
import { NoticeBanner } from "../kit/messages.tsx";
import { sentenceText } from "../text/sentence-text.ts";
import { hasBridge, rpcInvoke, rpcInvokeOrNull } from "../rpc/client.ts";

/**
 * Counts the tries after the first: six requests at most, with 5 × 2000 ms = 10 seconds of waiting
 * between them by default.
 */
const MOST_RETRIES = 5;

/** What the main process has to say after it reloaded this window. */
export function ShellNotice({ retryMs = 2000 }: { retryMs?: number }) {
  const [notice, setNotice] = useState<Notice | null>(null);

  useEffect(() => {
    if (!hasBridge()) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Set when the effect ends, so that a late answer shows no notice and a late failure starts no
    // timer.
    let left = false;
    const ask = async (retries: number) => {
      try {
        const pending = await rpcInvoke("app.shellNotice");
        if (left || !pending) return;
        setNotice(pending);
        // Sent after the notice is handed to the state, so one that arrives too late to be shown
        // is not acknowledged.
        await rpcInvokeOrNull("app.shellNotice", { ack: pending.id });
      } catch {
        if (!left && retries > 0) timer = setTimeout(() => void ask(retries - 1), retryMs);
      }
    };
    void ask(MOST_RETRIES);
    return () => {
      left = true;
      // Stops a retry that is waiting; `left` covers a request already under way.
      clearTimeout(timer);
    };
  }, [retryMs]);

  if (!notice) return null;
  return (
    <NoticeBanner
      testId="shell-notice"
      action={
        <ActionButton size="sm" variant="ghost" onClick={() => setNotice(null)}>
          Dismiss
        </ActionButton>
      }
    >
      <strong>{sentenceText(notice.title)}</strong> {notice.body}
    </NoticeBanner>
  );
}
