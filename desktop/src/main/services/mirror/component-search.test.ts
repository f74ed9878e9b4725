/*
 * Checks order and selection of the component search on a small model whose names differ in where
 * the searched letters stand. The expected lists are exact, so a change to a score, bonus or
 * penalty can show up here as another order.
 */
import { expect, test } from "vitest";
import { search, type SearchOptions } from "./component-search.ts";
import { modelWith, openPulled } from "./test-mirror.ts";

const form = (linkName: string, displayName: string) => ({
  linkName,
  displayName,
  stateless: false,
  fields: [],
  actions: { onAdd: [], onEdit: [] },
  extra: {},
});

test("the likeliest components come first", async () => {
  const { handle } = await openPulled(
    modelWith(
      [
        "void Invoice_Total()\n{\n}",
        "void sendInvoice()\n{\n}",
        "void previnvoice()\n{\n}",
        "void Billing.Order_Total()\n{\n}",
        "void Billing.order()\n{\n}",
        "void Test.Invoice_Try()\n{\n}",
      ],
      { forms: [form("Transfers", "Überweisungen"), form("Over", "Over 100%")] },
    ),
  );
  const found = (query: string, options?: SearchOptions) =>
    search(handle, query, options).map(({ qname }) => qname);

  // Test.Invoice_Try is scratch code.
  expect(found("inv")).toEqual([
    "fn:Invoice_Total",
    "fn:sendInvoice",
    "fn:previnvoice",
    "fn:Test.Invoice_Try",
  ]);
  expect(found("order total")).toEqual(["fn:Billing.Order_Total"]);
  // The first is an exact match of the whole name, the second only begins with the text.
  expect(found("billing.order")).toEqual(["fn:Billing.order", "fn:Billing.Order_Total"]);
  expect(found("ÜBER")).toEqual(["form:Transfers"]);
  // The percent sign is an ordinary letter here, not a wildcard.
  expect(found("0%")).toEqual(["form:Over"]);
  expect(found("total", { namespace: "_GLOBAL" })).toEqual(["fn:Invoice_Total"]);
  // A single letter must begin a name, so "Transfers" would not match even without the limit.
  expect(found("o", { kinds: ["form"], limit: 1 })).toEqual(["form:Over"]);
  expect(found("  ")).toEqual([]);
});
