/*
 * Offers the ways to a first application: connecting an account, importing a file, or opening a
 * demo. The first two only run a command that leads elsewhere, while the demo is created and made
 * active from here by two calls in a row.
 */
import { useState } from "react";
import { Button, LinkButton } from "../kit/button.tsx";
import { DisplayHeading } from "../kit/messages.tsx";
import { runCommand } from "../navigation/commands.ts";
import { rpcInvokeOrToast } from "../rpc/client.ts";
import { SETTINGS_SECTIONS } from "../settings/section.ts";
import { thisComputer } from "../text/this-computer.ts";
import "./home-empty.css";

/** What the home screen shows while there is no application. */
export function HomeEmpty() {
  const [starting, setStarting] = useState(false);
  // Without that settings section there is nothing to open, so its button is left out and the
  // import button becomes the primary one.
  const canConnect = SETTINGS_SECTIONS.some(({ id }) => id === "zoho");
  const tryDemo = async () => {
    // Disables the link while the calls run, so that a second click can't create a second demo.
    setStarting(true);
    await startDemo();
    setStarting(false);
  };
  return (
    <div className="home-empty" data-testid="home-empty" data-state="no-workspace">
      <DisplayHeading as="h1" text="Connect your Creator app." />
      <p className="home-empty-text">
        Torvel keeps a copy of your functions, forms and workflows on {thisComputer()}. Nothing
        reaches Creator until you press Push.
      </p>
      <div className="home-empty-actions">
        {canConnect && (
          <Button
            variant="primary"
            onClick={() => runCommand("ui.openSettings", { section: "zoho" })}
          >
            Connect Zoho
          </Button>
        )}
        <Button
          variant={canConnect ? "secondary" : "primary"}
          testId="home-import-ds"
          onClick={() => runCommand("ui.importDs")}
        >
          Import a .ds file
        </Button>
      </div>
      <LinkButton testId="home-try-demo" disabled={starting} onClick={() => void tryDemo()}>
        {starting ? "Opening the demo app…" : "Try the demo app"}
      </LinkButton>
    </div>
  );
}

async function startDemo(): Promise<void> {
  const source = { kind: "demo" as const };
  const demo = await rpcInvokeOrToast(
    "workspaces.create",
    { source },
    "Could not open the demo app",
  );
  // With no demo there is no id to switch to. Returning normally lets the caller enable the link
  // again for another try.
  if (!demo) return;
  await rpcInvokeOrToast(
    "workspaces.setActive",
    { workspaceId: demo.id },
    "Could not switch to the demo app",
  );
}
