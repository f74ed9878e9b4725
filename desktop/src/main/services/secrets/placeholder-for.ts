import { createHmac } from "node:crypto";
import { makePlaceholder } from "@torvel/creator-core/secrets/placeholders";

/** The same value gives the same placeholder wherever this installation meets it. */
export function placeholderFor(installationKey: string, value: string): string {
  const digest = createHmac("sha256", installationKey).update(value).digest("hex");
  return makePlaceholder(digest.slice(0, 8));
}
