/**
 * Puts secrets back, just before a text goes to Creator. A placeholder opens only in a component
 * whose live code holds its secret already, or to which it was sent before: a draft, or the model
 * that wrote it, can't carry a credential somewhere else without the user's word.
 */
import { SECRET_PLACEHOLDER_RE } from "@torvel/contracts/features/secret-placeholder";
import { parseQname } from "@torvel/creator-core/components/qualified-names";
import { newSecretUses } from "@torvel/creator-core/deluge/secret-uses";
import { placeholdersIn } from "@torvel/creator-core/secrets/placeholders";
import type { AppDatabase } from "../../core/database/app-database.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import type { SecretVault } from "./secret-vault.ts";

export interface RestoreInput {
  /** The component's qualified name, or a function's bare name. */
  qname: string;
  text: string;
  /** Placeholders that the user allowed where they don't belong. */
  acknowledged?: readonly string[];
}

export interface RestoredText {
  text: string;
  /** Placeholders without a value that could be told for sure. */
  missing: string[];
  outOfScope: string[];
}

export interface RestoringParts {
  db: AppDatabase;
  vault: SecretVault;
  /** The component's code as Creator has it, secrets included; null for a new one. */
  liveText: (workspaceId: string, qname: string) => Promise<string | null>;
  /** Fails when a secret can't be stored: then it could not be put back either. */
  redactAndStore: (workspaceId: string, text: string) => Promise<string>;
}

export function createSecretRestoring({ db, vault, liveText, redactAndStore }: RestoringParts) {
  async function redactedLive(workspaceId: string, qname: string): Promise<string | null> {
    const live = await liveText(workspaceId, qname);
    return live === null ? null : redactAndStore(workspaceId, live);
  }

  function scopeOf(workspaceId: string, qname: string, base: string | null): Set<string> {
    const shipped = db.raw
      .prepare<[string, string], string>(
        "SELECT placeholder FROM secret_shipped WHERE workspace_id = ? AND qname = ?",
      )
      .pluck()
      .all(workspaceId, shippingName(qname));
    return new Set([...placeholdersIn(base ?? ""), ...shipped]);
  }

  /** `bindToBase`: a secret that moves to a new line needs the user's word, too. */
  async function rehydrate(
    workspaceId: string,
    { qname, text, acknowledged = [], bindToBase = false }: RestoreInput & { bindToBase?: boolean },
  ): Promise<RestoredText> {
    const placeholders = placeholdersIn(text);
    if (placeholders.length === 0) return { text, missing: [], outOfScope: [] };
    const base = await redactedLive(workspaceId, qname);
    const scope = scopeOf(workspaceId, qname, base);
    const moved = new Set(
      bindToBase ? newSecretUses(base ?? "", text).map(({ placeholder }) => placeholder) : [],
    );
    const values = new Map<string, string>();
    const missing: string[] = [];
    const outOfScope: string[] = [];
    for (const placeholder of placeholders) {
      const value = await vault.valueOf(workspaceId, placeholder);
      const belongs = scope.has(placeholder) && !moved.has(placeholder);
      if (value === null) missing.push(placeholder);
      else if (belongs || acknowledged.includes(placeholder)) values.set(placeholder, value);
      else outOfScope.push(placeholder);
    }
    // A function, not a text: "$&" in a password would be expanded.
    const restored = text.replace(
      SECRET_PLACEHOLDER_RE,
      (placeholder) => values.get(placeholder) ?? placeholder,
    );
    return { text: restored, missing, outOfScope };
  }

  /** The text as Creator gets it; fails rather than sending a placeholder. */
  async function prepareForCreator(
    workspaceId: string,
    input: RestoreInput & { purpose: "push" | "rollback" | "clipboard" | "export" },
  ): Promise<string> {
    const { qname, purpose } = input;
    const { text, missing, outOfScope } = await rehydrate(workspaceId, {
      ...input,
      bindToBase: purpose === "push",
    });
    const count = missing.length + outOfScope.length;
    if (count > 0) {
      const remedy = outOfScope.length > 0 ? " without acknowledgement" : "";
      throw new TorvelError(
        "conflict",
        `${count} secret placeholder(s) in ${qname} cannot be restored${remedy}`,
        { missing, outOfScope, qname, purpose },
      );
    }
    if (purpose === "push" || purpose === "rollback") recordShipped(workspaceId, qname, input.text);
    return text;
  }

  function recordShipped(workspaceId: string, qname: string, text: string): void {
    const insert = db.raw.prepare(
      "INSERT OR IGNORE INTO secret_shipped (workspace_id, qname, placeholder, at) VALUES (?, ?, ?, ?)",
    );
    const at = new Date().toISOString();
    for (const placeholder of placeholdersIn(text)) {
      insert.run(workspaceId, shippingName(qname), placeholder, at);
    }
  }

  /** In whatever letter case the name is written. */
  function shippedPlaceholders(workspaceId: string, qname: string): string[] {
    return db.raw
      .prepare<[string, string], string>(
        `SELECT DISTINCT placeholder FROM secret_shipped
         WHERE workspace_id = ? AND lower(qname) = lower(?)`,
      )
      .pluck()
      .all(workspaceId, shippingName(qname));
  }

  return {
    redactedLive,
    scopeFor: async (workspaceId: string, qname: string) =>
      scopeOf(workspaceId, qname, await redactedLive(workspaceId, qname)),
    rehydrate,
    prepareForCreator,
    recordShipped,
    shippedPlaceholders,
  };
}

/** Functions are known by their bare name, with or without the prefix of their kind. */
function shippingName(qname: string): string {
  const ref = parseQname(qname);
  return ref?.kind === "function" ? ref.name : qname;
}
