/*
 * Runs whole models through the real mirror rendering and a full index write, then checks both the
 * returned facts and the rows and facts in the database. `field` and `fn` build the smallest model
 * parts that will do, and `write` supplies the fixed key and time. The tests go from an empty
 * application over one with forms, calls and credentials to names that are awkward as file paths.
 * One test needs no database content and checks only how scratch names are told from real ones.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { defaultCoreDeps } from "../jobs/core-deps.ts";
import { renderMirrorFiles } from "../mirror/render.ts";
import { type AppModel, type DsField, emptyModel } from "../model/app-model.ts";
import { writeMirrorTree } from "../pipeline/mirror-write.ts";
import type { AppIndex, LiveFacts } from "./facts.ts";
import { isScratchName } from "./model-rows.ts";
import { getMeta, type IndexDatabase, openIndexForWrite } from "./schema.ts";
import { writeIndex } from "./writer.ts";

let folder = "";
let db: IndexDatabase;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "torvel-facts-"));
  ({ db } = openIndexForWrite(join(folder, "index.sqlite")));
});
afterEach(() => {
  // The handle is closed first, since Windows doesn't remove a file that is still open.
  db.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * `incremental` isn't set, so each call empties the index and writes everything.
 */
function write(model: AppModel) {
  return writeIndex(db, {
    model,
    files: renderMirrorFiles(model),
    changed: "all",
    deps: defaultCoreDeps,
    placeholderKey: "5e".repeat(32),
    now: "2027-01-01T00:00:00.000Z",
    meta: { parserVersion: "1" },
  });
}

const field = (linkName: string, more: Partial<DsField> = {}): DsField => ({
  linkName,
  type: "text",
  dataType: "string",
  mandatory: false,
  unique: false,
  flags: {},
  extra: {},
  ...more,
});

const fn = (qname: string, ...lines: string[]) => {
  // `Shop.pay` splits into `Shop` and `pay`. Without a dot the empty array lets both defaults
  // apply: null and the whole name.
  const [namespace = null, name = qname] = qname.includes(".") ? qname.split(".") : [];
  const signature = `void ${qname}()`;
  const code = [signature, "{", ...lines, "}"].join("\n");
  const rest = { returnType: "void", params: [], signature, code, opaque: false };
  return { qname, namespace, name, ...rest };
};

test("an empty application", () => {
  const { facts, stats } = write(emptyModel());
  expect(facts).toEqual(["0 functions in 0 namespaces · 0 forms · 0 reports · 0 workflows"]);
  expect(stats).toMatchObject({ functions: 0, fields: 0, parserVersion: "1" });
});

test("forms and functions as linter, planner and agent see them", () => {
  const secret = '\tpassword = "hunter2-hunter2";';
  const { facts, stats } = write({
    ...emptyModel(),
    header: { displayName: "Shop", timeZone: "Europe/Berlin" },
    forms: [
      {
        linkName: "Orders",
        displayName: "Orders",
        stateless: false,
        actions: { onAdd: [], onEdit: [] },
        extra: {},
        fields: [
          // A field of this name takes the place of the implied one.
          field("id", { displayName: " " }),
          field("Address", {
            type: "address",
            dataType: "map",
            subfields: [field("City", { displayName: "Town", mandatory: true })],
          }),
          field("Customer", {
            type: "picklist",
            dataType: "record_id",
            initialValue: "1",
            lookup: { form: "Customers", multi: false, displayFormat: "Name" },
          }),
        ],
      },
    ],
    functions: [
      fn("b", "\tthisapp.Shop.pay();", "\tthisapp.Shop.pay();", secret, secret),
      fn("a", "\tthisapp.Shop.pay();", "\tthisapp.gone();"),
      fn("Shop.pay", "\tnew = insert into Orders", "\t[", "\t\tCustomer = 1", "\t];"),
    ],
    schedules: [{ linkName: "Nightly", start: "now", status: "inactive", actions: [] }],
  });

  // `b` calls `Shop.pay` twice but is one caller; with `a` that makes two. Its four lines and the
  // three around them give seven. Nothing calls `a` or `b`, and the only schedule is inactive and
  // has no actions, so none of the three functions is reached.
  expect(facts).toEqual([
    "3 functions in 1 namespace · 1 form · 0 reports · 0 workflows",
    "Largest namespace: Shop (1 function)",
    "Most called: Shop.pay (2 callers)",
    "Biggest function: b (7 lines)",
    "1 function contains hard-coded credentials — Torvel will never send them to a model",
    "2 functions nothing in the app calls (API, manual or dead code)",
    "3 functions no enabled entry point reaches",
  ]);
  // The four fields are `id`, `Address`, its subfield `City` and `Customer`. The same credential
  // on two lines counts twice.
  expect(stats).toMatchObject({ functions: 3, namespaces: 1, fields: 4, secretsFound: 2 });

  const { forms, schedules } = getMeta(db, "liveFacts") as LiveFacts;
  // A blank display name is dropped, as for `id`, while a missing one gives way to the link name,
  // as for `Address`. Subfields stand beside their parent under a dotted name.
  expect(forms["Orders"]).toEqual({
    id: { type: "text", mandatory: false, unique: false },
    Address: { type: "address", mandatory: false, unique: false, displayName: "Address" },
    "Address.City": { type: "text", mandatory: true, unique: false, displayName: "Town" },
    Customer: {
      type: "picklist",
      mandatory: false,
      unique: false,
      displayName: "Customer",
      defaultValue: "1",
      lookup: { form: "Customers", displayField: "Name" },
    },
  });
  expect(schedules).toEqual({ Nightly: { scriptHash: null, active: false, scriptCount: 0 } });

  const schema = getMeta(db, "lintSchema") as { forms: Record<string, { fields: object }> };
  // `id` comes once, from the form itself, and the other implied fields follow. The subfield
  // `City` isn't listed here.
  expect(Object.keys(schema.forms["Orders"]!.fields)).toEqual([
    "id",
    "Address",
    "Customer",
    "Added_Time",
    "Modified_Time",
    "Added_User",
    "Modified_User",
    "Added_User_IP_Address",
    "Modified_User_IP_Address",
  ]);
  // Functions without a namespace are gathered under `_global`.
  expect((getMeta(db, "appIndex") as AppIndex).namespaces).toEqual([
    { name: "Shop", functionCount: 1, functions: ["pay"] },
    { name: "_global", functionCount: 2, functions: ["a", "b"] },
  ]);

  const edges = db.prepare(
    "SELECT dst_qname, kind, line, arg_count FROM edges WHERE src_qname = ?",
  );
  // A call to a function that doesn't exist still leaves an edge, here to `fn:gone`.
  expect(edges.raw().all("fn:a")).toEqual([
    ["fn:Shop.pay", "calls", 3, 0],
    ["fn:gone", "calls", 4, 0],
  ]);
  const [body] = db.prepare("SELECT body FROM code_fts WHERE qname = 'fn:b'").pluck().all();
  // The eight hex digits are the start of the keyed digest that `indexPlaceholder` takes of the
  // value.
  expect(body).toMatch(/password = "TORVEL_SECRET_[0-9a-f]{8}";/);
  expect(body).not.toContain("hunter2");
});

