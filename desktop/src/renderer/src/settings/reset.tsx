/*
 * Asks for confirmation and then resets the parts of the settings that a section names. Opening
 * the popover takes a snapshot of the settings; confirming resets the parts, lets the section
 * derive from the snapshot what it keeps, writes that back as a patch and closes. A failure at
 * either write leaves the popover open with the error in it.
 */
import type { Settings } from "@torvel/contracts/settings/settings-schema";
import { useState } from "react";
import { ActionButton, Button } from "../kit/button.tsx";
import { Popover } from "../kit/overlays.tsx";
import { useAppState } from "../state/app-state.ts";
import { useSettingsEditor } from "./editor.ts";
import type { SettingsSection } from "./section.ts";

export function ResetToDefaults({ section }: { section: SettingsSection }) {
  // What the settings were when the question was asked.
  const [before, setBefore] = useState<Settings | null>(null);
  const { reset, patch, error, setError, saving } = useSettingsEditor();
  const { label, resets, afterReset } = section;

  const onOpenChange = (open: boolean) => {
    // The snapshot is also the open state: null means closed, so the popover can't open before the
    // settings are loaded.
    setBefore(open ? useAppState.getState().settings : null);
    setError(null);
  };
  const resetNow = async () => {
    if (!(await reset(resets))) return;
    // The store already holds the reset values here, so `afterReset` must get the snapshot. With
    // nothing to keep, the popover closes without a second write.
    const kept = before && afterReset?.(before);
    if (!kept || (await patch(kept))) onOpenChange(false);
  };
  return (
    <Popover
      open={before !== null}
      onOpenChange={onOpenChange}
      side="bottom"
      align="end"
      width={320}
      trigger={
        <Button variant="ghost" size="sm" testId="settings-reset">
          Reset to defaults
        </Button>
      }
    >
      <h3 className="settings-reset-title">Reset {label} to defaults?</h3>
      <p className="settings-reset-text">
        Only the options on this page change. Keys, apps, write permissions and history are kept.
      </p>
      {error !== null && (
        <p className="settings-reset-error" role="alert">
          {error}
        </p>
      )}
      <div className="settings-reset-actions">
        <Button size="sm" onClick={() => onOpenChange(false)}>
          Cancel
        </Button>
        <ActionButton
          variant="danger"
          size="sm"
          loading={saving}
          testId="settings-reset-confirm"
          onClick={() => void resetNow()}
        >
          Reset
        </ActionButton>
      </div>
    </Popover>
  );
}
