/*
 * Shows the ways to connect, and on mounting takes up a setup that was cut off. Resuming, the
 * demo, an import and skipping all meet in `finish`, which opens the workspace, if there is one,
 * and then reports the setup as complete.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { errorText, rpcInvoke } from "../rpc/client.ts";
import { activeWorkspaceIdNow, useAppState } from "../state/app-state.ts";
import { ConnectStep } from "./connect-step.tsx";
import { openWorkspace } from "./first-look.ts";
import { normaliseOnboardingStep, workspaceOfSetup } from "./onboarding-steps.ts";
import { SetupFrame } from "./setup-frame.tsx";

/** What a person sees before the first workspace exists. */
export function Onboarding() {
  const [error, setError] = useState<string | null>(null);
  // A ref changes at once, without waiting for a render, so a second call during the first is
  // dropped.
  const finishing = useRef(false);

  const finish = async (workspace: Workspace | null) => {
    if (finishing.current) return;
    finishing.current = true;
    setError(null);
    try {
      // Opening comes first: if it fails, the setup is not completed and the error shows.
      if (workspace) await openWorkspace(workspace);
      await rpcInvoke("app.completeOnboarding");
    } catch (failure) {
      setError(errorText(failure));
    } finally {
      finishing.current = false;
    }
  };

  // Lets the effect run once and still call the latest `finish`.
  const resumeWith = useEffectEvent((workspace: Workspace | null) => {
    const stored = useAppState.getState().state?.onboarding.step ?? "welcome";
    const step = normaliseOnboardingStep(stored, workspace !== null);
    if (step === "finished") void finish(workspace);
  });
  useEffect(() => {
    void workspaceOfSetup(activeWorkspaceIdNow()).then(resumeWith);
  }, []);

  return (
    <SetupFrame step="connect" error={error} onSkip={() => void finish(null)}>
      <ConnectStep onWorkspace={finish} startDemo={() => rpcInvoke("demo.ensureWorkspace")} />
    </SetupFrame>
  );
}
