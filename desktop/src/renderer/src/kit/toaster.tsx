/*
 * Shows the toasts that are raised through the shared `toastManager`. The provider subscribes to
 * that manager, which lives outside React, so code without access to a component can raise a
 * toast; the list inside then draws each one with the icon and tone of its type.
 */
import { Toast } from "@base-ui/react/toast";
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "./button.tsx";
import { useThemeMode } from "./hooks.ts";
import { Spinner } from "./progress.tsx";
import { TOAST_MS, toastManager, type ToastType } from "./toasts.ts";
import "./toaster.css";

const ICON: Record<ToastType, ReactNode> = {
  success: <CircleCheck size={16} aria-hidden />,
  error: <CircleAlert size={16} aria-hidden />,
  warning: <TriangleAlert size={16} aria-hidden />,
  info: <Info size={16} aria-hidden />,
  loading: <Spinner size={16} />,
};

/**
 * Types and tones differ in name twice: `error` is drawn as "danger" and `loading` as "running".
 */
const TONE: Record<ToastType, string> = {
  success: "success",
  error: "danger",
  warning: "warning",
  info: "info",
  loading: "running",
};

/** The window's one toast host. */
export function Toaster() {
  // Written on the viewport itself, because the portal moves it out of its parent's place in the
  // DOM.
  const theme = useThemeMode();
  return (
    <Toast.Provider toastManager={toastManager} limit={3} timeout={TOAST_MS}>
      <Toast.Portal>
        <Toast.Viewport className="kit-toasts" data-theme={theme}>
          <Toasts />
        </Toast.Viewport>
      </Toast.Portal>
    </Toast.Provider>
  );
}

function Toasts() {
  // Reads the provider's context, so it must run in a component below `Toast.Provider`, not in
  // `Toaster` itself.
  const { toasts } = Toast.useToastManager();
  return toasts.map((toast) => {
    // A toast without a type is shown as "info".
    const type = (toast.type ?? "info") as ToastType;
    return (
      <Toast.Root
        key={toast.id}
        toast={toast}
        className="kit-toast"
        data-tone={TONE[type]}
        data-testid={`toast-${type}`}
      >
        <span className="kit-tone-icon">{ICON[type]}</span>
        <div className="kit-toast-text">
          <Toast.Title render={<p />} className="kit-toast-title" />
          <Toast.Description className="kit-toast-description" />
        </div>
        {toast.actionProps && <Toast.Action render={<Button size="sm" />} />}
        <Toast.Close
          render={<Button variant="ghost" size="xs" className="kit-icon-button" />}
          aria-label="Close"
        >
          <X size={13} aria-hidden />
        </Toast.Close>
      </Toast.Root>
    );
  });
}
