/** Toasts are raised from anywhere, also outside components; `Toaster` shows them. */
import { Toast } from "@base-ui/react/toast";

export type ToastType = "success" | "error" | "warning" | "info" | "loading";

export interface ToastOptions {
  /** A toast raised again under its id replaces the one that is shown. */
  id?: string;
  description?: string;
  action?: { label: string; onClick: () => void };
}

export const TOAST_MS = 5000;
export const toastManager = Toast.createToastManager();

function raise(type: ToastType, title: string, options: ToastOptions = {}): string {
  const { id, description, action } = options;
  return toastManager.add({
    id,
    type,
    title,
    description,
    priority: type === "error" ? "high" : "low",
    // Work under way stays in view until its owner closes or replaces the toast.
    timeout: type === "loading" ? 0 : TOAST_MS,
    actionProps: action && { children: action.label, onClick: action.onClick },
  });
}

export const toast = {
  success: (title: string, options?: ToastOptions) => raise("success", title, options),
  error: (title: string, options?: ToastOptions) => raise("error", title, options),
  warning: (title: string, options?: ToastOptions) => raise("warning", title, options),
  info: (title: string, options?: ToastOptions) => raise("info", title, options),
  loading: (title: string, options?: ToastOptions) => raise("loading", title, options),
  close: (id: string) => toastManager.close(id),
};
