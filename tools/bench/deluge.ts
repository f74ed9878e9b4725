/**
 * How fast the Deluge tools read code, in millions of characters per second on one thread,
 * over scripts as Creator developers write them, and how long one long script takes.
 */
import { zohoHash } from "../../packages/creator-core/src/deluge/equivalence.ts";
import { formatDeluge } from "../../packages/creator-core/src/deluge/formatter.ts";
import { lintDeluge } from "../../packages/creator-core/src/deluge/lint/engine.ts";
import type {
  LintField,
  LintFunction,
  LintSchema,
} from "../../packages/creator-core/src/deluge/lint/diagnostic.ts";
import { parseDelugeFull } from "../../packages/creator-core/src/deluge/parse.ts";
import { extractRefs } from "../../packages/creator-core/src/deluge/references.ts";
import { zohoSaveForm } from "../../packages/creator-core/src/deluge/save-form.ts";
import { tokenizeDeluge } from "../../packages/creator-core/src/deluge/tokenizer.ts";

/**
 * The lists of 7 forms, 8 fields and 5 blocks have no common factor, so picking from all three
 * with one number repeats a combination only after 280 steps. A list of another length changes the
 * scripts and makes earlier results incomparable.
 */
const FORMS = ["Orders", "Customers", "Invoices", "Tickets", "Projects", "Vendors", "Payments"];
const FIELDS = ["Name", "Status", "Total", "Owner", "Due_Date", "Email", "Priority", "Reference"];

/** Each block is a few lines of a function's body; `n` makes names and texts differ. */
const BLOCKS: readonly ((n: number, form: string, field: string) => string)[] = [
  (n, form, field) => `
	// Only what is still open counts.
	open_${n} = ${form}[${field} == "Open" && ID != ${n}] sort by Added_Time desc range from 1 to 200;
	total_${n} = 0;
	for each  row_${n} in open_${n}
	{
		if(row_${n}.Total != null && row_${n}.Total > ${n % 100})
		{
			total_${n} = total_${n} + row_${n}.Total;
		}
		else if(row_${n}.${field} is null)
		{
			continue;
		}
	}`,
  (n, form) => `
	payload_${n} = Map();
	payload_${n}.put("source","${form.toLowerCase()}");
	payload_${n}.put("count",${n});
	payload_${n}.put("sent_at",zoho.currenttime.toString("yyyy-MM-dd HH:mm:ss"));
	response_${n} = invokeurl
	[
		url :"https://api.example.com/v2/${form.toLowerCase()}/" + ${n}
		type :POST
		parameters:payload_${n}.toString()
		connection:"example_books"
	];
	if(response_${n}.get("code") != 0)
	{
		info "Sending failed: " + response_${n}.get("message");
	}`,
  (n, form, field) => `
	created_${n} = insert into ${form}
	[
		Added_User=zoho.loginuser
		${field}="Created by a function"
		Reference="R-${n}"
	];`,
  (n, form) => `
	try
	{
		names_${n} = "a,b,c".toList(",");
		for each index i_${n} in names_${n}
		{
			label_${n} = "(" + (i_${n} + 1) + ") " + names_${n}.get(i_${n}).trim().toUpperCase();
		}
	}
	catch (e)
	{
		info "${form} could not be labelled: " + e.message;
	}`,
  (n, form, field) => `
	first_${n} = ${form}[ID == ${n}];
	if(first_${n}.count() > 0)
	{
		first_${n}.${field}=ifnull(first_${n}.${field},"None");
		sendmail
		[
			from :zoho.adminuserid
			to :"team@example.com"
			subject :"${form} ${n}"
			message :"<div>Hello,<br/>the record " + first_${n}.ID + " has changed.</div>"
		]
	}`,
];

/**
 * Wraps around the end of the list: 10 picks index 3 of the seven forms, "Tickets". `at` must not
 * be negative. An empty list gives the index NaN and so ends in the error.
 */
function pick<T>(list: readonly T[], at: number): T {
  const item = list[at % list.length];
  if (item === undefined) throw new Error("Nothing to pick from");
  return item;
}

/**
 * The text depends on nothing but the two numbers, so runs can be compared. For n = 1 and three
 * blocks, `at` is 7, 10 and 13, which picks the blocks 2, 0 and 3 with the forms Orders, Tickets
 * and Payments. The blocks get n + i, here 1, 2 and 3, so that their variables don't clash within
 * a function.
 */
