/** An application as large as the largest: 3,000 functions, 12,000 fields and 800 workflows. */
import { fieldSpecToDef } from "@torvel/creator-core/fields/field-definitions";
import { type AppModel, emptyModel } from "@torvel/creator-core/model/app-model";

/**
 * Counts from zero: `numbers(3)` is [0, 1, 2].
 */
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index);

/**
 * Twelve steps of eight lines make 96 lines. The step's number is in the variables and texts, so
 * the steps differ from each other.
 */
const BODY = numbers(12).flatMap((step) => [
  `\trec${step} = Orders[ID == order_id && Status != "Cancelled" && Total > ${step}];`,
  `\tif(rec${step}.count() > 0)`,
  "\t{",
  `\t\tinfo "Order " + rec${step}.Order_Number + " is checked (step ${step} of the nightly run)";`,
  `\t\trec${step}.Remarks=rec${step}.Remarks + thisapp.Text.Join({"step","${step}"},", ");`,
  `\t\ttotals.put("step_${step}",ifnull(rec${step}.Total,0) * 1.2 - ifnull(rec${step}.Discount,0));`,
  "\t}",
  "\t// Orders that were cancelled keep their totals: the monthly report of the shop counts them, too.",
]);

export function largeModel(): AppModel {
  // The number in the name keeps it unique, while the remainder spreads the functions over 60
  // namespaces, 50 in each. With the signature, the braces and the return, the 96 lines of the
  // body become 100, so all functions together have 300,000 lines.
  const functions = numbers(3000).map((index) => {
    const signature = `map Area${index % 60}.Check_Orders_${index}(int order_id, map totals)`;
    return {
      qname: `Area${index % 60}.Check_Orders_${index}`,
      namespace: `Area${index % 60}`,
      name: `Check_Orders_${index}`,
      returnType: "map",
      params: [],
      signature,
      code: [signature, "{", ...BODY, "\treturn totals;", "}"].join("\n"),
      opaque: false,
    };
  });
  // Fields take these in turn, so the 30 fields of a form have each type five times.
  const types = ["text", "number", "dropdown", "datetime", "lookup", "currency"] as const;
  // 400 forms of 30 fields give the 12,000. Each lookup points to the next form, and the remainder
  // closes the ring: Form_399 points to Form_0, so no lookup leads to a form that doesn't exist.
  const forms = numbers(400).map((form) => ({
    linkName: `Form_${form}`,
    displayName: `Form ${form}`,
    stateless: false,
    fields: numbers(30).map((field) =>
      fieldSpecToDef({
        linkName: `Field_${field}`,
        displayName: `Field ${field}`,
        type: types[field % types.length] ?? "text",
        choices: ["Open", "In progress", "Done"],
        lookup: { form: `Form_${(form + 1) % 400}`, displayField: "Field_0" },
      }),
    ),
    actions: { onAdd: [], onEdit: [] },
    extra: {},
  }));
  // Twice as many as the forms, so each form gets two: Workflow_5 and Workflow_405 both belong to
  // Form_5. The script is the first 24 lines of the body, exactly three steps, which keeps its
  // braces in pairs.
  const workflows = numbers(800).map((index) => ({
    linkName: `Workflow_${index}`,
    displayName: `Workflow ${index}`,
    type: "form",
    form: `Form_${index % 400}`,
    recordEvent: "on add",
    events: [
      {
        event: "on success",
        actions: [
          {
            kind: "script" as const,
            container: "custom deluge script",
            code: BODY.slice(0, 24).join("\n"),
            raw: "",
          },
        ],
      },
    ],
  }));
  const header = { displayName: "Large" };
  // The empty model comes first, so that it fills in only what isn't given here. Spread last, it
  // would overwrite the lists with its own.
  return { ...emptyModel(), header, forms, functions, workflows };
}
