/*
 * Checks the `.ds` writer mostly from the outside: models go through `writeDs`, and `parseDs` in
 * strict mode must read the result back. Where exact white space or order matters, the tests
 * compare literal text or call single helpers such as `typeLine` and `renderActionRaw`. Reader and
 * writer are thus tested against each other, and the literals catch a mistake that both would
 * share.
 */
import { expect, test } from "vitest";
import { fieldSpecToDef } from "../fields/field-definitions.ts";
import { type AppModel, type DsForm, emptyModel } from "../model/app-model.ts";
import { parseDs } from "./parse-document.ts";
import { encodeDsString, Lines, resolveLayouts, typeLine } from "./write-components.ts";
import {
  canonicalDeluge,
  cmpLower,
  cmpUpper,
  emitSchedule,
  eventHeader,
  javaHash,
  javaHashMapOrder,
  renderActionRaw,
  writeDs,
} from "./write-document.ts";

/**
 * The spread is shallow, so a `header` in `parts` replaces the default one whole, version
 * included.
 */
function model(parts: Partial<AppModel>): AppModel {
  return { ...emptyModel(), header: { displayName: "Desk", version: "1.0" }, ...parts };
}

test("an empty application is Creator's skeleton to the byte", () => {
  // The blanks at the ends of the first header lines and the mixed indents are part of the
  // expected text.
  const skeleton = `/*
 * Author       : 
 * Generated on : 
 * Version      : 1.0
 */
 application "Desk"
 {
 \tforms
\t{
\t}
\treports
\t{
\t}
\tpages
\t{
\t}

\tvariables
\t{
\t}

\t\t functions
\t\t {
\t\t\t Deluge
\t\t\t {
\t\t\t }
\t\t }
\t\tworkflow
\t\t{
\t\tform
\t\t{
\t\t}

\t\tschedule
\t\t{
\t\t}

\t\tapproval
\t\t{
\t\t}

\t\tblueprint
\t\t{
\t\t}

\t\tbatchworkflow
\t\t{
\t\t}

\t\tfunctions
\t\t{
\t\t}
\t}
\tconnectors
\t{
\t}
\tconnections
\t{
\t}
}
`;
  expect(writeDs(model({}))).toBe(skeleton);
  // The literal is parsed as well, so the reader must accept the skeleton without a single
  // diagnostic.
  expect(parseDs(skeleton, { strict: true }).diagnostics).toEqual([]);
});

test("names with quotes, backslashes and brackets come back as they were", () => {
  // The text holds one backslash and a parenthesis that never closes. A reader that counted
  // brackets inside strings would run past the end of the value.
  const odd = 'The "best" \\ {of} (all';
  const form: DsForm = {
    linkName: "Desk",
    displayName: odd,
    successMessage: odd,
    stateless: false,
    fields: [
      fieldSpecToDef({
        linkName: "Kind",
        displayName: odd,
        type: "dropdown",
        choices: [odd, "b,c"],
        defaultValue: odd,
        helpText: odd,
      }),
    ],
    actions: { onAdd: [{ name: "submit", type: "submit", displayName: odd }], onEdit: [] },
    extra: {},
  };
  const written = writeDs(
    model({
      header: { displayName: odd },
      forms: [form],
      schedules: [
        { linkName: "Daily", displayName: odd, start: "", status: "active", actions: [] },
      ],
      connections: [{ linkName: "mail", displayName: odd, permissions: [odd] }],
    }),
  );
  const read = parseDs(written, { strict: true }).model;
  expect(read.header.displayName).toBe(odd);
  // `toMatchObject` lets the parser add members but not change or lose any that were written.
  expect(read.forms).toMatchObject([form]);
  expect(read.schedules[0]?.displayName).toBe(odd);
  expect(read.connections[0]).toMatchObject({ displayName: odd, permissions: [odd] });
  // An entry here would mean that the parser met a section it could not take apart.
  expect(read.unparsedSections).toEqual([]);
});

test("a field of every type comes back with all its settings", () => {
  const fields = (
    [
      { type: "time", defaultValue: "10:00:00" },
      { type: "rich_text" },
      { type: "image" },
      { type: "file" },
      { type: "address" },
      { type: "name" },
      { type: "currency", currency: "EUR", defaultValue: "5" },
      { type: "lookup", lookup: { form: "Desk", criteria: "Total > 100", displayField: "Name" } },
      { type: "multi_lookup", lookup: { form: "Desk", displayField: "Name" } },
      { type: "decimal", decimalPlaces: 3 },
      { type: "formula", formula: 'input.A + " ("' },
      { type: "notes" },
    ] as const
  ).map((spec, index) => {
    // Names from the index keep the fields distinct, so a failure shows which type it concerns.
    const linkName = `F${String(index)}`;
    return fieldSpecToDef({ linkName, displayName: linkName, ...spec });
  });
  const form = { linkName: "Desk", displayName: null, stateless: false, fields, extra: {} };
  const actions = { onAdd: [], onEdit: [] };
  const read = parseDs(writeDs(model({ forms: [{ ...form, actions }] })), { strict: true }).model;
  // Compared by index, so the order of the fields is checked too.
  for (const [index, field] of fields.entries()) {
    // The parser also infers what a formula gives.
    expect(read.forms[0]?.fields[index]).toMatchObject({ ...field, dataType: expect.any(String) });
  }
});

