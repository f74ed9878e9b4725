/** What only a page can do for the main process: draw, notify, reach the clipboard. */
import type { PageServices } from "@torvel/contracts/page-link";
import { showDialog } from "./page-dialog.ts";

export const pageServices: PageServices = {
  ask: showDialog,
  pickFile: (accept) =>
    new Promise((resolve) => {
      const input = document.createElement("input");
      input.type = "file";
      input.accept = accept;
      input.addEventListener("change", () => resolve(input.files?.[0] ?? null));
      input.addEventListener("cancel", () => resolve(null));
      input.click();
    }),
  notify: ({ title, body, silent }) =>
    new Promise((resolve) => {
      const notification = new Notification(title, { body, silent });
      notification.addEventListener("click", () => {
        // Only the page that was clicked may ask the system for the focus.
        window.focus();
        notification.close();
        resolve(true);
      });
      notification.addEventListener("close", () => resolve(false));
      notification.addEventListener("error", () => resolve(false));
    }),
  async copyText(text) {
    // The clipboard opens only to a page in front; another one takes the older way.
    if (document.hasFocus()) {
      await navigator.clipboard.writeText(text);
      return;
    }
    const copy = (event: ClipboardEvent): void => {
      event.clipboardData?.setData("text/plain", text);
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    addEventListener("copy", copy, { capture: true, once: true });
    const copied = document.execCommand("copy");
    removeEventListener("copy", copy, true);
    if (!copied) throw new Error("The clipboard could not be reached");
  },
  setTitle: (title) => void (document.title = title),
  askBeforeClose: () => addEventListener("beforeunload", (event) => event.preventDefault()),
};
