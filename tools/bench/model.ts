/** Times the reading of a large export: 3,000 functions, 12,000 fields and 800 workflows in 24 MB. */
import { parseDs } from "@torvel/creator-core/ds/parse-document";
import { writeDs } from "@torvel/creator-core/ds/write-document";
import { fieldSpecToDef } from "@torvel/creator-core/fields/field-definitions";
import { type AppModel, emptyModel } from "@torvel/creator-core/model/app-model";
import { scanSecrets } from "@torvel/creator-core/secrets/scan-secrets";

const ROUNDS = 5;

const numbers = (count: number) => Array.from({ length: count }, (_, index) => index);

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

function largeModel(): AppModel {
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
  const types = ["text", "number", "dropdown", "datetime", "lookup", "currency"] as const;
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
  return { ...emptyModel(), header, forms, functions, workflows };
}

function time<T>(label: string, run: () => T): T {
  const durations: number[] = [];
  let result!: T;
  for (let round = 0; round < ROUNDS; round += 1) {
    const started = performance.now();
    result = run();
    durations.push(performance.now() - started);
  }
  const [first = 0] = durations;
  const best = Math.min(...durations);
  console.log(`${label.padEnd(28)} first ${first.toFixed(0)} ms, best ${best.toFixed(0)} ms`);
  return result;
}

const model = largeModel();
const text = time("write the export", () => writeDs(model));
const { stats, diagnostics } = time("read the export", () => parseDs(text, { strict: true }));
time("look for secrets in scripts", () => model.functions.map(({ code }) => scanSecrets(code)));
console.log(
  `${(stats.bytes / 1e6).toFixed(1)} MB, ${stats.lines} lines, ${stats.functions} functions, ` +
    `${stats.fields} fields, ${stats.workflows} workflows, ${diagnostics.length} problems`,
);
