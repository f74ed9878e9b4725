/*
 * Shows the open files as a row of tabs and lets the user show, close and reorder them. The strip
 * reads the files and the shown file from the navigation store, and works out which tab is active
 * and which one the Tab key reaches. The tabs keep no state: their clicks and keys go back to the
 * store's own functions.
 */
import type { ComponentRef } from "@torvel/creator-core/components/qualified-names";
import { X } from "lucide-react";
import { memo, useEffect, useRef, type KeyboardEvent } from "react";
import { displayNameOf, KIND_META } from "../creator/kinds.ts";
import { useElementWidth } from "../kit/hooks.ts";
import { TreeKindIcon } from "../kit/kind-icon.tsx";
import { Tooltip } from "../kit/overlays.tsx";
import { moveAmongTabs } from "../kit/tab-keys.ts";
import { fileKey, useNavigation } from "../navigation/navigation.ts";
import "./file-tabs.css";

/** The open files. `inFront` is false while the pane shows something else than a file. */
export function FileTabStrip({ inFront }: { inFront: boolean }) {
  const files = useNavigation(({ right }) => right.files);
  const shown = useNavigation(({ right }) => right.fileRef);
  // Null when no file is in front. With files A and B and B shown, B is active and takes the Tab
  // key; once the pane shows something else, neither is active and A takes the Tab key, so the
  // strip stays reachable.
  const shownKey = inFront && shown ? fileKey(shown) : null;
  const strip = useRef<HTMLDivElement>(null);
  const width = useElementWidth(strip);
  // The width counts as well as the file, since a narrower strip can push the active tab out of
  // sight. "nearest" leaves a tab that is already in view where it is.
  useEffect(() => {
    const tab = strip.current?.querySelector('[data-state="active"]');
    tab?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [shownKey, width]);
  // Comes after the hooks, which must run in the same order on each render.
  if (files.length === 0) return null;
  return (
    <div
      ref={strip}
      className="file-tabs"
      role="tablist"
      aria-label="Open files"
      tabIndex={-1}
      onKeyDown={moveAmongTabs}
    >
      {files.map((file, place) => (
        <FileTab
          key={fileKey(file)}
          file={file}
          place={place}
          active={fileKey(file) === shownKey}
          reachable={shownKey === null ? place === 0 : fileKey(file) === shownKey}
        />
      ))}
    </div>
  );
}

interface FileTabProps {
  /**
   * `memo` compares this by reference, so a tab is skipped only while its file object stays the
   * same.
   */
  file: ComponentRef;
  place: number;
  active: boolean;
  /** The Tab key stops here. */
  reachable: boolean;
}

// Of many tabs, two change when another file is shown.
const FileTab = memo(function FileTab({ file, place, active, reachable }: FileTabProps) {
  // Read without subscribing, so that a change in the store does not by itself render the tab
  // again.
  const { openFile, closeFile, moveFile } = useNavigation.getState();
  const name = displayNameOf(file);

  const onKeyDown = (event: KeyboardEvent) => {
    // Keys other than the two arrows give undefined, and the handler ends on the next line.
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // Arrows without both Alt and Shift are left alone here and bubble up to the strip's
    // `moveAmongTabs`.
    if (!step || !event.altKey || !event.shiftKey) return;
    event.preventDefault();
    // At place 2 the left arrow asks for place 1. The ends are not checked here: the first tab can
    // ask for -1.
    moveFile(file, place + step);
  };
  return (
    <div
      className="file-tab"
      data-state={active ? "active" : "inactive"}
      data-file={fileKey(file)}
      data-testid="file-tab-wrap"
      onAuxClick={(event) => event.button === 1 && closeFile(file)}
    >
      <Tooltip content={`${KIND_META[file.kind].label} ${name}`}>
        <button
          type="button"
          role="tab"
          className="file-tab-button"
          aria-selected={active}
          tabIndex={reachable ? 0 : -1}
          data-testid="tab-file"
          onClick={() => openFile(file)}
          onKeyDown={onKeyDown}
        >
          <TreeKindIcon kind={file.kind} size={14} />
          <span className="cut code">{name}</span>
        </button>
      </Tooltip>
      <button
        type="button"
        className="file-tab-close"
        aria-label={`Close ${name}`}
        tabIndex={reachable ? 0 : -1}
        data-testid="tab-file-close"
        onClick={() => closeFile(file)}
      >
        <X size={12} strokeWidth={2} aria-hidden />
      </button>
    </div>
  );
});
