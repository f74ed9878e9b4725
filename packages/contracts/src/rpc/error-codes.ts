/** The codes that callers and the window branch on. */
export type ErrorCode =
  | "invalid_params"
  | "unknown_method"
  | "not_found"
  | "conflict"
  | "forbidden_sender"
  | "cancelled"
  | "timeout"
  | "internal"
  | "not_implemented"
  | "db_recovering"
  | "zoho_login_required"
  | "zoho_writes_disabled"
  | "zoho_request_failed"
  | "provider_key_missing"
  | "demo_only";
