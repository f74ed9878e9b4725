/*
 * Turns an export file into a workspace and shows the wait or the failure. A dropped path and a
 * picked one meet in `importFile`, which sets the stage, asks for the workspace and passes it to
 * `onWorkspace`. The progress comes separately, from the events that `useImportRun` follows. After
 * a success the stage stays at "importing", so leaving this screen is up to the caller.
 */
import type { SyncRun } from "@torvel/contracts/sync/sync-run";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import { CircleAlert, FileInput, FileText } from "lucide-react";
import { useEffect, useRef, useState, type DragEvent } from "react";
import { ActionButton, Button } from "../kit/button.tsx";
import { ProgressBar } from "../kit/progress.tsx";
import { errorText, RpcError, rpcInvoke, rpcInvokeOrNull } from "../rpc/client.ts";
import { DsExportHelp } from "./ds-export-help.tsx";
import { useImportRun } from "./import-run.ts";
import "./ds-import.css";

/**
 * Filters the file dialog only; a dropped file goes on whatever its extension.
 */
const EXPORT_FILES = [{ name: "Creator export", extensions: ["ds", "gz"] }];

/**
 * `error` is kept as it was thrown, because `ImportFailure` looks at its type and code. An empty
 * `path` means that the dialog failed before a file was known.
 */
type Stage =
  | { name: "choose" }
  | { name: "importing"; path: string }
  | { name: "failed"; path: string; error: unknown };

export interface DsImportProps {
  /** Gets the workspace once its code can be read. */
  onWorkspace: (workspace: Workspace) => void | Promise<void>;
}

/** Takes an export file, dropped or picked, and shows how its import goes. */
export function DsImport({ onWorkspace }: DsImportProps) {
  const [stage, setStage] = useState<Stage>({ name: "choose" });
  const run = useImportRun(stage.name === "importing");
  const choose = useRef<HTMLButtonElement>(null);

  // The button is gone while an import runs and takes the focus with it, so it gets the focus
  // again when the stage returns to "choose" or "failed", and also on first showing.
  useEffect(() => {
    if (stage.name !== "importing") choose.current?.focus();
  }, [stage.name]);

  // Does not reject: a failure of the import or of `onWorkspace` becomes the "failed" stage, which
  // is why callers need no handling of their own.
  const importFile = async (path: string) => {
    setStage({ name: "importing", path });
    try {
      const source = { kind: "ds-file" as const, path };
      await onWorkspace(await rpcInvoke("workspaces.create", { source }));
    } catch (error) {
      // A cancelled run arrives here as a rejection as well. The user asked for it, so it leads
      // back to the choice without an error.
      const cancelled = error instanceof RpcError && error.code === "cancelled";
      setStage(cancelled ? { name: "choose" } : { name: "failed", path, error });
    }
  };
  const pickFile = async () => {
    const options = { title: "Choose a .ds file", filters: EXPORT_FILES };
    try {
      const path = await rpcInvoke("app.pickFile", options);
      // Without a path nothing was picked, and the stage stays as it was. `importFile` catches its
      // own errors, so the `catch` below serves the dialog alone.
      if (path) await importFile(path);
    } catch (error) {
      setStage({ name: "failed", path: "", error });
    }
  };

  if (stage.name === "importing") return <ImportProgress path={stage.path} run={run} />;
  return (
    <div className="ds-import">
      <DropArea onPath={(path) => void importFile(path)}>
        {stage.name === "failed" ? (
          <ImportFailure path={stage.path} error={stage.error} />
        ) : (
          <>
            <FileInput size={22} strokeWidth={1.4} aria-hidden />
            <p className="ds-drop-title">Drop your .ds file here</p>
          </>
        )}
        <Button
          ref={choose}
          variant="primary"
          testId="ds-import-choose"
          onClick={() => void pickFile()}
        >
          {stage.name === "failed" ? "Choose another file…" : "Choose a file…"}
        </Button>
      </DropArea>
      <div>
        <DsExportHelp />
      </div>
    </div>
  );
}

