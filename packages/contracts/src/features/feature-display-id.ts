import * as v from "valibot";

/** `006`, `006C` for an enhancement of it, `006-review-01` for a review. */
export const featureDisplayIdSchema = v.pipe(
  v.string(),
  v.regex(/^\d{3}[A-Za-z]?(-[a-z]+-\d{2})?$/),
);

/** The id that people see. Whoever shows, sorts or compares display ids asks here. */
export function featureDisplayId(manifest: { displayId?: string; number: number }): string {
  return manifest.displayId ?? String(manifest.number).padStart(3, "0");
}
