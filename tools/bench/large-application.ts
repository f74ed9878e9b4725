/** An application of the size that the largest customers have, the same at every run. */
import { emptyModel } from "../../packages/creator-core/src/model/app-model.ts";
import type {
  AppModel,
  DsField,
  DsForm,
  DsFormWorkflow,
  DsFunction,
} from "../../packages/creator-core/src/model/app-model.ts";

/**
 * With 30 fields in each form this makes 12,000 fields. The numbers also serve as the modulus
 * wherever a form or function is referred to, so that references stay within what exists.
 */
const FORMS = 400;
const FIELDS = 30;
const FUNCTIONS = 3000;
const NAMESPACES = 40;
const WORKFLOWS = 800;

const SUBJECTS = [
  "Order",
  "Invoice",
  "Customer",
  "Product",
  "Payment",
  "Ticket",
  "Shipment",
  "Task",
];
const VERBS = ["Create", "Update", "Close", "Notify", "Check", "Archive", "Assign", "Total"];

/** Named after what they hold, so that they differ as real ones do. */
const formName = (i: number) =>
  `${SUBJECTS[i % SUBJECTS.length]}_${Math.floor(i / SUBJECTS.length)}`;
/**
 * Name and Status have fixed places because the generated scripts sort by the one and filter by
 * the other, whatever form they fetch from.
 */
const fieldName = (i: number) => (i === 0 ? "Name" : i === 1 ? "Status" : `Field_${i}`);
/**
 * Functions whose numbers differ by 40 share a namespace, so each of the 40 gets 75 of the 3000.
 */
const namespace = (i: number) => `Area_${i % NAMESPACES}`;
/**
 * The verb changes with each number and the subject after every eight: 10 gives
 * `Close_Invoice_10`. The number at the end keeps the names unique, which the calls between
 * functions rely on.
 */
const functionName = (i: number) =>
  `${VERBS[i % VERBS.length]}_${SUBJECTS[(i >> 3) % SUBJECTS.length]}_${i}`;

/**
 * Builds new objects for the forms, functions and workflows at each call, so a caller may edit its
 * model without touching another's. The empty model is spread first, so that the parts given here
 * replace its own. Even the time stamp is fixed, because a changing one would make the export
 * differ between runs.
 */
export function largeApplication(): AppModel {
  return {
    ...emptyModel(),
    header: {
      displayName: "Large Application",
      author: "bench",
      generatedOn: "09-Oct-2026 14:05:12",
      version: "1.0",
      timeZone: "Europe/Berlin",
    },
    forms: Array.from({ length: FORMS }, (_, i) => form(i)),
    functions: Array.from({ length: FUNCTIONS }, (_, i) => functionRecord(i)),
    workflows: Array.from({ length: WORKFLOWS }, (_, i) => workflow(i)),
  };
}

function form(i: number): DsForm {
  return {
    linkName: formName(i),
    displayName: formName(i).replace("_", " "),
    stateless: false,
    fields: Array.from({ length: FIELDS }, (_, j) => field(i, j)),
    actions: {
      onAdd: [{ name: "Submit", type: "submit", displayName: "Submit" }],
      onEdit: [{ name: "Update", type: "submit", displayName: "Update" }],
    },
    extra: {},
  };
}

function field(i: number, j: number): DsField {
  const base = {
    linkName: fieldName(j),
    displayName: fieldName(j).replaceAll("_", " "),
    mandatory: j === 0,
    unique: false,
    flags: {},
    extra: {},
  };
  // Scripts look for records that are "Open" and set them to "In progress", so both have to be
  // among the choices.
  if (j === 1) {
    const choices = ["Open", "In progress", "Waiting", "Closed"];
    return { ...base, type: "picklist", dataType: "string", choices };
  }
  // Makes fields 9, 19 and 29 lookups. It has to come before the test for multiples of three,
  // which would turn field 9 into a number. Field 9 of form 2 points to form (2 × 7 + 9) % 400 =
  // 23, which is `Task_2`.
  if (j % 10 === 9) {
    const lookup = { form: formName((i * 7 + j) % FORMS), multi: false, displayFormat: "Name" };
    return { ...base, type: "picklist", dataType: "record_id", lookup };
  }
  if (j % 3 === 0) return { ...base, type: "number", dataType: "bigint" };
  return { ...base, type: "text", dataType: "string" };
}

function functionRecord(i: number): DsFunction {
  // Used both as the record's signature and as the first line of its code, so the two can't drift
  // apart. Its parameters have to match `params` below and the names that the body uses.
  const signature = `map ${namespace(i)}.${functionName(i)}(int recordId, string note)`;
  return {
    qname: `${namespace(i)}.${functionName(i)}`,
    namespace: namespace(i),
    name: functionName(i),
    returnType: "map",
    params: [
      { name: "recordId", type: "int" },
      { name: "note", type: "string" },
    ],
    signature,
    code: [signature, "{", ...body(i, 12), "\treturn result;", "}"].join("\n"),
    opaque: false,
  };
}

/** Some eight lines for each round, with calls, fetches, writes and a request. */
function body(seed: number, rounds: number): string[] {
  const lines = ["\tresult = Map();"];
  for (let round = 0; round < rounds; round++) {
    // Spreads the references without randomness. Seed 1 in round 2 gives 31 + 34 = 65: the script
    // fetches from `Invoice_8`, compares `Field_6` with 65 and calls function 845,
    // `Area_5.Archive_Invoice_845`.
    const n = seed * 31 + round * 17;
    const target = formName(n % FORMS);
    const other = (n * 13) % FUNCTIONS;
    // Gives the fields 3, 6 and so on up to 24, which exist in every form and are never Name or
    // Status.
    const amount = fieldName(3 + (n % 8) * 3);
    lines.push(
      `\t// Round ${round}: bring ${target} up to date with what its owner asked for`,
      `\trecords${round} = ${target}[Status == "Open" && ${amount} > ${n % 100}] sort by Name;`,
      `\tfor each item${round} in records${round}`,
      "\t{",
      `\t\titem${round}.Status = "In progress";`,
      `\t\ttotal${round} = ifnull(item${round}.${amount},0) * ${(n % 9) + 1} + note.length();`,
      `\t\tresult.put("${target}_" + item${round}.ID,total${round});`,
      "\t}",
      `\tanswer${round} = thisapp.${namespace(other)}.${functionName(other)}(recordId,"step ${round}");`,
    );
  }
  return lines;
}

function workflow(i: number): DsFormWorkflow {
  // Seeds from 3000 on aren't used by the functions, so the workflows get rounds of their own. A
  // workflow has no parameters, so `recordId` becomes `input.ID` and the note's length becomes 1;
  // the function's indentation goes too.
  const code = body(i + FUNCTIONS, 2)
    .map((line) => line.replace(/^\t/, "").replaceAll("recordId", "input.ID"))
    .map((line) => line.replaceAll("note.length()", "1"))
    .join("\n");
  const action = { kind: "script" as const, container: "custom deluge script", code, raw: "" };
  // The 800 workflows go round the 400 forms twice, so that workflows 5 and 405 belong to the same
  // form.
  return {
    linkName: `Workflow_${i}`,
    displayName: `Workflow ${i}`,
    type: "form",
    form: formName(i % FORMS),
    recordEvent: "on add or edit",
    events: [{ event: "on success", actions: [action] }],
  };
}
