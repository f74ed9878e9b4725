/** What the detectors of credentials give. */

export type SecretKind =
  | "private_key"
  | "zoho_oauth_token"
  | "jwt"
  | "slack_token"
  | "provider_api_key"
  | "webhook_url"
  | "connector_secret"
  | "basic_auth"
  | "bearer_literal"
  | "password_assignment"
  | "url_query_secret"
  | "secretish_assignment"
  | "high_entropy";

export type SecretConfidence = "high" | "medium" | "low";

export const CONFIDENCE_RANK: Readonly<Record<SecretConfidence, number>> = {
  low: 1,
  medium: 2,
  high: 3,
};

/** One place that may hold a credential. The end is exclusive. */
export interface SecretCandidate {
  kind: SecretKind;
  start: number;
  end: number;
  confidence: SecretConfidence;
}
