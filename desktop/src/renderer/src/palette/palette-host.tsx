/*
 * Mounts the command palette once its module has been imported, and a shell with the same frame
 * until then. The import runs on mount whether or not the palette is open, and its outcome decides
 * between `CommandPalette` and `PaletteShell`.
 */
import { useEffect, useState } from "react";
import { useNavigation } from "../navigation/navigation.ts";
import { PaletteShell } from "./palette-shell.tsx";
import type { CommandPalette } from "./palette.tsx";

type Loaded =
  | { state: "loading" }
  | { state: "failed" }
  | { state: "ready"; Palette: typeof CommandPalette };

/** Loads the palette when the window starts, not when it is called for. */
export function PaletteHost() {
  const open = useNavigation(({ paletteOpen }) => paletteOpen);
  const [loaded, setLoaded] = useState<Loaded>({ state: "loading" });
  const load = () => {
    import("./palette.tsx").then(
      ({ CommandPalette: Palette }) => setLoaded({ state: "ready", Palette }),
      (error: unknown) => {
        console.error("[palette] could not be loaded", error);
        setLoaded({ state: "failed" });
      },
    );
  };
  useEffect(load, []);

  // Stands after the hooks, which must run in every render, open or closed.
  if (!open) return null;
  if (loaded.state === "ready") return <loaded.Palette />;
  return (
    <PaletteShell
      pending={loaded.state}
      onRetry={() => {
        // Back to "loading" first, so the failure message goes while the new attempt runs.
        setLoaded({ state: "loading" });
        load();
      }}
    />
  );
}
