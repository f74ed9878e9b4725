/** The names in a feature's folder. */
export const FEATURE_FILES = {
  manifest: "feature.json",
  torvel: "TORVEL.md",
  implementation: "IMPLEMENTATION.md",
  testingPlan: "TESTING_PLAN.md",
  functionsNewDir: "functions-new",
  functionsEditDir: "functions-edit",
} as const;