test("names of code that people only try out", () => {
  const scratch = ["asdfgh", "qwerty", "test_123456", "torvel_scratch_x", "newFunction2"];
  // Each is a near miss: `qwertyuiop` has four different vowels where one is allowed, `Asdfgh` has
  // a capital, and `test_12` has fewer than six digits.
  const real = ["qwertyuiop", "Asdfgh", "test_12", "submitOrder"];
  expect(scratch.filter((name) => !isScratchName(null, name))).toEqual([]);
  expect(real.filter((name) => isScratchName(null, name))).toEqual([]);
  expect(isScratchName("Test", "submitOrder")).toBe(true);
});

test("components are found again, whatever their names", () => {
  // These names try the mapping to file paths: steps out of the folder, a device name of Windows,
  // a slash, names that differ only in case or in one replaced character, quotes, and 300 letters
  // where common file systems take 255.
  const names = [
    "../../x",
    "con",
    "a/b",
    "a_b",
    "A_B",
    'say "hi"',
    "n".repeat(300),
    "Global.x",
    "x",
  ];
  // The number makes each text unique, so a search for it may hit only one function.
  const functions = names.map((name, i) => ({ ...fn("f", `\tinfo "text ${i} of many";`), name }));
  const model: AppModel = {
    ...emptyModel(),
    functions: functions.map((item, i) => {
      // `Global.x` becomes a name within a namespace, next to a plain `x` that has none. The other
      // names stay whole, dots included.
      const [namespace, name] = names[i] === "Global.x" ? ["Global", "x"] : [null, item.name];
      return { ...item, namespace, name, qname: names[i]! };
    }),
    pages: ["s.1", "s.2"].map((id) => ({
      linkName: `Page_${id.at(-1)}`,
      params: [],
      zml: "",
      snippets: [{ id, kind: "html", code: `<p>snippet ${id}</p>` }],
      embeddedReports: [],
    })),
  };
  write(model);
  // The index write stores paths but no files, so the mirror is put on disk here for the hits to
  // be read back.
  writeMirrorTree(join(folder, "mirror"), renderMirrorFiles(model), new Map());
  const find = db.prepare("SELECT qname, path FROM code_fts WHERE code_fts MATCH ?");
  const found = (text: string) => find.all(`"${text}"`) as { qname: string; path: string }[];
  for (const [i, name] of names.entries()) {
    const [hit, ...others] = found(`text ${i} of many`);
    // No second hit may appear, or two components would share a text.
    expect([hit?.qname, others]).toEqual([`fn:${name}`, []]);
    expect(readFileSync(join(folder, hit!.path), "utf8")).toContain(`text ${i} of many`);
  }
  expect(found("snippet s.2")).toMatchObject([{ qname: "snippet:Page_2/s.2" }]);
  // Apart from the index's own files only the mirror folder may be there: no name has led a file
  // out of it.
  expect(readdirSync(folder).filter((name) => !name.startsWith("index"))).toEqual(["mirror"]);
});
