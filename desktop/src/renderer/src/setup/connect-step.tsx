/*
 * Lets the user start the demo, go to the file import, or learn that a way is not available yet.
 * `ConnectStep` switches between the two views, and from both a workspace ends up in
 * `onWorkspace`. `Chooser` waits for the demo and shows its progress and failure itself, while
 * `DsImport` does the same for a file.
 */
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { ArrowLeft, Globe, FileInput, FlaskConical, PackageOpen } from "lucide-react";
import { useState, type ReactNode } from "react";
import { ActionButton } from "../kit/button.tsx";
import { ChoiceTile } from "../kit/choices.tsx";
import { Logomark } from "../kit/logomark.tsx";
import { DisplayHeading, StatusChip } from "../kit/messages.tsx";
import { errorText } from "../rpc/client.ts";
import { thisComputer } from "../text/this-computer.ts";
import { DsImport } from "./ds-import.tsx";
import { useImportRun } from "./import-run.ts";
import "./connect-step.css";

/**
 * The promise of `onWorkspace` is awaited, so the demo tile stays busy until the workspace has
 * been taken in, not just made.
 */
export interface ConnectStepProps {
  onWorkspace: (workspace: Workspace) => Promise<void>;
  /** Answers the demo's workspace once its code can be read. */
  startDemo: () => Promise<Workspace>;
}

/** The ways to bring an application in. */
export function ConnectStep({ onWorkspace, startDemo }: ConnectStepProps) {
  // The views replace each other, so each loses its local state when left: coming back from the
  // import shows the tiles without an earlier note.
  const [view, setView] = useState<"choose" | "ds-file">("choose");
  if (view === "choose") {
    // Fetching the demo and handing it on become one promise, so a rejection of either lands in
    // the `catch` of `pickDemo`.
    return (
      <Chooser
        onDsFile={() => setView("ds-file")}
        startDemo={async () => onWorkspace(await startDemo())}
      />
    );
  }
  return (
    <section className="connect" data-testid="onboarding-ds-file">
      <div className="connect-back">
        <ActionButton
          variant="ghost"
          size="sm"
          icon={<ArrowLeft size={14} aria-hidden />}
          onClick={() => setView("choose")}
        >
          Back
        </ActionButton>
      </div>
      <DisplayHeading as="h1" text="Import a .ds file" />
      <p className="connect-lede">
        A .ds file is Creator’s own export of an app. Torvel reads it on {thisComputer()} and
        connects to nothing.
      </p>
      <DsImport onWorkspace={onWorkspace} />
    </section>
  );
}

/**
 * `startDemo` gives no workspace here, unlike the prop of the same name on `ConnectStep`: by the
 * time it settles the workspace has been passed on.
 */
interface ChooserProps {
  onDsFile: () => void;
  startDemo: () => Promise<void>;
}

function Chooser({ onDsFile, startDemo }: ChooserProps) {
  const [starting, setStarting] = useState(false);
  const [note, setNote] = useState<{ danger: boolean; text: string } | null>(null);
  // Follows a run only while the demo is starting; before its first event the tile shows a fixed
  // text instead of the run's label.
  const run = useImportRun(starting);

  const pickDemo = async () => {
    // Takes away the note of an earlier try, so an old failure does not stand beside the new
    // progress.
    setNote(null);
    setStarting(true);
    try {
      await startDemo();
    } catch (error) {
      setNote({ danger: true, text: errorText(error) });
    } finally {
      // Runs after a failure too, which enables both tiles again for another try.
      setStarting(false);
    }
  };
  // With `danger` false the note is announced as a status and not as an alert. `what` opens the
  // sentence, so it has to begin with a capital, as in "Importing a project is not available…".
  const notYet = (what: string) =>
    setNote({
      danger: false,
      text: `${what} is not available in this version yet. A .ds file shows your own app today.`,
    });

  // Both tiles are disabled while the demo starts, so no file import can be opened beside it. The
  // note at the foot is there from the start with a default text, and its role changes to "alert"
  // only for a failure.
  return (
    <section className="connect">
      <Logomark size={36} />
      <DisplayHeading as="h1" text="Connect your Creator app" />
      <p className="connect-lede">
        Torvel mirrors your functions, forms and workflows on {thisComputer()}, to read, search and
        understand them.
      </p>
      <div className="connect-tiles">
        <ChoiceTile
          title="Try the demo app"
          description={
            starting
              ? (run?.progress.label ?? "Getting the app ready…")
              : "A sample operations app with everything in it. Ready in a moment, works offline."
          }
          icon={<FlaskConical size={17} aria-hidden />}
          badge={
            starting ? (
              <StatusChip tone="running">Preparing</StatusChip>
            ) : (
              <StatusChip tone="muted">Offline</StatusChip>
            )
          }
          disabled={starting}
          selected={starting}
          testId="connect-option-demo"
          onSelect={() => void pickDemo()}
        />
        <ChoiceTile
          title="Import a .ds file"
          description="Work from an exported copy of your app. No Zoho connection. Connect it live later."
          icon={<FileInput size={17} aria-hidden />}
          badge={<StatusChip tone="muted">Read-only</StatusChip>}
          disabled={starting}
          testId="connect-option-ds-file"
          onSelect={onDsFile}
        />
      </div>
      <ul className="connect-later">
        <LaterWay
          icon={<Globe size={15} aria-hidden />}
          title="Connect with Chrome"
          testId="connect-option-chrome"
          onSelect={() => notYet("Connecting with Chrome")}
        />
        <LaterWay
          icon={<PackageOpen size={15} aria-hidden />}
          title="Import a project"
          testId="connect-option-transfer"
          onSelect={() => notYet("Importing a project")}
        />
      </ul>
      <p
        className="connect-note"
        role={note?.danger ? "alert" : "status"}
        data-tone={note?.danger ? "danger" : undefined}
        data-testid="connect-note"
      >
        {note?.text ?? "Nothing is written to Zoho during setup."}
      </p>
    </section>
  );
}

interface LaterWayProps {
  icon: ReactNode;
  title: string;
  testId: string;
  onSelect: () => void;
}

/**
 * Stays a real, enabled button, since its click is what brings up the explanation in the note.
 */
function LaterWay({ icon, title, testId, onSelect }: LaterWayProps) {
  return (
    <li>
      <button type="button" className="connect-later-way" data-testid={testId} onClick={onSelect}>
        {icon}
        <span>{title}</span>
        <span className="connect-later-badge">Not available yet</span>
      </button>
    </li>
  );
}
