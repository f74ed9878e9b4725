import { expect, test } from "vitest";
import { changeGlyph, type ChangeLine } from "./change-label.ts";

test("a change line gives its sign, kind, name and detail", () => {
  const cases: [line: ChangeLine, shown: string][] = [
    [{ label: "Edit Total", kind: "form", shipMode: "gate" }, "+ gate Edit Total: Test gate"],
    [{ label: "Added gate Totals add up" }, "+ gate Totals add up: Test gate"],
    [{ label: "Gate" }, "+ gate Gate: Test gate"],
    [{ label: "New gateway" }, "+ form gateway: New"],
    [
      {
        label: "Added function Orders.Sync",
        kind: "function",
        name: "Orders.Sync",
        change: "delete",
      },
      "− function Orders.Sync: New",
    ],
    [
      { label: "Removed field Email (Email) from Contact", kind: "field", name: "Email" },
      "− field Contact.Email: Email",
    ],
    [{ label: "added FIELD Qty (Decimal (10,2)) in Orders" }, "+ field Orders.Qty: Decimal (10,2)"],
    [{ label: "Removed field Qty from Orders" }, "− field Orders.Qty: Edited"],
    [{ label: "Rewrote function x" }, "~ function x: Edited"],
    [{ label: "Disabled workflow y · until Monday" }, "~ workflow y: until Monday"],
    [{ label: "New report z" }, "+ report z: New"],
    [{ label: "Update Orders.Sync" }, "~ function Orders.Sync: Edited"],
    [{ label: "Delete Orders" }, "− form Orders: Removed"],
    [{ label: "Step Review totals" }, "~ function Step: "],
  ];
  for (const [line, shown] of cases) {
    const { sym, word, name, detail } = changeGlyph(line);
    expect(`${sym} ${word} ${name}: ${detail}`).toBe(shown);
  }
});
