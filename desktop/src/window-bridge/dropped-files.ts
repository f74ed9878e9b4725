/**
 * Knows the paths of files that the user dropped or picked. The page may ask for a path at once,
 * so its own listeners hear of the files only when the main process has named their paths.
 */
import { afterThePage } from "./after-the-page.ts";
import type { PageLink } from "./page-link.ts";

export function watchDroppedFiles(link: Pick<PageLink, "pathsOf">): (file: File) => string {
  const pathByFile = new WeakMap<File, string>();

  /** Holds the event back and dispatches its copy once the paths are known. */
  function holdBack(event: Event, files: File[], copy: Event): void {
    const target = event.composedPath()[0] ?? document;
    event.preventDefault();
    event.stopImmediatePropagation();
    void link
      .pathsOf(files)
      .then((paths) => files.forEach((file, index) => pathByFile.set(file, paths[index] ?? "")))
      .catch((error: unknown) => console.error("[torvel] no paths for the files", error))
      .then(() => target.dispatchEvent(copy));
  }

  addEventListener(
    "drop",
    (event) => {
      const files = [...(event.dataTransfer?.files ?? [])];
      if (!event.isTrusted || files.length === 0) return;
      holdBack(event, files, copyOfDrop(event, files));
    },
    true,
  );
  addEventListener(
    "change",
    (event) => {
      const input = event.composedPath()[0];
      if (!event.isTrusted || !(input instanceof HTMLInputElement) || !input.files?.length) return;
      holdBack(event, [...input.files], new Event("change", { bubbles: true }));
    },
    true,
  );
  // Where nobody takes the files, the browser would leave the interface and show them.
  afterThePage("dragover", (event) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "none";
  });

  return (file) => pathByFile.get(file) ?? "";
}

/** The browser empties an event's data after its dispatch, so the copy carries its own. */
function copyOfDrop(event: DragEvent, files: File[]): DragEvent {
  const dataTransfer = new DataTransfer();
  for (const type of event.dataTransfer?.types ?? []) {
    if (type !== "Files") dataTransfer.setData(type, event.dataTransfer?.getData(type) ?? "");
  }
  for (const file of files) dataTransfer.items.add(file);
  const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
  return new DragEvent("drop", {
    bubbles: true,
    cancelable: true,
    composed: true,
    dataTransfer,
    clientX,
    clientY,
    screenX,
    screenY,
    ctrlKey,
    shiftKey,
    altKey,
    metaKey,
  });
}