function ImportFailure({ path, error }: { path: string; error: unknown }) {
  const reason = errorText(error);
  // `Object()` lets the code be read even when `data` is null or undefined. For "parse_failed" the
  // advice comes first and the reason below it; for other errors the reason comes first, followed
  // by "Nothing was changed."
  const unreadable = error instanceof RpcError && Object(error.data).code === "parse_failed";
  return (
    <div className="ds-failure" role="alert" data-testid="ds-import-error">
      <p className="ds-drop-title">
        <CircleAlert size={15} aria-hidden />
        {path === "" ? (
          "The file could not be opened"
        ) : (
          <span>
            <span className="code">{fileName(path)}</span> could not be imported
          </span>
        )}
      </p>
      <p className="ds-failure-reason">
        {unreadable
          ? "It isn’t a complete export from Creator. Export the app again and import the new file."
          : reason}
      </p>
      <p>{unreadable ? reason : "Nothing was changed."}</p>
    </div>
  );
}

interface DropAreaProps {
  onPath: (path: string) => void;
  children: React.ReactNode;
}

function DropArea({ onPath, children }: DropAreaProps) {
  const [over, setOver] = useState(false);
  const onDragOver = (event: DragEvent) => {
    // Dragged text or links are left alone. For files the default must be prevented, or the
    // browser would not allow a drop here.
    if (!event.dataTransfer.types.includes("Files")) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "copy";
    setOver(true);
  };
  const onDrop = (event: DragEvent) => {
    // Keeps the browser from opening the dropped file in place of the app.
    event.preventDefault();
    setOver(false);
    // Only the first of several files counts. A `File` does not tell its path, so the bridge is
    // asked; with no file, bridge or path the drop does nothing.
    const [file] = event.dataTransfer.files;
    const path = file && window.torvel?.pathForFile(file);
    if (path) onPath(path);
  };
  return (
    <div
      className="ds-drop"
      data-over={over || undefined}
      data-testid="ds-import-drop"
      onDragOver={onDragOver}
      onDragLeave={() => setOver(false)}
      onDrop={onDrop}
    >
      {children}
    </div>
  );
}

function ImportProgress({ path, run }: { path: string; run: SyncRun | null }) {
  // Not set back here: once the cancelled import is rejected, `DsImport` changes its stage and
  // this component goes away.
  const [cancelling, setCancelling] = useState(false);
  return (
    <div className="ds-import" data-testid="ds-import-progress">
      <div className="ds-progress" role="status">
        <p className="ds-progress-file">
          <FileText size={15} aria-hidden />
          <span className="code cut">{fileName(path)}</span>
        </p>
        <ProgressBar value={run?.progress.fraction ?? null} tone="meter" label="Import" />
        <RunWords run={run} />
      </div>
      <div>
        <ActionButton
          disabled={run === null}
          loading={cancelling}
          testId="ds-import-cancel"
          onClick={() => {
            // The run's id is needed to cancel it, and it is unknown before the first event; the
            // button is disabled until then.
            if (!run) return;
            setCancelling(true);
            // The answer is not awaited, since the outcome shows in `importFile` when the pending
            // "workspaces.create" settles.
            void rpcInvokeOrNull("sync.cancel", { runId: run.id });
          }}
        >
          Cancel
        </ActionButton>
      </div>
    </div>
  );
}

const MOST_FACTS = 4;

/** What the run does now, and what it has found so far. */
export function RunWords({ run }: { run: SyncRun | null }) {
  // Takes the first four facts and leaves out later ones. The text of a fact is its key, so those
  // shown must differ.
  return (
    <div className="run-words numbers">
      <p>{run?.progress.label ?? "Reading the file…"}</p>
      {run?.facts.slice(0, MOST_FACTS).map((fact) => (
        <p key={fact} className="run-fact">
          {fact}
        </p>
      ))}
    </div>
  );
}

/**
 * Splits at both kinds of separator, whatever the system: "/home/me/shop.ds" gives "shop.ds".
 */
function fileName(path: string): string {
  return path.split(/[/\\]/).at(-1) ?? path;
}
