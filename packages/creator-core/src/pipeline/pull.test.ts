/*
 * Runs the pull pipeline against a temporary folder, with real files, a real index and real git
 * history, and checks what it leaves behind. An export text is made with `writeDs` from a small
 * model cut out of the sample application, pulled, and then compared through the index's tables,
 * the mirror's files, the returned result or the commit messages. The pipeline tests mostly pull
 * twice or more, because what matters is how a run meets the state that an earlier one left. The
 * last group drives the mirror writer directly, with half-finished writes, links and folders in
 * the way of files.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { ACME_MODEL, ACME_OPS_APP } from "../demo/sample-application.ts";
import { writeDs } from "../ds/write-document.ts";
import { openIndexForRead } from "../index/schema.ts";
import { defaultCoreDeps } from "../jobs/core-deps.ts";
import type { AppModel } from "../model/app-model.ts";
import { commitPaths, headCommit, logPath } from "../history/repository.ts";
import { finishMirrorWrite, listFiles, readTextWithin, writeMirrorTree } from "./mirror-write.ts";
import { runPullPipeline, runPullPipelineJob } from "./pull.ts";
import type { PullPipelineInput } from "./pull-records.ts";

/**
 * Set anew before each test and read by the helpers when they are called, so no test sees another
 * one's index, mirror or commits.
 */
let root = "";
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "torvel-pull-"));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

/**
 * `prevSha256` is null here, so pulling the same text twice does the whole work twice. A test that
 * wants the shortcut has to pass the hash itself.
 */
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

/**
 * `more` is spread last and wins over the defaults. The default for `folder` is evaluated at each
 * call, so it is the current test's `root`.
 */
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
  // `raw()` gives rows as arrays instead of objects. Since `toEqual` compares arrays by position,
  // the queries above sort their rows; otherwise two equal indexes could differ by row order
  // alone.
  const content = Object.fromEntries(
    Object.entries(tables).map(([name, sql]) => [name, db.prepare(sql).raw().all()]),
  );
  db.close();
  return content;
}

