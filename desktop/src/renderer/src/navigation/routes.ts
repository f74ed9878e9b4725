/** Where the window is. Routes are plain records, so that history can keep and compare them. */

export type Route =
  | { name: "home" }
  | { name: "feature"; featureId: string; threadId?: string }
  | { name: "chat"; threadId: string }
  | { name: "settings"; section?: string }
  | { name: "scheduled-runs" }
  /** The editor layout. Which navigator it shows is `useExplorerPlace`'s. */
  | { name: "explorer" };

export type RouteName = Route["name"];

/** `agent` puts the conversation in the middle, `editor` the code. */
export type Layout = "agent" | "editor";

/** What a composer writes to when no thread exists yet. */
export type NewTarget = "new-feature" | "new-chat";

export function isNewTarget(intent: string): intent is NewTarget {
  return intent === "new-feature" || intent === "new-chat";
}

export function layoutOfRoute(route: Route): Layout {
  return route.name === "explorer" ? "editor" : "agent";
}

export function routeForThread(intent: string, featureId: string | null, threadId: string): Route {
  if (isNewTarget(intent)) return { name: "home" };
  return featureId ? { name: "feature", featureId, threadId } : { name: "chat", threadId };
}

/** Names the routes that keep a state of their own; null for the others. */
export function routeKey(route: Route): string | null {
  if (route.name === "feature") return `feature:${route.featureId}`;
  if (route.name === "chat") return `chat:${route.threadId}`;
  return route.name === "explorer" ? "explorer" : null;
}
