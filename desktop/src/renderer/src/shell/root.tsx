/** Chooses between a failed start, the loading screen, the setup flow and the main layout. */
import { useEffect } from "react";
import { useAppState } from "../state/app-state.ts";
import "./root.css";

export function ShellRoot() {
  const error = useAppState((app) => app.error);
  const state = useAppState((app) => app.state);
  const init = useAppState((app) => app.init);

  useEffect(() => init(), [init]);

  if (error !== null) return <p className="shell-failed">Failed to start: {error}</p>;
  if (!state) return <div className="shell-loading" aria-busy="true" />;
  return <main className="shell-main" />;
}
