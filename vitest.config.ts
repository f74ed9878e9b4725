import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    isolate: false,
    fsModuleCache: true,
    // A busy machine is no fault; what never ends still fails.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 25_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: "node",
          include: ["packages/**/*.test.ts", "desktop/src/main/**/*.test.ts", "tools/**/*.test.ts"],
          exclude: ["**/node_modules/**", "**/*.browser.test.ts"],
        },
      },
      {
        extends: true,
        test: {
          name: "window",
          include: [
            "desktop/src/renderer/**/*.test.{ts,tsx}",
            "desktop/src/window-bridge/**/*.test.ts",
          ],
          environment: "happy-dom",
          setupFiles: "desktop/src/renderer/src/state/test-setup.ts",
        },
      },
      {
        extends: true,
        test: {
          name: "application",
          // A browser costs seconds, so these stay out of the other projects.
          include: ["end-to-end/**/*.test.ts", "desktop/src/main/**/*.browser.test.ts"],
          // A whole application starts in each of them, some more than once.
          testTimeout: 90_000,
          globalSetup: "end-to-end/prepare.ts",
        },
      },
    ],
  },
});
