import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { ACME_MODEL, ACME_OPS_APP } from "../demo/sample-application.ts";
import { writeDs } from "../ds/write-document.ts";
import { openIndexForRead } from "../index/schema.ts";
import { defaultCoreDeps } from "../jobs/core-deps.ts";
import type { AppModel } from "../model/app-model.ts";
import { runPullPipeline } from "./pull.ts";
import type { PullPipelineInput } from "./pull-records.ts";

let root = "";
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "torvel-pull-"));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function inputFor(folder: string, text: string): PullPipelineInput {
  return {
    source: { text },
    app: ACME_OPS_APP,
    workspaceId: "ws_1",
    mirrorDir: join(folder, "mirror"),
    indexDbPath: join(folder, ".torvel", "index.sqlite"),
    prevSha256: null,
    strict: true,
    placeholderKey: "5e".repeat(32),
  };
}

const silent = { progress: () => {} };

function pull(text: string, more: Partial<PullPipelineInput> = {}, folder = root) {
  return runPullPipeline({ ...inputFor(folder, text), ...more }, silent, defaultCoreDeps);
}

/** All that the index says, without row numbers and the times of its writes. */
function contentOf(folder: string): Record<string, unknown[]> {
  const db = openIndexForRead(join(folder, ".torvel", "index.sqlite"));
  const tables = {
    components: `SELECT qname, kind, name, namespace, parent_qname, display_name, path, start_line,
      end_line, ds_line, signature, return_type, params_json, data_type, attrs_json, loc, tokens_est,
      content_hash, raw_hash, flags, ord, name_lc, qname_lc, hidden, fp
      FROM components WHERE deleted_at IS NULL ORDER BY ord`,
    edges: "SELECT * FROM edges ORDER BY 1, 2, 3, 4",
    code: `SELECT files.path, files.qname, sha1, body FROM files
      LEFT JOIN code_fts ON code_fts.rowid = files.id ORDER BY 1`,
    texts: "SELECT path FROM code_fts ORDER BY 1",
    names: `SELECT names_fts.qname, names_fts.name, names_fts.display_name FROM names_fts
      JOIN components ON id = names_fts.rowid ORDER BY 1`,
    lints: "SELECT * FROM lints ORDER BY 1, 2, 3, 4",
    secrets: "SELECT * FROM secrets ORDER BY 1, 2, 3",
    reach: "SELECT * FROM reach ORDER BY 1",
    meta: `SELECT key, value FROM meta WHERE key IN
      ('lintSchema', 'liveFacts', 'refGaps', 'entryPoints', 'reach', 'header') ORDER BY 1`,
  };
  const content = Object.fromEntries(
    Object.entries(tables).map(([name, sql]) => [name, db.prepare(sql).raw().all()]),
  );
  db.close();
  return content;
}

/** A corner of the sample application, with something of every kind. */
const SMALL: AppModel = (() => {
  const forms = new Set(["Orders", "Customers", "Inventory"]);
  const ofForms = <T extends { form?: string }>(items: T[]) =>
    items.filter(({ form }) => form === undefined || forms.has(form));
  const model = structuredClone(ACME_MODEL);
  return {
    ...model,
    forms: model.forms.filter(({ linkName }) => forms.has(linkName)),
    reports: ofForms(model.reports),
    workflows: ofForms(model.workflows),
    schedules: ofForms(model.schedules),
    functions: model.functions.filter(({ qname }) =>
      /^(?:Orders|Audit|Integrations)\./.test(qname),
    ),
  };
})();

function edited(edit: (model: AppModel) => void, from: AppModel = SMALL): AppModel {
  const model = structuredClone(from);
  edit(model);
  return model;
}

function functionNamed(model: AppModel, qname: string) {
  const fn = model.functions.find((item) => item.qname === qname);
  if (!fn) throw new Error(`no function ${qname}`);
  return fn;
}

function newFunction(model: AppModel, code: string): void {
  const [, qname = ""] = /^\S+ ([\w.]+)\(/.exec(code) ?? [];
  const [namespace = null, name = qname] = qname.includes(".") ? qname.split(".") : [];
  const first = structuredClone(model.functions[0]!);
  model.functions.unshift({
    ...first,
    qname,
    namespace,
    name,
    code,
    signature: code.split("\n")[0]!,
  });
}

const EDITS: Record<string, (model: AppModel) => void> = {
  "a body calls a function that isn't there": (model) => {
    const fn = functionNamed(model, "Audit.Log");
    fn.code = fn.code.replace("\n{\n", '\n{\n\tthisapp.Later.Comes("x");\n');
  },
  "the function comes": (model) =>
    newFunction(model, "void Later.comes(string a)\n{\n\tinfo a;\n}"),
  "its parameters change": (model) => {
    const fn = functionNamed(model, "Later.comes");
    fn.code = fn.code.replace("string a", "string a, int b");
    fn.signature = fn.code.split("\n")[0]!;
  },
  "a field becomes mandatory": (model) => {
    const form = model.forms.find(({ linkName }) => linkName === "Orders")!;
    for (const field of form.fields) if (!field.mandatory) field.mandatory = true;
  },
  "a form loses a field": (model) => {
    model.forms.find(({ linkName }) => linkName === "Customers")!.fields.splice(1, 1);
  },
  "a workflow, a report and a function go": (model) => {
    model.workflows.splice(0, 1);
    model.reports.splice(1, 1);
    model.functions.splice(10, 1);
  },
  "names differ in letter case only": (model) => {
    newFunction(model, "void later.Comes(string a)\n{\n\tinfo 1;\n}");
    newFunction(model, "void later.cOmes(string a)\n{\n\tinfo 2;\n}");
  },
  "a form is renamed": (model) => {
    model.forms.find(({ linkName }) => linkName === "Inventory")!.linkName = "Stock";
  },
};

test("edits pulled one after another give what a fresh pull gives", () => {
  let model = SMALL;
  pull(writeDs(model));
  for (const [title, edit] of Object.entries(EDITS)) {
    model = edited(edit, model);
    expect(pull(writeDs(model)).index?.incremental, title).toBe(true);
  }
  pull(writeDs(model), {}, join(root, "fresh"));
  expect(contentOf(root)).toEqual(contentOf(join(root, "fresh")));
}, 20_000);
