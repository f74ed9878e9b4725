import { defineConfig } from "vite";

export default defineConfig({
  root: import.meta.dirname,
  build: {
    outDir: "../../dist/renderer",
    // A window that is open still loads files of its own build.
    emptyOutDir: false,
    target: "chrome130",
    // The window is served file by file under a strict policy: no source maps, nothing inlined.
    sourcemap: false,
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    rolldownOptions: {
      onLog(level, log, report) {
        // Packages mark their components for servers; here everything is the client.
        if (log.code !== "MODULE_LEVEL_DIRECTIVE") report(level, log);
      },
    },
    chunkSizeWarningLimit: 2000,
  },
});
