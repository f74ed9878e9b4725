/** What the window knows of the application as a whole. */

export interface AppInfo {
  name: string;
  version: string;
  /** The operating system as the runtime names it, such as `darwin`. */
  platform: string;
  shellVersion: string;
  engineVersion: string;
  runtimeVersion: string;
  isE2E: boolean;
}

/** What the update check last found. */
export interface UpdateInfo {
  latestVersion: string | null;
  minSupportedVersion: string | null;
  downloadUrl: string | null;
  mustUpgrade: boolean;
  checkedAt: string;
}

export interface AppState {
  info: AppInfo;
  /** The part of the run's flags that screens read. */
  flags: { packaged: boolean; e2e: boolean; mockLlm: boolean };
  onboarding: { completed: boolean; step: string };
  activeWorkspaceId: string | null;
  demoMode: boolean;
  /** Services that failed to start; everything else goes on without them. */
  degraded: { service: string; message: string }[];
  update: UpdateInfo | null;
}

/** A message that waits for the window, such as after a crash of its page. */
export interface ShellNotice {
  id: string;
  title: string;
  body: string;
  at: string;
}
