/*
 * Shows the texts of a component one at a time, under a header with the facts of the shown one.
 * useShownPart decides which id that is: the user's choice, a requested line whose path is that of
 * a tab, or else the first tab. A choice in the control goes back through the same hook, and the
 * control is drawn only for two tabs or more.
 */
import { SegmentedControl } from "../kit/choices.tsx";
import { EmptyState } from "../kit/messages.tsx";
import { CodeText } from "./code-text.tsx";
import type { DetailViewProps } from "./function-view.tsx";
import { useShownPart } from "./shown-part.ts";
import { ViewerHeader } from "./viewer-header.tsx";

export interface TextTab {
  /**
   * Finds the shown tab and is handed to CodeText as the part, so no two tabs of a component may
   * share an id.
   */
  id: "script" | "layout" | "structure";
  code: string;
  /** Its file in the mirror. */
  path?: string | undefined;
  facts: readonly (string | undefined)[];
  /** What people hear the text called. */
  label: string;
  /** The text is Deluge. */
  isDeluge?: boolean;
}

const TAB_LABEL: Record<TextTab["id"], string> = {
  script: "Script",
  layout: "Layout",
  structure: "Structure",
};

/**
 * Goes without the detail, which the callers have already turned into tabs.
 */
interface TextTabsProps extends Omit<DetailViewProps<never>, "detail"> {
  title: string;
  tabs: readonly TextTab[];
}

/** A component that consists of texts: one at a time, chosen in the header. */
export function TextTabs({ workspaceId, componentRef, title, tabs }: TextTabsProps) {
  const [shown, choose] = useShownPart(componentRef, tabs);
  const tab = tabs.find(({ id }) => id === shown);
  return (
    <div className="viewer-detail">
      <ViewerHeader
        title={title}
        kind={componentRef.kind}
        facts={tab?.facts ?? []}
        tools={
          tab &&
          tabs.length > 1 && (
            <SegmentedControl
              ariaLabel="View"
              size="sm"
              value={tab.id}
              onChange={choose}
              options={tabs.map(({ id }) => ({ value: id, label: TAB_LABEL[id] }))}
            />
          )
        }
      />
      {tab ? (
        <CodeText
          workspaceId={workspaceId}
          componentRef={componentRef}
          part={tab.id}
          path={tab.path}
          code={tab.code}
          label={tab.label}
          language={tab.isDeluge ? "deluge" : "text"}
        />
      ) : (
        <EmptyState
          title="Nothing to show"
          body="The mirror has no script or structure for this component."
        />
      )}
    </div>
  );
}
