import { expect, test } from "vitest";
import type { LintOptions } from "../diagnostic.ts";
import { expectFindings } from "../expect-findings.ts";
import { processorMs } from "../../../test-processor-time.ts";

function details(ruleId: string, marked: string, options?: LintOptions): string[] {
  return expectFindings(ruleId, marked, options).map(({ message }) =>
    message.slice(message.indexOf(": ") + 2),
  );
}

test.each([
  "r = invokeurl [ url: u ]; info «r»;",
  'r = invokeurl [ url: u ]; info "Answer: " + «r».status;',
  "m = text.toMap(); m = other; info m;",
  "m = text.toMap(); info «m»; m = other;",
  'r = zoho.crm.getRecords("Leads"); info r.get("status") + r.toString().length();',
  "r = invokeurl [ url: u ]; info len(«r»);",
])("logged responses: %s", (marked) => void expectFindings("DLG014", marked));

const MAIL = 'subject: "s" message: "m"';
const SENDERS: LintOptions = { verifiedSenders: ["Sales@Example.com"] };

test.each<[string, LintOptions?]>([
  [`sendmail [ from: " SALES@example.com " to: "a@b.c" ${MAIL} ]`, SENDERS],
  [`sendmail [ from: «"Me@example.com"» to: "a@b.c" ${MAIL} ]`, SENDERS],
  [`sendmail [ from: "me@example.com" to: zoho.adminuserid ${MAIL} ]`, SENDERS],
  [`sendmail [ from: «"me@example.com"» to: zoho.adminuserid cc: "a@b.c" ${MAIL} ]`, SENDERS],
  [`sendmail [ from: «"me@example.com"» to: zoho.adminuserid, "a@b.c" ${MAIL} ]`, SENDERS],
  [`sendmail [ from: zoho.adminuserid to: "a@b.c" ${MAIL} ]`, SENDERS],
  [`sendmail [ from: "me@example.com" to: "a@b.c" ${MAIL} ]`],
])("senders: %s", (marked, options) => void expectFindings("DLG034", marked, options));

test("names what a mail lacks", () => {
  const marked = '«sendmail»\n[\n\tfrom :"me@example.com"\n\tto :"a@b.c"\n\tsubject :\n]';
  expect(details("DLG034", marked, SENDERS)).toEqual(["missing `subject`, `message`"]);
});

test.each([
  'r = invokeurl [ url: «"https://ann:pass@example.com/x"» ];',
  'r = invokeurl [ url: «"https://example.com/x?API_KEY=q7Xw"» ];',
  'r = invokeurl [ url: "https://example.com/x?api_key=" + key_value ];',
  'q = "?token=q7Xw"; r = invokeurl [ url: «"https://example.com/x" + q + "&page=" + page» ];',
  'q = "?token="; q = q + key_value; r = invokeurl [ url: "https://example.com/x" + q ];',
])("credentials in URLs: %s", (marked) => void expectFindings("DLG035", marked));

test("a URL built of itself again and again takes no time", () => {
  const sum = Array.from({ length: 400 }, () => "u").join(" + ");
  const code = `u = "a"; ${`u = ${sum}; `.repeat(4)} r = invokeurl [ url: u ];`;
  expect(processorMs(() => expectFindings("DLG035", code))).toBeLessThan(1000);
});

test.each([
  'r = invokeurl [ url: u headers: «{"Accept": "x", "Authorization": k}» ];',
  'r = invokeurl [ url: u headers: {"Authorization": k} connection: "books" ];',
  'h = Map(); h.put("X-API-Key", k); r = invokeurl [ url: u headers: «h» ];',
  'h = Map(); r = invokeurl [ url: u headers: h ]; h.put("X-API-Key", k);',
  'h = {"token": k}; r = invokeurl [ url: u headers: «(h)» ];',
])("credentials in headers: %s", (marked) => void expectFindings("DLG036", marked));

test.each([
  "r = «invokeurl» [ url: u type: POST ];",
  'r = invokeurl [ url: u type: "get" ]; r = invokeurl [ url: u ];',
  'if(thisapp.environment.type == "production") { r = invokeurl [ url: u type: POST ]; }',
  "if(is_live) { r = invokeurl [ url: u type: POST ]; } «sendmail» [ to: a ]",
  "sendmail [ to: zoho.adminuserid ] x = if(is_live, «invokeurl» [ url: u type: PUT ], 1);",
])("side effects by environment: %s", (marked) => {
  expectFindings("DLG041", marked, { environmentsEnabled: true });
  expectFindings("DLG041", marked.replaceAll(/[«»]/g, ""));
});
