import { expect, test } from "vitest";
import { scanSecrets } from "./scan-secrets.ts";
import { processorMs } from "../test-processor-time.ts";

// Made up here, so that no line of this file looks like a credential itself.
const HEX = "9f3b0c7d1e".repeat(4);
const RANDOM = "Zk3vQ9xT7mLp2Rw8Yb5N".repeat(2);
const B64 = btoa("mia:s3cret-pw");

/** Each text with its credentials between « and ». */
const CREDENTIALS: Record<string, [text: string, ...kinds: string[]]> = {
  "private key": [
    `«-----BEGIN RSA PRIVATE KEY-----\n${RANDOM}\n-----END RSA PRIVATE KEY-----»`,
    "private_key high",
  ],
  "token within its header": [
    `h = {"Authorization":"Zoho-oauthtoken «1000.${HEX.slice(0, 32)}.${HEX.slice(0, 32)}»"};`,
    "zoho_oauth_token high",
  ],
  "web token": [`jwt («eyJ${RANDOM}.eyJ${RANDOM}.${RANDOM}»)`, "jwt high"],
  "service keys": [
    `a «sk-${RANDOM}» b «AKIA${"Q7".repeat(8)}» c «ghp_${RANDOM}»`,
    "provider_api_key high",
    "provider_api_key high",
    "provider_api_key high",
  ],
  "bot token in a path": [
    `https://api.example.com/bot«123456789:${RANDOM.slice(0, 35)}»/send`,
    "provider_api_key high",
  ],
  webhook: [`url = "«https://hooks.slack.com/services/T0/B0/${RANDOM}»";`, "webhook_url high"],
  "password of an address": ["postgres://app:«hunter2»@db.example.com/x", "basic_auth high"],
  "user and password are equal": ["ftp://admin:«admin»@example.com/", "basic_auth high"],
  "basic authorisation": [`Authorization: Basic «${B64}»`, "basic_auth high"],
  "bearer literal": [`h.put("X", "Bearer «${HEX}»");`, "bearer_literal high"],
  "password key": ['password = "«hunt»";', "password_assignment high"],
  "argument pair": [`m.put("password","«hunter2»");`, "password_assignment high"],
  "client secret, random": [`"client_secret": "«${RANDOM}»"`, "connector_secret high"],
  "client secret, plain": ['client_secret = "«abab1212»"', "connector_secret medium"],
  "camel-case key": [`paymentKey = "«Zk3vQ9xT7mLp»";`, "secretish_assignment medium"],
  "address with user and password under a secret name": [
    'api_token = "https://mia:«hunter2»@example.com/a";',
    "basic_auth high",
  ],
  "key of an encryption call": [
    'x = zoho.encryption.hmacsha256("«my key 1»", body, "hex");',
    "secretish_assignment high",
  ],
  "pair put together for base64": [
    'a = zoho.encryption.base64Encode(user + ":" + "«hunter2»");',
    "basic_auth high",
  ],
  "quoted base64 pair": [`token_value("«${B64}»")`, "basic_auth high"],
  "password in a concatenated address": [
    'u = "https://mia:" + "«hunt»" + id.toString() + "«er2»" + "@example.com/";',
    "basic_auth high",
    "basic_auth high",
  ],
  "the same in JSON": [
    String.raw`{"code":"u = \"https://mia:\" + \"«hunter2»\" + \"@example.com/\";"}`,
    "basic_auth high",
  ],
  "query parameter": ["https://example.com/a?key=«ab12cd»&x=1", "url_query_secret medium"],
  "note without quotes": [`The api key is «Zk3vQ9xT7mLp2Rw8»`, "secretish_assignment medium"],
  "random literal": [`call("«${RANDOM}»")`, "high_entropy medium"],
  "random part of a path": [
    `https://example.com/hook/«${HEX.slice(0, 32)}»/run`,
    "high_entropy medium",
  ],
};

test("credentials are found, and only they", () => {
  for (const [title, [marked, ...kinds]] of Object.entries(CREDENTIALS)) {
    const text = marked.replace(/[«»]/g, "");
    const found = scanSecrets(text);
    let withMarks = text;
    for (const { start, end } of found.toReversed()) {
      const credential = withMarks.slice(start, end);
      withMarks = `${withMarks.slice(0, start)}«${credential}»${withMarks.slice(end)}`;
    }
    expect(withMarks, title).toBe(marked);
    expect(
      found.map(({ kind, confidence }) => `${kind} ${confidence}`),
      title,
    ).toEqual(kinds);
  }
});

test("other values are left alone", () => {
  const texts = [
    "",
    'password = "changeme";',
    'password = "abc";',
    'password_label = "Enter your password";',
    `client_id = "${HEX.slice(0, 12)}";`,
    'client_secret = "abcdefgh";',
    'sort_key = "Zk3vQ9xT7mLp";',
    'api_token = "https://example.com/token";',
    'api_key = "TORVEL_SECRET_0123abcd";',
    "This is a basic understanding of it.",
    "ftp://${user}:${password}@example.com/",
    'u = "https://mia:" + password + "@example.com/";',
    `https://example.com/a?state=${HEX.slice(0, 32)}`,
    'when = "2026-10-09T14:05:12.000+02:00";',
    'customer_name_of_order = "Orders.Customer_Name_With_Title";',
  ];
  for (const text of texts) expect(scanSecrets(text), text).toEqual([]);
});

test("a finding tells its line and shows little of the credential", () => {
  const [first] = scanSecrets(`a\r\n\npassword = "hunter2222"; // sk-${RANDOM}`);
  expect(first).toMatchObject({ line: 3, preview: "hu…2" });
  expect(scanSecrets(`sk-${RANDOM}`)[0]?.preview).toBe(`sk-…${RANDOM.slice(-3)}`);
});

test("no text takes long", () => {
  const pieces = [
    "a.b-",
    "eyJ-",
    "eyJabcdefghijkl.",
    "-----BEGIN PRIVATE KEY-----",
    "reports configuration {",
    "://a:b",
    '"https://a:" + (',
    '\\"://',
    "key ",
    "a-",
    '("a",',
    "basic ",
    'btoa("a"+',
    "zoho.encryption.aesencode(",
    "?a",
    "'",
    "\\",
    "x",
    " ",
    "=",
  ];
  for (const piece of pieces) {
    const text = piece.repeat(100_000 / piece.length);
    expect(
      processorMs(() => scanSecrets(text)),
      piece,
    ).toBeLessThan(3000);
  }
});
