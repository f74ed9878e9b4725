/*
 * Feeds small Deluge scripts to `extractRefs` and single addresses to `webTarget`, and compares
 * the results with written-out expectations. The scripts are plain text, so parsing, variable
 * lookup and folding all take part. Lists are compared in order, so a change in the order in which
 * the syntax tree is walked makes tests fail here.
 */
import { expect, test } from "vitest";
import { type DelugeReferences, extractRefs, type ReferenceOptions } from "./references.ts";
import { webTarget } from "./web-targets.ts";
import { processorMs } from "../test-processor-time.ts";

const OPTIONS: ReferenceOptions = { forms: new Set(["Orders", "Customers"]) };

/** Accesses as `mode Form field=…`, where `!` marks a written field. */
function accesses({ formAccess }: DelugeReferences): string[] {
  return formAccess.map(({ mode, form, fields }) =>
    [mode, form, ...fields.map((field) => (field.mode === "write" ? "!" : "") + field.name)].join(
      " ",
    ),
  );
}

// An outer node is read before what it contains, so the access to `Status` precedes the one to
// `ID` in its criteria. Dotted fields are listed by their first part, and `x` and `zoho` drop out
// because they aren't fields.
test.each([
  ["x = 1; a = Orders[ID == x].Status;", ["read Orders Status", "read Orders ID"]],
  ["update Orders[ID == 1] [Status = 1]", ["update Orders ID !Status"]],
  ["delete from Orders[Owner.Name == zoho.loginuser];", ["delete Orders Owner"]],
  ["insert into Orders [ Address.city = 1 ]", ["insert Orders !Address"]],
  [
    "for each r in Orders[ID > 0] sort by Total { r.Status = r.Total; }",
    ["read Orders ID Total", "update Orders !Status", "read Orders Total"],
  ],
  ["x = rec.Total.toString();", ["read Customers Total"]],
  [
    "a = Orders[ID in Customers[Name == 1].ID];",
    ["read Orders ID", "read Customers ID", "read Customers Name"],
  ],
])("%s", (code, expected) => {
  const refs = extractRefs(code, { ...OPTIONS, recordParams: { rec: "Customers" } });
  expect(accesses(refs)).toEqual(expected);
  expect(refs.unnamedRecordWrites).toBe(0);
});

test("counts writes to unknown records", () => {
  // `x`, `y` and `z` can't be tied to a form, so one assignment, one update and one delete make 3.
  const refs = extractRefs("x.a = 1; update y [a = 1]; delete from z[ID == 1];", OPTIONS);
  expect([refs.unnamedRecordWrites, refs.formAccess]).toEqual([3, []]);
});

test("a namespace may be called like one of Creator's areas", () => {
  const refs = extractRefs("thisapp.Notifications.Send(1);");
  // The capital N makes this a possible function of the application, so it is expected in both
  // lists.
  expect(refs.calls).toEqual([{ target: "Notifications.Send", line: 1, argCount: 1 }]);
  expect(refs.builtinActions).toEqual(["Notifications.Send"]);
});

test("reads the Deluge of a page's snippet", () => {
  // The loop opens in one block and closes in another. Lines are counted from the top of the whole
  // snippet, markup included.
  const refs = extractRefs(`htmlpage tiles()
content
<%{%>
<%
for each  row in Orders[ID > 0]
{
%>
<li title="it's"><%=thisapp.Orders.Name(row.ID)%></li>
<% } %>
<b><%=thisapp.Total()%></b>
<%}%>`);
  expect(refs.calls).toEqual([
    { target: "Orders.Name", line: 8, argCount: 1 },
    { target: "Total", line: 10, argCount: 0 },
  ]);
  expect(refs.parseErrors).toBe(0);
});

