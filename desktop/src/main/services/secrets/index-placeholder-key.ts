import { randomBytes } from "node:crypto";
import type { ServiceContext } from "../../core/service-context.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import type { createSealing } from "./sealing.ts";

const KEY = "mirror.placeholderKey";

/**
 * The installation's own key of the placeholders that stand for credentials in code indexes. An
 * index made with another key is written anew as a whole, so a key that can't be stored or read
 * just now is made up for this run: no import fails for it, and it never lies in the clear.
 */
export function createIndexPlaceholderKey(
  { db }: Pick<ServiceContext, "db">,
  { seal, open }: ReturnType<typeof createSealing>,
): () => Promise<string> {
  let current: Promise<string> | null = null;

  async function readOrMake(): Promise<string> {
    const made = randomBytes(32).toString("hex");
    try {
      const sealed = db.kvGet(KEY);
      const stored = typeof sealed === "string" ? await open(sealed) : null;
      if (stored !== null) return stored;
      const madeSealed = await seal(made);
      if (madeSealed !== null) db.kvSet(KEY, madeSealed);
    } catch (error) {
      if (!(error instanceof TorvelError)) throw error;
    }
    return made;
  }

  return () => {
    current ??= readOrMake().catch((error: unknown) => {
      current = null;
      throw error;
    });
    return current;
  };
}
