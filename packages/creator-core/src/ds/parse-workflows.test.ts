/*
 * Checks how workflow blocks of several types become model records, and which items are set aside
 * as unparsed. The larger tests go through the `parse` helper and so through the whole document
 * parser; the last two call inlineKind and normaliseScript directly for cases that need no
 * surrounding block.
 */
import { expect, test } from "vitest";
import type { AppModel } from "../model/app-model.ts";
import { parseDs } from "./parse-document.ts";
import { inlineKind, normaliseScript } from "./parse-workflows.ts";

/**
 * Wraps the text in an application and its workflow section. `kept` lists the names of the
 * unparsed sections, so a test can check what wasn't understood as well as what was.
 */
function parse(workflow: string): { model: AppModel; kept: string[] } {
  const { model } = parseDs(`application "A"\n{\nworkflow\n{\n${workflow}\n}\n}`);
  return { model, kept: model.unparsedSections.map(({ name }) => name) };
}

test("a form workflow holds its events and tasks", () => {
  const { model, kept } = parse(`form
{
	Check_Order as "Check  order"
	{
		type =  form
		form = Orders
		record event = on  add
		display name = "Other"
		status = inactive
		On User Input of Status
		{
			actions  (Status == "Open")
			{
				custom deluge script
				(
					a = "x)";

										b = 2;
				)
				hide Total;
				sendmail
				[
					to : "a"
				]
			}
			odd
		}
		on success
		{
		}
		( odd )
	}
	Bad-Name
	{
	}
}`);
  // toMatchObject ignores additional properties but compares array lengths, so an extra event or
  // task would fail. The name after `as` wins, and the separate `display name` setting goes to
  // `extra` with its quotes. The `)` inside the string must not end the script.
  expect(model.workflows).toMatchObject([
    {
      linkName: "Check_Order",
      displayName: "Check  order",
      type: "form",
      form: "Orders",
      recordEvent: "on add",
      events: [
        {
          event: "on user input",
          field: "Status",
          actions: [
            {
              kind: "script",
              container: "custom deluge script",
              code: 'a = "x)";\n\nb = 2;',
              criteria: 'Status == "Open"',
            },
            { kind: "field_rule", code: "hide Total;" },
            { kind: "sendmail", code: 'sendmail\n[\n\tto : "a"\n]' },
          ],
        },
        { event: "on success", actions: [] },
      ],
      extra: { "display name": '"Other"', status: "inactive" },
    },
  ]);
  // Each name is the path to the item; one without a header appears as `(group)`.
  expect(kept).toEqual([
    "workflow › form › Check_Order › On User Input of Status › odd",
    "workflow › form › Check_Order › (group)",
    "workflow › form › Bad-Name",
  ]);
});

test("schedules, actions and processes are read with their scripts", () => {
  // Gives every block the same one-line script, so the expectations differ only in the event and
  // its place.
  const run = (event: string) => `${event}\n{\nactions\n{\nthisapp.Run();\n}\n}`;
  const { model, kept } = parse(`schedule
{
	Daily
	{
		type =  schedule
		form = Orders[Status == "Open"]
		start = "1"
		time zone = "UTC"
		status = Inactive
		${run("on start")}
		${run("on  Error")}
	}
}
functions
{
	Ship
	{
		form = Orders
		execution type = for  each record
		${run("on start")}
	}
}
blueprint
{
	Order_Flow as "Flow"
	{
		type = Blueprint
		form = Orders junk
		status = paused
		stages
		{
			${run("Open")}
		}
	}
}
batch workflow
{
	Nightly
	{
		display name = "Nightly run"
		${run("on execute")}
		${run("on failure")}
	}
}
robot
{
}`);
  const task = { kind: "call", code: "thisapp.Run();" };
  // The bracketed filter is split from the form's name. `start` keeps its quotes while the time
  // zone loses them, and the status is lower-cased.
  expect(model.schedules).toMatchObject([
    {
      form: "Orders",
      criteria: 'Status == "Open"',
      start: '"1"',
      timeZone: "UTC",
      status: "inactive",
      actions: [task, { ...task, event: "on error" }],
    },
  ]);
  // Needs a check of its own, because toMatchObject would accept an unexpected `event` on the
  // first action.
  expect(model.schedules[0]?.actions[0]).not.toHaveProperty("event");
  expect(model.actions).toMatchObject([{ executionType: "for each record", actions: [task] }]);
  // Text after the form's name is dropped, and the status `paused` comes out as `active`.
  expect(model.blueprints).toMatchObject([
    {
      displayName: "Flow",
      form: "Orders",
      status: "active",
      scripts: [{ ...task, event: "stages › Open" }],
      raw: expect.stringMatching(/^Order_Flow as[^]*\}$/),
    },
  ]);
  expect(model.batchWorkflows).toMatchObject([
    { displayName: "Nightly run", scripts: [{ event: "on execute" }, { event: "on failure" }] },
  ]);
  expect(kept).toEqual(["workflow › robot"]);
});

// Case doesn't matter for `ThisApp`, and a keyword must be a whole word: `updated = 1;` isn't an
// update.
test("statements are told apart by how they begin", () => {
  const kinds = {
    "ThisApp.Run();": "call",
    "update Orders[ID == 1] [a = 1];": "update",
    "updated = 1;": "raw",
    "openurl (a);": "openurl",
    "setfocus Name;": "field_rule",
    'alert "a";': "raw",
  };
  // Passing the code as the message names the failing statement.
  for (const [code, kind] of Object.entries(kinds)) expect(inlineKind(code), code).toBe(kind);
});

test("a script loses its container's indent and one blank line at each end", () => {
  const tabs = "\t".repeat(10);
  expect(normaliseScript("  a = 1; ")).toBe("a = 1;");
  // The first line loses all its indent, the second only ten of its eleven tabs. One of the blank
  // lines at the end is removed and the others stay.
  expect(normaliseScript(`\n${tabs}\ta\n${tabs}\tb\n\n\n`)).toBe("a\n\tb\n\n");
  expect(normaliseScript("\n\t")).toBe("");
});
