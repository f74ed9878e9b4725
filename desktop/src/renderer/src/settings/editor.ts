import type { Settings } from "@torvel/contracts/settings/settings-schema";
import { useState } from "react";
import { errorText, rpcInvoke } from "../rpc/client.ts";
import { useAppState } from "../state/app-state.ts";

/** Some of the settings, as deep as they are; null takes a key back to its default. */
export type SettingsPatch = Record<string, unknown>;

export interface SettingsEditor {
  settings: Settings | null;
  /** Answers whether it was accepted; if not, `error` says why. */
  patch: (patch: SettingsPatch) => Promise<boolean>;
  /** One part after the other. The first failure ends it; the parts before stay reset. */
  reset: (sections: readonly (keyof Settings)[]) => Promise<boolean>;
  error: string | null;
  setError: (error: string | null) => void;
  saving: boolean;
}

/** Every section writes its settings through here, and shows what the main process has kept. */
export function useSettingsEditor(): SettingsEditor {
  const settings = useAppState((app) => app.settings);
  const [error, setError] = useState<string | null>(null);
  const [saving, setSaving] = useState(false);

  async function write(change: () => Promise<Settings | null>): Promise<boolean> {
    setError(null);
    setSaving(true);
    try {
      const kept = await change();
      if (kept) useAppState.setState({ settings: kept });
      return true;
    } catch (failure) {
      setError(errorText(failure));
      return false;
    } finally {
      setSaving(false);
    }
  }
  return {
    settings,
    patch: (patch) => write(() => rpcInvoke("settings.update", { patch })),
    reset: (sections) =>
      write(async () => {
        let kept: Settings | null = null;
        for (const section of sections) kept = await rpcInvoke("settings.reset", { section });
        return kept;
      }),
    error,
    setError,
    saving,
  };
}
