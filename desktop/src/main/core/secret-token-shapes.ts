/**
 * The shapes of well-known tokens, as their makers publish them. The order matters: a row sees what
 * the rows above it left, so the narrower shape of two that overlap comes first.
 */
export interface TokenShape {
  kind: string;
  shape: RegExp;
  /** What takes the match's place; the whole match becomes "[redacted]" when absent. */
  replacement?: string;
  /** A text without these letters can't hold a match. Only for shapes that mind the case. */
  needs?: string;
}

export const TOKEN_SHAPES: readonly TokenShape[] = [
  { kind: "Anthropic API key", needs: "sk-ant-", shape: /sk-ant-[\w-]{10,}/g },
  { kind: "OpenAI secret key", needs: "sk-", shape: /sk-(?:proj-)?[\w-]{16,}/g },
  { kind: "Google API key", needs: "AIza", shape: /AIza[\w-]{20,}/g },
  { kind: "Slack token", needs: "xox", shape: /xox[abeoprs]-[A-Za-z0-9-]{10,}/g },
  { kind: "Slack app-level token", needs: "xapp-", shape: /xapp-[A-Za-z0-9-]{10,}/g },
  { kind: "GitHub token", needs: "gh", shape: /gh[pousr]_[A-Za-z0-9]{20,}/g },
  { kind: "GitHub fine-grained token", needs: "github_pat_", shape: /github_pat_\w{20,}/g },
  { kind: "Stripe key", needs: "k_", shape: /\b[sr]k_(?:live|test)_\w{8,}/g },
  { kind: "Stripe webhook secret", needs: "whsec_", shape: /\bwhsec_[A-Za-z0-9]{16,}/g },
  { kind: "AWS access key id", shape: /\b(?:AKIA|ASIA)[A-Z0-9]{16}\b/g },
  {
    kind: "PEM private key",
    needs: "-----BEGIN ",
    // Without its end marker the key may be cut short, and then everything after it is key.
    shape:
      /-----BEGIN (?:[A-Z0-9]+ )*PRIVATE KEY(?: BLOCK)?-----[^]*?(?:-----END (?:[A-Z0-9]+ )*PRIVATE KEY(?: BLOCK)?-----|$)/g,
  },
  { kind: "SendGrid API key", needs: "SG.", shape: /\bSG\.[\w-]{16,}\.[\w-]{16,}/g },
  { kind: "chat-bot token", shape: /\d{6,12}:[\w-]{35}(?![\w-])/g },
  { kind: "Mailgun key", needs: "key-", shape: /\bkey-[0-9a-f]{32}\b/g },
  {
    kind: "Slack webhook address",
    needs: "hooks.slack.com",
    shape: /hooks\.slack\.com\/services\/[\w/-]+/g,
  },
  { kind: "Zoho OAuth token", needs: "1000.", shape: /1000\.[0-9a-f]{32}\.[0-9a-f]{32}/g },
  {
    kind: "JSON Web Token",
    needs: "eyJ",
    // A word is looked at once, from its start, and only when two more follow it: searching from
    // every "eyJ" would take minutes on a long run of them.
    shape: /(?<![\w-])(?=[\w-]+\.[\w-]+\.[\w-])([\w-]*?)eyJ[\w-]+\.[\w-]+\.[\w-]+/g,
    replacement: "$1[redacted]",
  },
  { kind: "Zoho OAuth header", shape: /Zoho-oauthtoken\s+[^\s"',;]+/gi },
  { kind: "bearer credentials", needs: "Bearer", shape: /Bearer\s+[A-Za-z0-9._~+/=-]{8,}/g },
  { kind: "basic credentials", needs: "Basic", shape: /Basic\s+[A-Za-z0-9+/=]{12,}/g },
  {
    kind: "secret assignment",
    shape:
      /\b((?:token|secret|password|passwd|api[_-]?key|client[_-]?secret|refresh[_-]?token|access[_-]?token)["']?\s*[:=]\s*["']?)[^"'\s,;&}]{6,}/gi,
    replacement: "$1[redacted]",
  },
  {
    kind: "Zoho sign-in cookie",
    shape:
      /(?:zccpn|JSESSIONID|_iamadt|_iambdt|_zcsr_tmp|iamcsr|zalb_[a-z0-9]+|CSRF_TOKEN|_z_identity|IAMAGENTTICKET|IAMTFATICKET_[a-z0-9]+|ZCNEWUIPUBLICPORTAL|com_chat_owner)=[^;\s]+/gi,
  },
  { kind: "cookie header", shape: /\b(?:Set-)?Cookie:[^\r\n]*/gi },
  {
    kind: "secret URL parameter",
    shape:
      /([?&](?:api[_-]?key|token|access_token|auth|key|sig|signature|zapikey|privatelink)=)[^&\s#"']+/gi,
    replacement: "$1[redacted]",
  },
];