test("tells calls apart", () => {
  const refs = extractRefs(
    `x = 1;
thisapp.Orders.close(x, 2);
thisapp.permissions.isUserInRole("a");
thisapp.notifications.push(1);
other.Orders.close(1);
a.b.c.d();
text.doIt();
x.doIt();
text.trim();`,
    OPTIONS,
  );
  // `isUserInRole` only reads and so appears in no list. `x.doIt` belongs to a declared variable
  // and `trim` is a built-in method, so neither is an unknown call.
  expect(refs.calls).toEqual([
    { target: "Orders.close", line: 2, argCount: 2 },
    { target: "Orders.close", line: 5, argCount: 1, crossApp: "other" },
  ]);
  expect(refs.callSites.map((site) => site.expr)).toEqual(["thisapp.Orders.close(x, 2) ⟨x = 1⟩"]);
  expect(refs.builtinActions).toEqual(["notifications.push"]);
  expect(refs.unknownCalls).toEqual(["a.b.c.d", "text.doIt"]);
});

test("follows connections, mails and addresses", () => {
  const refs = extractRefs(
    `name = "books";
zoho.crm.getRecords("Leads", name);
zoho.crm.getRecords("Leads", my_conn);
zoho.desk.find(1);
if (x) { host = "a.example.com"; } else { host = "b.example.com"; }
r = invokeurl [ url: "https://" + host + "/v1" connection: "crm" ];
r = getUrl("https://hooks.slack.com/services/T1/B2/secret");
r = postUrl("https://hooks.slack.com/services/" + id);
sendmail [ from: zoho.adminuserid to: "a@example.com", who cc: "a@example.com" ]
sendsms [ to: who ]`,
    OPTIONS,
  );
  expect(refs).toMatchObject({
    connections: ["books", "crm"],
    urls: ["a.example.com", "b.example.com", "hooks.slack.com"],
    endpoints: ["hooks.slack.com/services/t1/b2"],
    sendsMail: true,
    mailRecipients: ['"a@example.com"', "who"],
    smsRecipients: ["who"],
    sendTasks: ["sendsms"],
  });
  expect(refs.dynamicEgress.map(({ kind, via, line }) => `${kind} ${via} ${line}`)).toEqual([
    "connection zoho.crm.getrecords 3",
    "integration zoho.desk.find 4",
    "url posturl 8",
  ]);
});

test.each([
  ["https://User:pw@Example.com:8080/a?b", "example.com"],
  [" \thttp\n://example.com", "example.com"],
  ["example.com:443/a", "example.com"],
  ["//example.com", "example.com"],
  ["mailto:a@example.com", null],
  ["/relative/path", null],
  ["https://example.com/\0", "example.com"],
  ["https://example.com\0", "dynamic"],
  ["https://\0.example.com/", "dynamic"],
  ["https://example.com\\@other.org/", "dynamic"],
  ["\0/path", "dynamic"],
  ["www.zohoapis.eu/creator/v2/\0", "dynamic www.zohoapis.eu"],
  ["www.zohoapis.eu/crm/\0", "www.zohoapis.eu/crm"],
  ["creator.zoho.com/api/v2/Owner/App/x", "creator.zoho.com/api/v2/owner/app"],
])("%j leads to %j", (address, expected) => {
  const { host, endpoint, dynamic } = webTarget(address);
  // An endpoint wins over the bare host, and an address that yields nothing gives null instead of
  // an empty text.
  expect([dynamic ? "dynamic" : null, endpoint ?? host].filter(Boolean).join(" ") || null).toBe(
    expected,
  );
});

test("answers for any input, soon", () => {
  expect(extractRefs(null).parseErrors).toBe(0);
  expect(extractRefs("(".repeat(20_000)).parseErrors).toBe(1);
  // Each assignment depends on the one before it, 300 in a row, and ten calls ask for the result,
  // so the search for values has to be bounded.
  const chain = 'u = u + "x";\n'.repeat(300) + "getUrl(u);\n".repeat(10);
  expect(processorMs(() => extractRefs(chain))).toBeLessThan(2000);
});
