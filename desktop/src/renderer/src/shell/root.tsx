/** Chooses between the way back from damage, a failed start, the loading screen, the setup flow and the main layout. */
import { LucideProvider } from "lucide-react";
import { useEffect, type ReactNode } from "react";
import { Toaster } from "../kit/toaster.tsx";
import { toast } from "../kit/toasts.ts";
import { runCommand } from "../navigation/commands.ts";
import { useShortcutKeys } from "../navigation/shortcuts.ts";
import { useTopic } from "../rpc/client.ts";
import { useActiveWorkspaceId, useAppState } from "../state/app-state.ts";
import { useDbRecoveryState } from "../state/db-recovery.ts";
import { MainLayout } from "./main-layout.tsx";
import { RecoveryScreen } from "./recovery-screen.tsx";
import { centreViewOf } from "./views.ts";
import "./root.css";

export function ShellRoot() {
  const init = useAppState((app) => app.init);
  // Whatever `init` returns becomes the effect's cleanup.
  useEffect(() => init(), [init]);
  useShortcutKeys();
  useTopic("shell.command", ({ command, args }) => runCommand(command, args));
  // `level` picks the toast function by name. Description and action are left out when the message
  // has none, rather than passed as undefined, and the action's button goes through the same
  // `runCommand` as the topic above.
  useTopic("notify", ({ id, level, title, body, action }) => {
    toast[level](title, {
      id,
      ...(body !== undefined && { description: body }),
      ...(action && {
        action: { label: action.label, onClick: () => runCommand(action.command, action.args) },
      }),
    });
  });
  return (
    <LucideProvider size={16} strokeWidth={1.6}>
      <Screen />
      <Toaster />
    </LucideProvider>
  );
}

/**
 * The order of the checks is the rule here: recovery, failed start, loading, setup, main layout.
 * Recovery goes first so that neither a start error nor an endless loading screen can hide the way
 * to a backup.
 */
function Screen(): ReactNode {
  const error = useAppState((app) => app.error);
  const ready = useAppState((app) => app.state !== null && app.settings !== null);
  // False while the state is null, which does not bring up the setup too early, because `ready` is
  // checked before this is used.
  const completed = useAppState((app) => app.state?.onboarding.completed ?? false);
  const workspaceId = useActiveWorkspaceId();
  const recovery = useDbRecoveryState();

  // Damage alone does not take over the window: while `screen` is null the main layout stays, and
  // its notice tells of the damage.
  if (recovery.status && recovery.screen) {
    // Clears the screen and keeps the status, so the damage notice is there again after going
    // back.
    const onBack = () => useDbRecoveryState.setState({ screen: null });
    return (
      <RecoveryScreen
        status={recovery.status}
        onBack={recovery.screen === "asked" ? onBack : undefined}
      />
    );
  }
  if (error !== null) return <p className="shell-failed">Failed to start: {error}</p>;
  if (!ready) return <div className="shell-loading" aria-busy="true" />;
  const setup = completed ? undefined : centreViewOf("setup");
  // Also reached when setup is not completed but no view is listed for it.
  if (!setup) return <MainLayout />;
  // The view takes a route like the others, so it is given the home one.
  return <setup.View route={{ name: "home" }} workspaceId={workspaceId} />;
}
