/** What the window knows of the application as a whole. */
import type { OnboardingStep } from "./settings/settings-schema.ts";
import type { RuntimeFlags } from "./runtime-flags.ts";

export interface AppInfo {
  name: string;
  version: string;
  /** The operating system, as Node names it: `win32`, `darwin`, `linux`. */
  platform: string;
  /** "n/a" when unknown, like the next. */
  shellVersion: string;
  engineVersion: string;
  runtimeVersion: string;
  isE2E: boolean;
}

export interface AppState {
  info: AppInfo;
  flags: RuntimeFlags;
  onboarding: { completed: boolean; step: OnboardingStep };
  activeWorkspaceId: string | null;
  /** The active workspace is the demo's. */
  demoMode: boolean;
  /** Services that failed to start or to work, oldest first. */
  degraded: DegradedService[];
  update: UpdateInfo | null;
}

export interface DegradedService {
  service: string;
  message: string;
}

/** What the vendor says about Torvel's versions. */
export interface UpdateInfo {
  latestVersion: string;
  minSupportedVersion: string;
  downloadUrl: string | null;
  mustUpgrade: boolean;
  /** The notes of the running version. */
  whatsNew: { version: string; markdown: string } | null;
  notices: VendorNotice[];
  checkedAt: string;
}

export interface VendorNotice {
  id: string;
  level: "info" | "warning" | "critical";
  message: string;
  url?: string;
}

/** What a window shows after it had to be loaded again. */
export interface ShellNotice {
  id: string;
  title: string;
  body: string;
  at: string;
}