/** A corner of the sample application, with something of every kind. */
const SMALL: AppModel = (() => {
  const forms = new Set(["Orders", "Customers", "Inventory"]);
  // Items without a `form` are kept too; dropped are those that belong to a form outside the
  // three.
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

/**
 * Edits a deep copy, so `SMALL`, which the tests share, stays as it was. The edit changes its
 * argument in place and returns nothing.
 */
function edited(edit: (model: AppModel) => void, from: AppModel = SMALL): AppModel {
  const model = structuredClone(from);
  edit(model);
  return model;
}

/**
 * Matches the name exactly, letter case included, and throws so that a misspelt name fails at once
 * instead of leaving an edit without effect.
 */
function functionNamed(model: AppModel, qname: string) {
  const fn = model.functions.find((item) => item.qname === qname);
  if (!fn) throw new Error(`no function ${qname}`);
  return fn;
}

/**
 * Takes the name from the first line of the code: `void Later.comes(string a)` gives the namespace
 * `Later` and the name `comes`; without a dot the namespace is null. The other properties are
 * copied from the first function. If there is none, the clone is undefined, the spread adds
 * nothing, and the record has just the properties set here. The function goes to the front of the
 * list.
 */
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

/**
 * The order counts, as each edit gets the model that the ones before it left: `its parameters
 * change` needs the function that `the function comes` added, and `a first function comes` needs
 * the list that was emptied just before it.
 */
const EDITS: Record<string, (model: AppModel) => void> = {
  "a body calls a function that isn't there": (model) => {
    // The call says `Later.Comes`, while the function added by the next edit is `Later.comes`, so
    // the two differ in letter case.
    const fn = functionNamed(model, "Audit.Log");
    fn.code = fn.code.replace("\n{\n", '\n{\n\tthisapp.Later.Comes("x");\n');
  },
  "the function comes": (model) =>
    newFunction(model, "void Later.comes(string a)\n{\n\tinfo a;\n}"),
  "its parameters change": (model) => {
    // The signature is held apart from the code, so both have to change together. `replace` with a
    // string changes the first match only, which is the parameter list.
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
    // `splice` past the end removes nothing and doesn't complain: the model needs at least eleven
    // functions here for one of them to go.
    model.workflows.splice(0, 1);
    model.reports.splice(1, 1);
    model.functions.splice(10, 1);
  },
  "names differ in letter case only": (model) => {
    // With `Later.comes` from before, three functions now share a name but for letter case. As
    // each goes to the front, the order is `later.cOmes`, `later.Comes`, `Later.comes`.
    newFunction(model, "void later.Comes(string a)\n{\n\tinfo 1;\n}");
    newFunction(model, "void later.cOmes(string a)\n{\n\tinfo 2;\n}");
  },
  "of names that differ in letter case only, another comes first": (model) => {
    // After the reversal `Later.comes` precedes the other two, so a choice that depends on which
    // comes first has to be made again.
    model.functions.reverse();
  },
  "a workflow calls what is nowhere, and no function is left": (model) => {
    const script = model.workflows[0]!.events[0]!.actions.find(({ kind }) => kind === "script")!;
    script.code = "thisapp.Now.here();";
    script.raw = "";
    model.functions = [];
  },
  "a first function comes": (model) => newFunction(model, "void later.Comes(string a)\n{\n}"),
  "a form is renamed": (model) => {
    // Only the form's own link name changes. Reports, workflows and schedules that name
    // `Inventory` still do so, and their references now lead nowhere.
    model.forms.find(({ linkName }) => linkName === "Inventory")!.linkName = "Stock";
  },
};

// The index under `root` goes through all edits, the one under `fresh` sees just the final model.
// Whatever an incremental write forgets to update or remove shows as a difference between them.
test("edits pulled one after another give what a fresh pull gives", () => {
  let model = SMALL;
  pull(writeDs(model));
  for (const [title, edit] of Object.entries(EDITS)) {
    model = edited(edit, model);
    // Without this check the test could pass for the wrong reason: if the runs fell back to full
    // writes, the comparison below would say nothing about incremental ones. The title names the
    // edit that failed.
    expect(pull(writeDs(model)).index?.incremental, title).toBe(true);
  }
  pull(writeDs(model), {}, join(root, "fresh"));
  expect(contentOf(root)).toEqual(contentOf(join(root, "fresh")));
}, 20_000);

const text = writeDs(SMALL);
const LOG = "mirror/functions/Audit/Log.deluge";
const inRoot = (path: string) => readFileSync(join(root, path), "utf8");

// The second text has a byte order mark in front and must still count as the same export.
test("an equal export is not even parsed, unless something has to be verified", () => {
  const first = pull(text);
  expect(JSON.parse(inRoot(".torvel/model.json"))).toMatchObject({ header: SMALL.header });
  const seen: string[] = [];
  const again = runPullPipeline(
    { ...inputFor(root, `\ufeff${text}`), prevSha256: first.dsSha256 },
    { progress: (_, label) => seen.push(label) },
    defaultCoreDeps,
  );
  // A run that parses reports `phase:parsing` first, so this single label proves that the run
  // ended before that.
  expect(seen).toEqual(["No changes since the last sync"]);
  expect(again).toMatchObject({ unchanged: true, stats: first.stats, changedPaths: [] });

  const log = functionNamed(SMALL, "Audit.Log");
  const spec = (qname: string) => ({ method: "function_hash" as const, qname });
  // Requests force the parse, since they are answered from the model, but the result still says
  // `unchanged`. The four give one outcome each, in order: the right hash under a name in other
  // letter case, a wrong hash, a function that isn't there, and a form, for which no hash can be
  // compared.
  const { unchanged, verification } = pull(text, {
    prevSha256: first.dsSha256,
    verify: [
      { spec: spec("audit.log"), expectedHash: defaultCoreDeps.canonicalHash(log.code) },
      { spec: spec("Audit.Log"), expectedHash: "0" },
      { spec: spec("Audit.Gone"), expectedHash: "0" },
      { spec: { method: "form_exists", form: "Orders" } },
    ],
  });
  expect(unchanged).toBe(true);
  expect(verification?.map(({ outcome }) => outcome)).toEqual([
    "match",
    "mismatch",
    "missing",
    "unverifiable",
  ]);
});

// Half of the text fails the self-checks, and `strict` turns that into an error. `cut` is a
// function because each `expect` runs it anew: once for the message, once for the code.
test("a cut export changes nothing", () => {
  pull(text);
  const before = contentOf(root);
  const cut = () => pull(text.slice(0, text.length / 2));
  expect(cut).toThrow(/^The export failed \d+ parser self-checks?; the mirror was not changed$/);
  expect(cut).toThrow(expect.objectContaining({ code: "parse_failed" }));
  expect(contentOf(root)).toEqual(before);
});

test("a damaged index is written anew", () => {
  pull(text);
  const path = join(root, ".torvel", "index.sqlite");
  // Bytes from 4096 to the end are overwritten. The first attempt fails on reading, the index is
  // discarded, and the second attempt has to give the full count of functions.
  const bytes = readFileSync(path);
  // The header stays sound: the damage shows only when the rows are read.
  bytes.fill(0x5a, 4096);
  writeFileSync(path, bytes);
  expect(pull(text).stats.functions).toBe(SMALL.functions.length);
});

// The same text is pulled without its hash on purpose: the shortcut for an equal export looks only
// at whether the mirror folder exists, not at the files in it.
test("edits outside Torvel are undone and told", () => {
  pull(text);
  writeFileSync(join(root, LOG), "mine");
  writeFileSync(join(root, "mirror", "added.txt"), "mine");
  writeFileSync(join(root, "mirror", "a.0123456789ab.torvel-tmp"), "left behind");
  const { changedPaths, facts, diagnostics } = pull(text);
  // Two of the three files count as edits, the changed one and the added one. The leftover
  // temporary file is not reported.
  expect(changedPaths).toEqual(["mirror/added.txt", LOG]);
  expect(facts.at(-1)).toBe("2 mirror files edited outside Torvel were restored from Creator");
  expect(diagnostics.messages).toContain("external edits overwritten: 2");
  expect(readdirSync(join(root, "mirror"))).not.toContain("added.txt");
});

// `older` decides. If the export holds a text that was seen before the latest, the export is
// behind and the latest stays. If it holds a text that was not seen, somebody changed the function
// since, and the export wins.
test("what was read from Creator meanwhile stays, unless the export is newer still", () => {
  const exported = functionNamed(SMALL, "Audit.Log");
  const latest = { ...exported, code: exported.code.replace("{", '{\n\tinfo "latest";') };
  const keep = (older: string) => ({
    functions: [{ qname: "audit.log", latest, older: [older] }],
    workflows: [],
    schedules: [],
    pages: [],
  });
  pull(text, { keep: keep(exported.code) });
  expect(inRoot(LOG)).toContain('info "latest"');
  pull(text, { keep: keep("void Audit.Log()\n{\n}") });
  expect(inRoot(LOG)).not.toContain('info "latest"');
});

// The newer text is pulled once as an export to learn what the index should hold for it. Then the
// older export is pulled with `preserveMirror`: the file must stay, and the index must take its
// code from the file, not from the export.
test("an index built from an older export takes the newer files as they are", () => {
  pull(text);
  const newer = inRoot(LOG).replace("{", '{\n\tinfo "saved since";');
  const newExport = edited((model) => {
    functionNamed(model, "Audit.Log").code = newer.trimEnd();
  });
  pull(writeDs(newExport));
  const expected = contentOf(root)["code"];
  const { changedPaths } = pull(text, { preserveMirror: true });
  expect(changedPaths).toEqual([]);
  expect(inRoot(LOG)).toBe(newer);
  expect(contentOf(root)["code"]).toEqual(expected);
});

describe("history", () => {
  // Unlike `pull`, this goes through the job and so commits. `more` comes after `git` and could
  // replace it.
  const job = (export_: string, more: Partial<PullPipelineInput> = {}, stageAll = false) =>
    runPullPipelineJob(
      {
        ...inputFor(root, export_),
        git: { repoDir: root, mode: "full", stageAll },
        ...more,
      },
      silent,
      defaultCoreDeps,
    );

  test("each pull that changes the mirror is one commit", async () => {
    const { dsSha256 } = await job(text);
    const first = await headCommit(root);
    // The hash makes this run take the shortcut: no path has changed, so no commit is made and the
    // head stays.
    await job(text, { prevSha256: dsSha256 });
    expect(await headCommit(root)).toBe(first);

    // Somebody else commits to the mirror: what Creator says comes back.
    writeFileSync(join(root, LOG), "mine");
    await commitPaths(root, [LOG], "Mine");
    // The hash is the same as before, yet the run must not take the shortcut: the mirror's last
    // commit is no longer the recorded one.
    const { unchanged } = await job(text, { prevSha256: dsSha256 });
    expect(unchanged).toBe(false);
    const messages = (await logPath(root, LOG)).map(({ message }) => message);
    // The newest message comes first. The restoring commit says `re-rendered` because the
    // application itself didn't change, only its files.
    expect(messages).toEqual([
      expect.stringMatching(/^Pull [\d-]{10} \d\d:\d\d \(re-rendered\)$/),
      "Mine",
      expect.stringMatching(/^Pull .+ \(Δ \+\d+ functions, \+3 forms, .+\)$/),
    ]);
  });

  test("after a run that was cut off, the next one commits and tells what changed", async () => {
    await job(text);
    const model = edited(({ workflows }) => {
      for (const { actions } of workflows[0]!.events) actions[0]!.code += "\ninfo 1;";
      for (const { actions } of workflows[0]!.events) actions[0]!.raw = "";
    });
    // The mirror is written, then the worker dies.
    writeMirrorTree(
      join(root, "mirror"),
      defaultCoreDeps.renderMirrorFiles(defaultCoreDeps.parseDs(writeDs(model)).model),
      new Map(),
    );
    // The last argument is `stageAll`. With it, the index write isn't limited to the paths this
    // run changed, and the commit also takes files that already differed from the last one.
    // Without it, the workflow's change would be missed in both.
    const { modified } = await job(writeDs(model), {}, true);
    expect(modified).toEqual([`wf:${SMALL.workflows[0]!.linkName}`]);
    const messages = (await logPath(root, "mirror")).map(({ message }) => message);
    expect(messages[0]).toContain("(Δ ~1 workflows)");
  });
});

describe("the mirror folder", () => {
  // The empty map means that no hashes are recorded for the files already there.
  const write = (files: Record<string, string>) =>
    writeMirrorTree(join(root, "mirror"), files, new Map());
  const texts = () =>
    Object.fromEntries(
      listFiles(join(root, "mirror")).map((path) => [path, inRoot(`mirror/${path}`)]),
    );
  // Together these cover a file that stays (`a/one`), one that goes (`a/two`), one that changes
  // (`b/three`), and two that come, one of them in nested folders.
  const old = { "a/one": "1", "a/two": "2", "b/three": "3" };
  const next = { "a/one": "1", "A2/two": "22", "b/three": "33", "c/d/four": "4" };

  test("a write that is cut off leaves the old mirror or the new one", () => {
    write(old);
    // The pending folder has no `change.json` yet, so the preparation wasn't complete: it is
    // dropped and the old mirror stands.
    const aside = join(root, "mirror", ".pending");
    mkdirSync(aside);
    writeFileSync(join(aside, "0"), "22");
    finishMirrorWrite(join(root, "mirror"));
    expect(texts()).toEqual(old);

    // All is prepared, and a part of it was carried out.
    mkdirSync(aside);
    // A prepared text is named by its position in `writes`: `0` for `A2/two`, `2` for `c/d/four`.
    // `1` is absent because `b/three` has already been moved into place, which finishing must
    // accept.
    const writes = ["A2/two", "b/three", "c/d/four"];
    for (const [i, path] of writes.entries()) {
      if (path !== "b/three")
        writeFileSync(join(aside, String(i)), next[path as keyof typeof next]);
    }
    writeFileSync(join(root, "mirror/b/three"), "33");
    writeFileSync(join(aside, "change.json"), JSON.stringify({ writes, deletes: ["a/two"] }));
    finishMirrorWrite(join(root, "mirror"));
    expect(texts()).toEqual(next);
    expect(existsSync(aside)).toBe(false);
  });

  test("writes only what differs, and clears empty folders away", () => {
    write(old);
    // Three are written and `a/two` is deleted; `a/one` is equal and left alone. Capitals sort
    // before small letters, so `A2` precedes `a`.
    expect(write(next)).toMatchObject({
      changedPaths: ["mirror/A2/two", "mirror/a/two", "mirror/b/three", "mirror/c/d/four"],
      written: 3,
      deleted: 1,
    });
    write({ "b/three": "33" });
    expect(readdirSync(join(root, "mirror"))).toEqual(["b"]);

    // Somebody puts a folder in a file's place, and a system its own files into it.
    mkdirSync(join(root, "mirror", "a"));
    // `a/one` has to become a file again, though a folder that isn't empty stands there.
    mkdirSync(join(root, "mirror", "a", "one"));
    writeFileSync(join(root, "mirror", "a", "one", ".DS_Store"), "");
    write(old);
    expect(texts()).toEqual(old);
  });

  // The link at `mirror/a` has to give way to a real folder, or `a/one` would be written to
  // `outside`.
  test.skipIf(process.platform === "win32")("a link leads nothing out of it", () => {
    mkdirSync(join(root, "mirror"));
    mkdirSync(join(root, "outside"));
    symlinkSync(join(root, "outside"), join(root, "mirror", "a"));
    write(old);
    expect(readdirSync(join(root, "outside"))).toEqual([]);
    expect(texts()).toEqual(old);

    // Now the mirror folder itself is a link. Writing an empty mirror would delete the three files
    // if it followed the link.
    renameSync(join(root, "mirror"), join(root, "elsewhere"));
    symlinkSync(join(root, "elsewhere"), join(root, "mirror"));
    write({});
    expect(listFiles(join(root, "elsewhere"))).toEqual(Object.keys(old));
  });

  test.skipIf(process.platform === "win32")(
    "a change that came with the folder stays in it",
    () => {
      write(old);
      writeFileSync(join(root, "mine"), "mine");
      symlinkSync(root, join(root, "mirror", "link"));
      expect(readTextWithin(join(root, "mirror"), "link/mine")).toBeNull();
      const aside = join(root, "mirror", ".pending");
      // One path climbs out of the folder, one leaves through a link, and the last value isn't a
      // list at all. `mkdirSync` fails if the folder exists, so each round also proves that the
      // refused change was cleared away.
      for (const deletes of [["../mine"], ["link/mine"], "mine"]) {
        mkdirSync(aside);
        writeFileSync(join(aside, "change.json"), JSON.stringify({ writes: [], deletes }));
        finishMirrorWrite(join(root, "mirror"));
        expect(inRoot("mine")).toBe("mine");
      }
      // A link to nowhere stands where the pending folder belongs; the write has to get past it.
      symlinkSync("nowhere", aside);
      write(next);
      expect(texts()).toEqual(next);
    },
  );
});
