/** The file tab: one component of the application as the mirror holds it. */
import type { ComponentDetail } from "@torvel/contracts/mirror/component-detail";
import { useEffect, useRef } from "react";
import { displayNameOf, type ComponentRef } from "../creator/kinds.ts";
import { ActionButton } from "../kit/button.tsx";
import { EmptyState } from "../kit/messages.tsx";
import { formatChord, isMacWindow } from "../navigation/chords.ts";
import { fileKey } from "../navigation/navigation.ts";
import { RpcError } from "../rpc/client.ts";
import { useRpcQuery } from "../rpc/query.ts";
import { FormView } from "./form-view.tsx";
import { FunctionView, type DetailViewProps } from "./function-view.tsx";
import { GenericComponentView } from "./generic-view.tsx";
import { GoneFromCreatorView } from "./gone-view.tsx";
import { PageView } from "./page-view.tsx";
import { ScriptsView } from "./scripts-view.tsx";
import { ViewerHeader } from "./viewer-header.tsx";
import "./viewer.css";

export interface CodeViewerProps {
  workspaceId: string | null;
  fileRef: ComponentRef | null;
}

/**
 * Settles the cases that need no read, then leaves the rest to `ComponentView`. The file is
 * checked first, because the message about a missing workspace takes its title from it.
 */
export function CodeViewer({ workspaceId, fileRef }: CodeViewerProps) {
  if (!fileRef) {
    const keys = (chord: string) => formatChord(chord, isMacWindow());
    return (
      <EmptyState
        title="No file open"
        body={`Open a component from the App Explorer (${keys("Mod+E")}) or with quick open (${keys("Mod+P")}).`}
        testId="no-file"
      />
    );
  }
  if (!workspaceId) {
    return (
      <EmptyState
        title={displayNameOf(fileRef)}
        body="Connect a Creator app to read its components."
      />
    );
  }
  // The key holds both workspace and file, so a change of either mounts a new `ComponentView` and
  // no focus mark carries over from the last one.
  return (
    <ComponentView
      key={`${workspaceId} ${fileKey(fileRef)}`}
      workspaceId={workspaceId}
      componentRef={fileRef}
    />
  );
}

function ComponentView({ workspaceId, componentRef }: Omit<DetailViewProps<never>, "detail">) {
  // Naming `mirror.changed` has the component read again when the mirror changes, so an open file
  // keeps up with it.
  const { data, error, loading, refetch } = useRpcQuery(
    "mirror.getComponent",
    { workspaceId, ref: componentRef },
    { refetchOn: ["mirror.changed"] },
  );
  const viewer = useRef<HTMLDivElement>(null);
  // Raised through `onFocusLost` and lowered by the effect below. It is a ref because changing it
  // need not draw anything.
  const focusLost = useRef(false);
  const readable = data !== undefined;
  // Moves the focus once, when data arrives after the gone view has lost it. Without the mark it
  // returns early, so an ordinary load takes no focus from elsewhere. The editor loads lazily and
  // its `.cm-content` may not be there yet; then, as for a component without code, the outer
  // element takes the focus.
  useEffect(() => {
    if (!readable || !focusLost.current) return;
    focusLost.current = false;
    const code = viewer.current?.querySelector<HTMLElement>(".cm-content");
    (code ?? viewer.current)?.focus({ preventScroll: true });
  }, [readable]);

  // The order of the checks decides: data wins over an error, and `not_found` must come before the
  // general error, which would otherwise catch it.
  const content = () => {
    if (data) {
      return <DetailView workspaceId={workspaceId} componentRef={componentRef} detail={data} />;
    }
    if (error instanceof RpcError && error.code === "not_found") {
      return (
        <GoneFromCreatorView
          componentRef={componentRef}
          checking={loading}
          onCheckAgain={refetch}
          onFocusLost={() => (focusLost.current = true)}
        />
      );
    }
    if (error) {
      return (
        <EmptyState
          title={`Couldn't open ${displayNameOf(componentRef)}`}
          body={error.message}
          action={
            <ActionButton loading={loading} onClick={refetch}>
              Try again
            </ActionButton>
          }
          testId="viewer-error"
        />
      );
    }
    // Neither data nor error has come yet, so the title and kind are taken from the reference.
    return (
      <div className="viewer-detail" aria-busy="true">
        <ViewerHeader title={displayNameOf(componentRef)} kind={componentRef.kind} />
        <p className="viewer-reading">Reading the mirror…</p>
      </div>
    );
  };
  // A `tabIndex` of -1 lets the effect above focus this element, while the Tab key passes it by.
  return (
    <div ref={viewer} className="viewer" tabIndex={-1} data-testid="code-viewer">
      {content()}
    </div>
  );
}

/**
 * Chooses the view by kind and passes the workspace and reference on unchanged. A kind without a
 * case ends at the generic view, as does one whose case returns nothing.
 */
function DetailView({ detail, ...place }: DetailViewProps<ComponentDetail>) {
  switch (detail.kind) {
    case "function":
      return <FunctionView detail={detail} {...place} />;
    case "form":
      return <FormView detail={detail} {...place} />;
    case "page":
      // A page without a script, such as one with only `code` and `json`, goes to the generic
      // view.
      if (detail.pageScript) return <PageView detail={detail} {...place} />;
      break;
    case "workflow":
    case "schedule": {
      // Missing scripts count as an empty list. With at least one, the list goes back into
      // `detail`, so that `ScriptsView` gets it defined; with none, control leaves the switch.
      const { scripts = [] } = detail;
      if (scripts.length > 0) return <ScriptsView detail={{ ...detail, scripts }} {...place} />;
    }
  }
  return <GenericComponentView detail={detail} {...place} />;
}
