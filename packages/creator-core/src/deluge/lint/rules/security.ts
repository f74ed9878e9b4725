/** Rules on credentials in code. */
import { PLACEHOLDER_IN_TEXT } from "../../../secrets/placeholders.ts";
import { scanSecrets, type SecretKind } from "../../../secrets/scan-secrets.ts";
import type { ScriptKind } from "../diagnostic.ts";
import type { LintRule } from "../rule-context.ts";

const EVERY_KIND: readonly ScriptKind[] = [
  "function",
  "workflow",
  "schedule",
  "action",
  "page_script",
  "page_snippet",
  "unknown",
];

const KIND_LABEL: Readonly<Record<SecretKind, string>> = {
  slack_token: "a Slack token",
  jwt: "a JWT",
  bearer_literal: "a bearer token",
  basic_auth: "a basic-auth credential",
  zoho_oauth_token: "a Zoho OAuth token",
  provider_api_key: "an API key",
  password_assignment: "a password",
  secretish_assignment: "a credential-like literal",
  url_query_secret: "a secret URL parameter",
  webhook_url: "a secret webhook URL",
  private_key: "a private key",
  connector_secret: "a client secret",
  high_entropy: "a credential-like literal",
};

const hardcodedSecret: LintRule = {
  id: "DLG112",
  contexts: EVERY_KIND,
  run(ctx) {
    const findings = scanSecrets(ctx.code).filter(({ confidence }) => confidence !== "low");
    if (findings.length === 0) return;
    const texts = ctx.tokens.filter(({ type }) => type === "string" || type === "comment");
    // Both are in the order of the script.
    let next = 0;
    for (const { kind, preview, start, end } of findings) {
      while (next < texts.length && texts[next]!.end < end) next++;
      const around = texts[next];
      if (!around || around.start > start) continue;
      const detail = `${KIND_LABEL[kind]} (${preview}) is hard-coded; use a Connection or an admin-only encrypted setting`;
      ctx.report("DLG112", start, end, { detail });
    }
  },
};

const unrehydratedPlaceholder: LintRule = {
  id: "DLG127",
  contexts: EVERY_KIND,
  run(ctx) {
    const { boundForCreator = false, resolvablePlaceholders } = ctx.options;
    if (!boundForCreator && !resolvablePlaceholders) return;
    for (const { 0: placeholder, index } of ctx.code.matchAll(PLACEHOLDER_IN_TEXT)) {
      if (!boundForCreator && resolvablePlaceholders?.includes(placeholder)) continue;
      const detail = boundForCreator
        ? `${placeholder} would reach Creator instead of the secret`
        : `${placeholder} cannot be restored for this component (unknown or out of scope)`;
      ctx.report("DLG127", index, index + placeholder.length, { detail });
    }
  },
};

export const SECURITY_RULES: readonly LintRule[] = [hardcodedSecret, unrehydratedPlaceholder];
