/** Answers the main process when it wants to close the window, and shows why it waits. */
import { toast } from "../kit/toasts.ts";
import { hasBridge, onTopic, rpcInvokeOrNull } from "../rpc/client.ts";

const CLOSE_TOAST = "close-state";

/** Once per window, and only with a bridge. */
export function installCloseGate(): void {
  if (!hasBridge()) return;
  // An unanswered request keeps the application open. The window holds no text of the user's yet.
  onTopic("app.unsavedRequest", ({ requestId }) => {
    void rpcInvokeOrNull("app.unsavedReply", { requestId, unsaved: [] });
  });
  onTopic("app.closeState", (state) => {
    if (state.phase !== "waiting") return toast.close(CLOSE_TOAST);
    toast.loading(state.message, {
      id: CLOSE_TOAST,
      action: { label: "Keep open", onClick: () => void rpcInvokeOrNull("app.cancelClose") },
    });
  });
}
