/*
 * Parses one report holding nearly every clause the reader knows, plus an empty pivot chart, and
 * compares the resulting records in full. Both go through parseDs, so section lookup and line
 * ranges are covered too.
 */
import { expect, test } from "vitest";
import { parseDs } from "./parse-document.ts";

test("a report holds its columns, clauses and custom actions", () => {
  // Kept in a variable because `raw` must equal this text exactly, inner indentation included. It
  // starts without tabs since the wrapper below supplies them.
  const report = `default list All_Orders
		{
			displayName = "All  orders"
			show all rows from Orders  [Status == "a]" && (Total > 1)]  
			(
				Order.Order_Number as "Order  no."
				Total AS "Total"
				Status
				(
					width = 10
					sortable
				)
				custom action "Ship"
				(
					workflow = Ship
				)
			)
			sort by
			(
				Total descending
			)
			conditional formatting
			(
				x
			)
			custom actions
			(
				"Mark \\"paid\\""
				(
					workflow = Mark_Paid
					condition = (Status == "Open")
					message
					(
						a
						b
					)
				)
			)
		}`;
  const { model, diagnostics } = parseDs(
    `application "A"\n{\n\treports\n\t{\n\t\t${report}\n\t\tpivotchart Chart\n\t\t{\n\t\t}\n\t}\n}`,
  );
  // The `conditional formatting` group has no member in the model, yet it raises no diagnostic.
  expect(diagnostics).toEqual([]);
  // `Ship` comes first because its column is read before the `custom actions` group. The
  // upper-case `AS` isn't taken as a label separator, so that text stays whole in `field`.
  expect(model.reports).toEqual([
    {
      linkName: "All_Orders",
      kind: "list",
      isDefault: true,
      displayName: "All  orders",
      form: "Orders",
      criteria: 'Status == "a]" && (Total > 1)',
      columns: [
        { field: "Order.Order_Number", label: "Order  no." },
        { field: 'Total AS "Total"' },
        { field: "Status", options: { width: "10", sortable: "true" } },
      ],
      sortBy: "Total descending",
      customActions: [
        { label: "Ship", workflow: "Ship", options: { column: "true" } },
        {
          label: 'Mark "paid"',
          workflow: "Mark_Paid",
          condition: 'Status == "Open"',
          options: { message: "a\nb" },
        },
      ],
      lossy: false,
      raw: report,
      range: { startLine: 5, endLine: 43 },
    },
    expect.objectContaining({ kind: "pivotchart", lossy: true, columns: [] }),
  ]);
});
