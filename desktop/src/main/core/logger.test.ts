import { expect, test } from "vitest";
import { createLogger } from "./logger.ts";
import { scrub, scrubData } from "./secret-scrubber.ts";

const hex = "0123456789abcdef";
const key = "abcdefghij0123456789ABCDEFGHIJ";

const scrubbed: Record<string, [text: string, clean: string]> = {
  "JSON member": [`{"password": "hunter two"}`, `{"password": "[redacted]"}`],
  "escaped JSON member": [
    String.raw`{"body":"{\"api-key\":\"x y\",\"n\":1}"}`,
    String.raw`{"body":"{\"api-key\":\"[redacted]\",\"n\":1}"}`,
  ],
  "quote mark inside the secret": [
    String.raw`{"secret":"a\"b c","n":1}`,
    `{"secret":"[redacted]","n":1}`,
  ],
  "quote mark inside an escaped secret": [
    String.raw`{"b":"{\"secret\":\"a\\\"b c\"}"}`,
    String.raw`{"b":"{\"secret\":\"[redacted]\"}"}`,
  ],
  "secret that ends in a backslash": [String.raw`pwd = 'C:\x\'`, "pwd = '[redacted]'"],
  "second argument after a secret name": [
    `headers.put( "access_token" ,  'a b') ;`,
    `headers.put("access_token", '[redacted]') ;`,
  ],
  "URL parameter keeps its neighbours": ["/a?x=1&sig=q.9&y=2#z", "/a?x=1&sig=[redacted]&y=2#z"],
  "cookie pair": ["JSESSIONID=77; other=1", "[redacted]; other=1"],
  "cookie header takes its line": ["Set-Cookie: a=1; b=2\nnext", "[redacted]\nnext"],
  "assignment of five characters stays": ["token=abcde", "token=abcde"],
  "assignment of six": ["token: abcdef, n", "token: [redacted], n"],
  "bearer in lower case stays": ["the bearer abcdefgh12", "the bearer abcdefgh12"],
  Bearer: ["x Bearer abcdefgh12 y", "x [redacted] y"],
  "key file without its end": ["a\n-----BEGIN PRIVATE KEY-----\nMII\nx", "a\n[redacted]"],
  "key file of a named type": [
    "-----BEGIN RSA PRIVATE KEY-----\nM\n-----END RSA PRIVATE KEY-----\nx",
    "[redacted]\nx",
  ],
  "Anthropic before OpenAI": [`sk-ant-${key} sk-${key}`, "[redacted] [redacted]"],
  "Zoho OAuth header": [`Zoho-oauthtoken 1000.${hex}${hex}.${hex}${hex}`, "[redacted]"],
  "web token after other letters": ["%22eyJhb.eyJz.sig-1 end", "%22[redacted] end"],
  "Slack webhook": ["https://hooks.slack.com/services/T0/B0/x y", "https://[redacted] y"],
  "chat-bot token": [`${"1".repeat(9)}:${"a".repeat(35)}`, "[redacted]"],
  "secret without a known shape": [
    `invokeurl [url: "https://ada:pa55w0rd@api.example.com/v1"]`,
    `invokeurl [url: "https://ada:[redacted]@api.example.com/v1"]`,
  ],
  "ordinary text": ["Reading the token list took 3 s", "Reading the token list took 3 s"],
};
for (const [title, [text, clean]] of Object.entries(scrubbed)) {
  test(`scrub: ${title}`, () => {
    expect(scrub(text)).toBe(clean);
    expect(scrub(clean)).toBe(clean);
  });
}

test("long runs take time in proportion", () => {
  const runs = ["eyJ", "a", "key-", "sk-", `"password":"`, " ", "1", "SG.", "token:", "?key="];
  for (const run of runs) scrub(run.repeat(300_000 / run.length));
}, 20_000);

test("data keeps its form and loses its secrets", () => {
  const nested = { 1: { 2: { 3: { 4: { 5: { 6: { 7: "deep" } } } } } } };
  expect(
    scrubData({
      password: "",
      pwd: 7,
      tokens: "none",
      cookie: ["a", "b"],
      "Secret-Key": "x",
      error: Object.assign(new TypeError("token=abcdef"), { config: "x" }),
      long: Array.from({ length: 250 }, () => 0),
      nested,
    }),
  ).toEqual({
    password: "",
    pwd: 7,
    tokens: "none",
    cookie: ["[redacted]", "[redacted]"],
    "Secret-Key": "[redacted]",
    error: { name: "TypeError", message: "token=[redacted]" },
    long: Array.from({ length: 200 }, () => 0),
    nested: { 1: { 2: { 3: { 4: { 5: { 6: "[…]" } } } } } },
  });
});

test("a line carries time, level, scope, message and data", () => {
  const lines: string[] = [];
  const log = createLogger("main", "info", (line) => lines.push(line.replace(/^\S+Z /, "")));
  log.debug("unseen");
  log.info("started", 0);
  log.child("db").child("backup").warn("slow", { ms: 12 });
  log.error("odd", { n: 1n });
  const loop: Record<string, unknown> = {};
  loop["self"] = loop;
  log.info("loop", loop);
  expect(lines.slice(0, 3)).toEqual([
    "INFO [main] started",
    `WARN [main:db:backup] slow {"ms":12}`,
    "ERROR [main] odd [unserialisable data]",
  ]);
  expect(lines[3]).toContain("[…]");
});
