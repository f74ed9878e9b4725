/** What can be done with a component from any list that shows it. */
import { Copy, FileCode, Network } from "lucide-react";
import { displayNameOf, type ComponentRef } from "../creator/kinds.ts";
import type { MenuEntry } from "../kit/overlays.tsx";
import { toast } from "../kit/toasts.ts";
import { useExplorerPlace } from "../navigation/explorer-place.ts";
import { useNavigation } from "../navigation/navigation.ts";

/** Answers whether there is a component to open. */
export function openComponent(
  ref: ComponentRef | null | undefined,
  line?: number,
  path?: string,
): boolean {
  if (!ref) return false;
  // `getState()` reads the store without a hook, so these functions can be called from event
  // handlers and menus.
  useNavigation.getState().openFile(ref, line, path);
  return true;
}

export function findReferences(ref: ComponentRef): void {
  // The component is set before the view changes, so the explorer already knows what to show when
  // it appears.
  useExplorerPlace.getState().showReferences(ref);
  useNavigation.getState().navigate({ name: "explorer" });
}

/**
 * The browser can refuse access to the clipboard, for instance when the page lacks the focus. That
 * is caught and reported here, so callers need not wait for the promise or handle its failure.
 */
export async function copyName(ref: ComponentRef): Promise<void> {
  try {
    await navigator.clipboard.writeText(displayNameOf(ref));
  } catch {
    toast.error("The name could not be copied");
  }
}

/** `place` is the line that the row stands for. */
export function componentMenu(
  ref: ComponentRef,
  place: { line?: number; path?: string } = {},
): MenuEntry[] {
  return [
    {
      id: "open",
      label: "Open",
      icon: <FileCode size={14} aria-hidden />,
      shortcut: "Enter",
      // Without a `place` both values are undefined, and the component is opened with no
      // particular line.
      onSelect: () => openComponent(ref, place.line, place.path),
    },
    {
      id: "find-references",
      label: "Find references",
      icon: <Network size={14} aria-hidden />,
      onSelect: () => findReferences(ref),
    },
    "separator",
    {
      id: "copy-name",
      label: "Copy name",
      icon: <Copy size={14} aria-hidden />,
      // `void` drops the promise, since `copyName` reports its own failure.
      onSelect: () => void copyName(ref),
    },
  ];
}
