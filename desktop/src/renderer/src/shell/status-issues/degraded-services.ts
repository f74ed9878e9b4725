/*
 * Turns the services that the app has marked as degraded into status issues, at most one for each
 * service. Texts come from the tables below where a service is known, and from its name where it
 * isn't, so a new service still gets a readable line.
 */
import type { DegradedService } from "@torvel/contracts/app-state";
import type { IssueAction, IssueSource, StatusIssue } from "../status-issue.ts";

export const degradedServices: IssueSource = {
  id: "degraded-services",
  order: 10,
  issues: ({ app }) => {
    // A service may be marked more than once; its last words count.
    const byService = new Map(app.degraded.map((each) => [each.service, each]));
    // A `Map` keeps a repeated key at its first place, so a service marked again gets its new
    // message without moving in the list.
    return [...byService.values()].map(degradedIssue);
  },
};

interface ServiceTexts {
  text: string;
  guidance?: string;
  /**
   * The test id is left out because `degradedIssue` adds it from the service's name.
   */
  action?: Omit<IssueAction, "testId">;
}

const SERVICE_TEXTS: Partial<Record<string, ServiceTexts>> = {
  secrets: {
    text: "Your saved keys are locked",
    guidance: "Unlock this computer’s keychain, then try again. Nothing was deleted.",
    action: { kind: "unlock-keys", label: "Try again" },
  },
};

const SERVICE_LABEL: Partial<Record<string, string>> = {
  bridge: "The connection to Chrome",
  demo: "The demo app",
  mirror: "Reading the mirror",
  sync: "Syncing",
  workspaces: "Opening applications",
};

export function degradedIssue({ service, message }: DegradedService): StatusIssue {
  // An unlisted service such as "search" becomes "Search is unavailable. Everything else keeps
  // working."
  const label = SERVICE_LABEL[service] ?? service.charAt(0).toUpperCase() + service.slice(1);
  const { text, guidance, action }: ServiceTexts = SERVICE_TEXTS[service] ?? {
    text: `${label} is unavailable. Everything else keeps working.`,
  };
  // Strips closing dots and spaces: "Timed out. " becomes "Timed out". If nothing remains, the
  // empty string is falsy and the issue has no `detail` at all.
  const detail = message.replace(/[.\s]+$/, "");
  const testId = service === "secrets" ? "degraded-secrets-retry" : `issue-action-${service}`;
  return {
    id: `degraded-${service}`,
    testId: `degraded-${service}`,
    text,
    dismissible: true,
    ...(detail && { detail }),
    ...(guidance && { guidance }),
    ...(action && { action: { ...action, testId } }),
  };
}
