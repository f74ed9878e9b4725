import { PanelErrorBoundary } from "../kit/panel-error.tsx";
import { useNavigation } from "../navigation/navigation.ts";
import { useActiveWorkspaceId } from "../state/app-state.ts";
import { centreViewOf } from "./views.ts";

/** Shows what the route names; a route without a view of its own shows the home screen. */
export function CenterPane() {
  const route = useNavigation((navigation) => navigation.route);
  const workspaceId = useActiveWorkspaceId();
  const view = (route.name !== "explorer" && centreViewOf(route.name)) || centreViewOf("home");
  if (!view) return null;
  return (
    <PanelErrorBoundary name={`${view.id} screen`} resetKey={`${view.id}:${workspaceId}`}>
      <view.View route={route} workspaceId={workspaceId} />
    </PanelErrorBoundary>
  );
}
