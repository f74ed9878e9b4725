/*
 * Runs short Deluge scripts through the lint rules on what code writes to forms and on the use of
 * legacy forms and functions, with the example schema as the application. Marks « and » enclose
 * the code a finding has to cover; a script without them must give none. One table checks the
 * wording of messages, the next the scripts that stay quiet, and the last test the fix for a
 * schedule's time.
 */
import { expect, test } from "vitest";
import type { LintOptions } from "../diagnostic.ts";
import { EXAMPLE_SCHEMA } from "../example-application.ts";
import { expectFindings, expectFix } from "../expect-findings.ts";

const APP: LintOptions = { schema: EXAMPLE_SCHEMA };

// The optional fourth column adds lint options to the schema. The `Remind_At` rule depends on it:
// the same assignment is reported when the script is `orders.remind` and stays quiet in the next
// table under another name.
test.each<[string, string, string | RegExp, LintOptions?]>([
  ["DLG117", "x = «insert into Orders» [ Total = 5 ];", "Orders requires `Customer`, `Status`"],
  [
    "DLG118",
    "rec = Orders[ID == 5]; rec.«Order_No» = 5;",
    "Orders.Order_No is a autonumber field and can't be set from Deluge",
  ],
  ["DLG118", 'rec = Orders[ID == 5]; rec.«Hint» = "x";', /^Orders.Hint is a plaintext field/],
  [
    "DLG118",
    "update Orders[ID == 5] [ «Items» = rows ];",
    "Orders.Items is a subform (not updatable) and can't be set from Deluge",
  ],
  [
    "DLG119",
    'insert into Orders [ Status = «("Opne")» ]',
    '"Opne" is not a choice of Orders.Status — did you mean "Open"?',
  ],
  ["DLG119", 'r = Orders[ID > 0 && Status != «"open"»];', /did you mean "Open"\?$/],
  [
    "DLG120",
    "thisapp.Orders.After_Insert(5); «insert into Orders» [ Total = 5 ]",
    "Orders's On Success workflow will not run for this insert; call thisapp.orders.after_insert explicitly",
  ],
  [
    "DLG121",
    "rec = Orders[ID == 5]; rec.«Remind_At» = t; insert into Orders [ Remind_At = t ]",
    "this function runs from the Orders.Remind_At schedule; changing Remind_At here does not re-arm it — insert a new record for the next run",
    { qname: "orders.remind" },
  ],
  ["DLG123", "«thisapp.old.sync()»;", "`old.sync` is marked legacy"],
  [
    "DLG123",
    "r = «Old_Orders»[ID > 0]; insert into «Old_Orders» [ ID = 1 ]",
    "form `Old_Orders` is marked legacy",
  ],
])("%s explains %s", (ruleId, marked, detail, options) => {
  const [finding] = expectFindings(ruleId, marked, { ...APP, ...options });
  // Drops the prefix up to the first colon and space, leaving the explanation to compare.
  const text = finding?.message.slice(finding.message.indexOf(": ") + 2);
  expect(text).toEqual(typeof detail === "string" ? detail : expect.stringMatching(detail));
});

// These rows sit close to reported ones. Passing the new record's `x` to `After_Insert` after the
// insert is accepted, while the table above reports an insert that only follows a call with `5`.
test.each<[string, string, LintOptions?]>([
  ["DLG117", "insert into Orders [ Customer.x = 1 Status = s ] insert into Elsewhere [ A = 1 ]"],
  ["DLG118", 'input.Hint = "x"; insert into Orders [ Items = rows ]', { boundForm: "Orders" }],
  ["DLG119", 'r = Orders[Status == "Pending" || Status == "" || Status == status_var];'],
  ["DLG120", "x = insert into Orders [ Total = 5 ]; thisapp.orders.After_Insert(x);"],
  ["DLG121", "rec = Orders[ID == 5]; rec.Remind_At = t;", { qname: "Orders.Close" }],
  ["DLG122", "rec = Orders[ID == 5]; rec.Remind_At = zoho.currenttime.addMinutes(5);"],
])(
  "%s keeps quiet: %s",
  (ruleId, code, options) => void expectFindings(ruleId, code, { ...APP, ...options }),
);

// The current time is mended by adding a minute, with its parentheses and letter case kept. A time
// already moved into the past is reported without a fix.
test("a schedule's time at or before now", () => {
  const marked = "rec = Orders[ID == 5]; rec.Remind_At = «(Zoho.currentTime)»;";
  const fixed = "rec = Orders[ID == 5]; rec.Remind_At = (Zoho.currentTime).addMinutes(1);";
  expectFix("DLG122", marked, fixed, APP);
  const past = "insert into Orders [ Remind_At = «zoho.currenttime.subHour(1).subDay(2)» ]";
  expect(expectFindings("DLG122", past, APP)[0]).not.toHaveProperty("fix");
});
