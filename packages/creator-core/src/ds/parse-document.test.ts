import { expect, test } from "vitest";
import { DsParseError } from "../model/parse-result.ts";
import { parseDs, parseDsWithSecrets } from "./parse-document.ts";

function codesOf(text: string): string[] {
  return parseDs(text).diagnostics.map(({ severity, code, line }) =>
    [severity, code, line].filter((part) => part !== undefined).join(" "),
  );
}

const application = (inside: string) => `application "Shop"\n{\n${inside}\n}\n`;

test("the application's settings and opening comment describe it", () => {
  const text = `/*
 * Author       : mia
 * Generated on : 09-Oct-2026 14:05:12
 * Version      : 1.0
 * Environment  : Stage
 */
 application "Order \\"Desk\\""
 {
 	date format = "dd-MMM-yyyy"
 	time zone = "Europe/Vienna"
 	link name = "order-desk"
 	__proto__ = 1
 }
`;
  const { model, identity, diagnostics, stats } = parseDs(text.replaceAll("\n", "\r\n"));
  expect(model.header).toMatchObject({
    displayName: 'Order "Desk"',
    author: "mia",
    generatedOn: "09-Oct-2026 14:05:12",
    dateFormat: "dd-MMM-yyyy",
    timeZone: "Europe/Vienna",
  });
  expect(JSON.stringify(model.header.extra)).toBe('{"__proto__":"1"}');
  expect(identity).toMatchObject({
    linkName: "order-desk",
    suggestedLinkName: "order-desk",
    environment: "Stage",
  });
  expect(diagnostics).toEqual([]);
  expect(stats).toMatchObject({ bytes: text.length + 13, lines: 13 });
});

test("what no parser knows is kept as text and named", () => {
  const text = `application "Shop"
{
	loose words
	widgets
	{
		a = 1
	}
	forms
	{
		form Orders
		{
		}
		view Orders
		{
		}
	}
	schedule
	{
		Daily
		{
			start = 1
		}
	}
}
application "Twice"
{
}
`;
  const { model } = parseDs(text);
  expect(model.schedules).toMatchObject([{ linkName: "Daily", start: "1", status: "active" }]);
  expect(model.unparsedSections.map(({ name, range }) => [name, range?.startLine])).toEqual([
    ['top level › application "Twice"', 25],
    ["application › loose words", 3],
    ["widgets", 4],
    ["forms › view Orders", 13],
  ]);
  expect(model.unparsedSections[2]?.text).toBe("widgets\n\t{\n\t\ta = 1\n\t}");
  expect(codesOf(text)).toEqual([
    "warning unknown_item 25",
    "warning unknown_item 3",
    "info unparsed_section 4",
    "warning unknown_item 13",
  ]);
});

test("what a page, a button or a help text has besides is kept too", () => {
  const text = application(`
	forms
	{
		form Orders
		{
			Status
			(
				type = text
				description
				[
					type = tooltip
					place = left
				]
			)
			actions
			{
				on add
				{
					submit
					(
						type = submit
						colour = red
					)
				}
				on cancel
				{
				}
			}
		}
	}
	pages
	{
		page Home
		{
			Content="<zml >"
			theme = dark
		}
	}`);
  const { model, diagnostics } = parseDs(text, { strict: true });
  expect(model.unparsedSections.map(({ name }) => name)).toEqual([
    "forms › Orders › Status › description › place",
    "forms › Orders › actions › submit › colour",
    "forms › Orders › actions › on cancel",
    "pages › Home › theme",
  ]);
  expect(diagnostics.map(({ code }) => code)).toEqual(Array(4).fill("unknown_item"));
});

test("no credential of a setting stays in the result", () => {
  const text = application(`
	share_settings
	{
		password = "hunter2-share"
		password = left-alone
	}
	reports configuration
	{
		Key = "hunter2-key"
		Key = hunter2-bare
	}
	connectors
	{
		Mailer
		(
			displayname = "Mailer"
			api key = "hunter2-\\"api\\""
			configurations
			(
				client_secret = "hunter2-client"
				scope = {"a","b"}
				token = ""
			)
		)
		My-Mailer
		(
			token = hunter2-odd
			mode = 1 password = "hunter2-inline"
		)
		Other
		(
			consumer secret = "hunter2-Consumer"
			password: "hunter2-colon"
			address = "https://mia:hunter2-address@example.com/"
		)
	}
	variables
	{
		thisapp.variables.mail.password = "hunter2-variable";
		thisapp.variables.mail.sender = "Mia";
	}
	widgets
	{
		post to ("https://mia:hunter2-widget@example.com/")
	}`);
  const { result, secrets } = parseDsWithSecrets(text);
  expect(JSON.stringify(result)).not.toContain("hunter2");
  expect(secrets.map(({ where, line, value }) => [where, line, value])).toEqual([
    ["share_settings › password", 6, "hunter2-share"],
    ["reports configuration › key", 11, "hunter2-key"],
    ["reports configuration › key", 12, "hunter2-bare"],
    ["connectors › Mailer › api key", 19, 'hunter2-"api"'],
    ["connectors › Mailer › client_secret", 22, "hunter2-client"],
    ["connectors › My-Mailer › token", 29, "hunter2-odd"],
    ["connectors › My-Mailer", 30, "hunter2-inline"],
    ["connectors › Other › consumer secret", 34, "hunter2-Consumer"],
    [expect.stringMatching(/^connectors › Other › password/), 35, "hunter2-colon"],
    ["connectors › Other › address", 36, "hunter2-address"],
    ["variables › mail.password", 41, "hunter2-variable"],
    ["widgets", 46, "hunter2-widget"],
  ]);
  expect(result.model.variables).toEqual([
    { name: "mail.password", valueLiteral: `"${secrets[10]?.placeholder}"` },
    { name: "mail.sender", valueLiteral: '"Mia"' },
  ]);
  expect(result.model.connectors[0]).toMatchObject({
    displayName: "Mailer",
    configuration: { "api key": secrets[3]?.placeholder, scope: '{"a","b"}', token: "" },
    bareValues: ["scope"],
  });
  expect(result.model.rawSections[0]?.text).toContain("password = left-alone");
});

test("a strict parse refuses an export that it can't read faithfully", () => {
  const text = "/* Author: mia */";
  expect(codesOf(text)).toEqual(["error no_application"]);
  expect(() => parseDs(text, { strict: true })).toThrow(
    new DsParseError([
      {
        severity: "error",
        code: "no_application",
        message: 'No `application "…" { … }` block found',
      },
    ]),
  );
});
