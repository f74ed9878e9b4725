import { defineConfig } from "vite";

export default defineConfig({
  root: import.meta.dirname,
  // Packages that are found only after the page began to load would bring a second React with them, and
  // gathered folders are seen too late. So every source file counts as a beginning.
  optimizeDeps: { entries: ["**/*.html", "src/**/*.{ts,tsx}", "!**/*.test.*"] },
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