test("fields without a layout follow their section", () => {
  // `type` is set after the spread to put the stored type name in place. A layout is added only
  // for a row other than 0.
  const of = (type: string, row?: number) => ({
    ...fieldSpecToDef({ linkName: "F", displayName: "F", type: "text" }),
    type,
    ...(row && { layout: { row } }),
  });
  const places = (fields: Parameters<typeof resolveLayouts>[0]) =>
    resolveLayouts(fields).map(({ row, column }) => `${String(row)}/${String(column)}`);
  // The two texts share row 1, since only a section moves on by itself.
  expect(places([of("section"), of("text"), of("text"), of("section"), of("text")])).toEqual([
    "1/0",
    "1/1",
    "1/1",
    "2/0",
    "2/1",
  ]);
  // The given row 5 carries on to the next text, and the section then takes row 6.
  expect(places([of("text"), of("text", 5), of("text"), of("section")])).toEqual([
    "1/1",
    "5/1",
    "5/1",
    "6/0",
  ]);
  // Four tabs for a base of 3, and the closing tab that `checkboxes` carries.
  expect(typeLine(of("checkboxes"), 3)).toBe("\t\t\t\ttype = checkboxes\t");
});

test("scripts are indented as Creator stores them", () => {
  // Indented with four blanks and with blanks after `b = 1;`; the expected text has tabs and no
  // trailing blanks.
  const code = "if (a)\n{\n    b = 1;  \n}";
  const script = { kind: "script", code } as const;
  const inContainer = { ...script, container: "custom deluge script" };
  const deep = "\t".repeat(10);
  expect(renderActionRaw(inContainer, "form")).toBe(
    [
      "\t\t\t\t\t\tcustom deluge script",
      "\t\t\t\t\t\t(",
      `${deep}\tif (a)`,
      `${deep}{`,
      `${deep}\tb = 1;`,
      `${deep}}`,
      "\t\t\t\t\t\t)",
    ].join("\n"),
  );
  // Index 2 is the first line of code, after the container's name and its bracket.
  expect(renderActionRaw({ ...script, container: "on load" }, "schedule").split("\n")[2]).toBe(
    "\t\t\t\t\t\tif (a)",
  );
  expect(renderActionRaw({ kind: "update", code: "update A[ID == 1]" }, "form")).toMatch(/^\t{5}u/);
  expect(renderActionRaw({ kind: "call", code: "thisapp.A();" }, "form")).toMatch(/^\t{6}t/);
  // A `try` alone on its line gains a blank, but `try {` doesn't. Six leading blanks become a tab
  // and two blanks.
  expect(canonicalDeluge("\ttry\r\n      x;\t\ntry {")).toBe("\ttry \n\t  x;\ntry {");
  expect(eventHeader({ event: "on change", field: "Status" })).toBe("on change of Status");
});

test("a schedule takes the application's time zone when it has none", () => {
  // The conditional spread leaves `timeZone` out altogether instead of setting it to undefined.
  const zone = (timeZone?: string, appTimeZone?: string): string | undefined => {
    const w = new Lines();
    const times = { start: "", status: "active", ...(timeZone && { timeZone }) } as const;
    emitSchedule(w, { linkName: "S", actions: [], ...times }, appTimeZone);
    return /time zone = "(.*)"/.exec(w.toString())?.[1];
  };
  expect([zone("A", "B"), zone(undefined, "B"), zone()]).toEqual(["A", "B", "UTC"]);
});

test("orders and hashes are those of Creator's server", () => {
  expect([javaHash(""), javaHash("a"), javaHash("hello")]).toEqual([0, 97, 99162322]);
  // Among 16 buckets `icon` falls into 8, `dn` and `pcid` into 10 and `cn` into 11; the two that
  // share a bucket keep their order of insertion.
  expect(javaHashMapOrder(["cn", "dn", "icon", "pcid"])).toEqual(["icon", "dn", "pcid", "cn"]);
  // `_` is 95, between `B` (66) and `b` (98), so the case used for comparing decides which name
  // comes first.
  expect(["A_B", "AB"].toSorted(cmpUpper)).toEqual(["AB", "A_B"]);
  expect(["AB", "A_B"].toSorted(cmpLower)).toEqual(["A_B", "AB"]);
});

test("page markup is escaped to plain ASCII", () => {
  // The emoji lies outside the 16-bit range and comes out as its two surrogates, each with an
  // escape of its own.
  expect(encodeDsString('</a> "é"\n😀')).toBe('<\\/a> \\"\\u00e9\\"\\n\\ud83d\\ude00');
});