function functionText(n: number, blocks: number): string {
  const body = Array.from({ length: blocks }, (_, i) => {
    const at = n * 7 + i * 3;
    return pick(BLOCKS, at)(n + i, pick(FORMS, at), pick(FIELDS, at));
  });
  return `map Sales.step_${n}(int order_id, string note)\n{${body.join("")}\n\treturn {"ok":true,"note":note};\n}`;
}

/**
 * Built before the clock runs, so that putting the texts together isn't counted as work of the
 * tools.
 */
const scripts = Array.from({ length: 2000 }, (_, n) => functionText(n, 3));
const characters = scripts.reduce((sum, script) => sum + script.length, 0);

const field = (name: string): [string, LintField] => [name, { type: "text", dataType: "string" }];
/**
 * The key is in lower case while `qname` keeps the case that the script's signature uses; the two
 * have to be derived from the same number.
 */
const step = (n: number): [string, LintFunction] => [
  `sales.step_${n}`,
  { qname: `Sales.step_${n}`, params: [], returnType: "map" },
];
/**
 * All forms get all eight fields, because the blocks may pair any form with any field. The
 * functions cover the numbers 0 to 1999, which include the one used for the long scripts below.
 */
const schema: LintSchema = {
  forms: Object.fromEntries(
    FORMS.map((form) => [form, { fields: Object.fromEntries(FIELDS.map(field)) }]),
  ),
  functions: Object.fromEntries(scripts.map((_, n) => step(n))),
};

/** The processor's time in the best of several rounds, after one that lets the engine compile. */
function milliseconds(work: () => void, rounds = 7): number {
  // This run isn't timed, so `work` runs one time more than `rounds` says.
  work();
  let best = Infinity;
  for (let round = 0; round < rounds; round++) {
    const started = process.threadCpuUsage();
    work();
    const { user, system } = process.threadCpuUsage(started);
    // The counters are in microseconds and cover this thread only, so waiting doesn't count. The
    // minimum is kept because disturbances can only add time to a round.
    best = Math.min(best, (user + system) / 1000);
  }
  return best;
}

function printSpeed(name: string, work: (script: string) => void): void {
  const ms = milliseconds(() => {
    for (const script of scripts) work(script);
  });
  // Characters per millisecond are thousands per second, and another division by 1000 gives
  // millions: 1,000,000 characters in 50 ms are 20 M/s. In the same 50 ms, 2000 scripts make
  // 40,000 scripts per second.
  const speed = characters / ms / 1000;
  const perSecond = Math.round((scripts.length / ms) * 1000);
  console.log(`${name.padEnd(28)} ${speed.toFixed(1).padStart(6)} M/s  ${perSecond} scripts/s`);
}

console.log(`${scripts.length} scripts of ${Math.round(characters / scripts.length)} characters`);
printSpeed("tokenize", tokenizeDeluge);
printSpeed("tokenize and parse", (script) => parseDelugeFull(script));
printSpeed("format", formatDeluge);
printSpeed("save form", zohoSaveForm);
printSpeed("hash", zohoHash);
printSpeed("references", (script) => extractRefs(script));
printSpeed("lint", (script) => lintDeluge(script));
// Reads the same scripts as the line before, so the difference between the two is what checking
// against the forms and functions costs.
printSpeed("lint with a schema", (script) => lintDeluge(script, { schema }));

// The five blocks have 59 lines together and come up equally often, so 17 of them make about 200
// lines and 170 about 2000. The exact count is printed beside it; a change to a block's length
// calls for other numbers here.
for (const [lines, blocks] of [
  [200, 17],
  [2000, 170],
] as const) {
  const script = functionText(1, blocks);
  // The processor's time is counted in steps of some milliseconds.
  const runs = 100;
  // A round lints the script 100 times, and the best round is divided by 100 again when it is
  // printed.
  const ms = milliseconds(() => {
    for (let run = 0; run < runs; run++) lintDeluge(script, { schema });
  });
  console.log(
    `lint about ${lines} lines (${script.split("\n").length})`.padEnd(36) +
      `${(ms / runs).toFixed(1)} ms`,
  );
}
