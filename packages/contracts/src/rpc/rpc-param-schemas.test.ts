/*
 * Runs sample calls through the merged schemas and looks at what `checkRecord` reports: the
 * cleaned value, or problems that each have a path and a message. Three tables cover calls that
 * pass, calls refused at a given path and calls refused for a given reason. Single tests then
 * cover keys chosen by users, defaults and the form of repository names.
 */
import { expect, test } from "vitest";
import { checkRecord } from "../check-record.ts";
import { rpcParamSchemas, type RpcMethod } from "./rpc-param-schemas.ts";
import { githubRepoRef } from "./shared/github-names.ts";

const check = (method: RpcMethod, params?: unknown) => checkRecord(rpcParamSchemas[method], params);
const message = { threadId: "t", text: "" };
const workspaceId = "ws";
/**
 * A complete reference. The refused case below changes nothing but `dc`, so that field alone can
 * be at fault.
 */
const app = { dc: "eu", owner: "jane", app: "crm" };

// These calls sit at the edge of what is allowed: a null model, a loopback address in IPv6 form, a
// file source that knows only part of its app, an empty list of targets, and a null inside a
// sequence.
test.each<[RpcMethod, unknown]>([
  ["app.getState", undefined],
  ["app.pickFolder", {}],
  ["app.shellNotice", undefined],
  ["demo.ensureWorkspace", undefined],
  ["providers.setKey", { provider: "local", key: "", baseUrl: "http://[::1]:11434/v1" }],
  ["threads.setModel", { threadId: "t", model: null }],
  ["threads.send", { ...message, mentions: [{ type: "special", name: "selection" }] }],
  ["workspaces.create", { source: { kind: "ds-file", path: "a.ds", app: { app: "crm" } } }],
  ["diagnostics.setEnabled", { enabled: false }],
  ["creatorView.navigate", { url: "torvel-demo://app/demo/orders" }],
  ["zoho.readProbe", { workspaceId, candidates: ["a"], targets: [] }],
  ["mirror.getComponent", { workspaceId, ref: { kind: "page_snippet", name: "s", parent: "p" } }],
  ["test.setRpcFixtures", { fixtures: { "app.getState": { sequence: [1, null] } } }],
])("%s takes %j", (method, params) => {
  expect(check(method, params)).toMatchObject({ ok: true });
});

// The last column is the dotted path of the first problem, with list positions counted from 0, as
// in `mentions.0.path`. The last row has both `error` and `result`: `error` is looked for first,
// so its missing `code` is what gets reported.
test.each<[RpcMethod, unknown, string]>([
  ["app.getState", {}, ""],
  ["app.getState", null, ""],
  ["app.pickFolder", undefined, ""],
  ["app.pickFolder", [], ""],
  ["threads.setModel", { threadId: "t" }, "model"],
  [
    "threads.setModel",
    { threadId: "t", model: { provider: "mock", modelId: "" } },
    "model.modelId",
  ],
  ["threads.send", { ...message, mentions: [{ type: "file", path: "" }] }, "mentions.0.path"],
  ["workspaces.create", { source: { kind: "live", app } }, "source.accountId"],
  [
    "workspaces.create",
    { source: { kind: "live", accountId: "a", app: { ...app, dc: "demo" } } },
    "source.app.dc",
  ],
  ["mirror.getComponent", { workspaceId, ref: { kind: "gate", name: "g" } }, "ref.kind"],
  ["diagnostics.setEnabled", { enabled: true, previewId: "dp_0123456789" }, "confirmed"],
  [
    "test.setRpcFixtures",
    { fixtures: { "a.b": { error: {}, result: 1 } } },
    "fixtures.a.b.error.code",
  ],
])("%s refuses %j", (method, params, path) => {
  const checked = check(method, params);
  // A call that is wrongly accepted gives undefined here, which equals no expected path, so the
  // test fails.
  expect(checked.ok ? undefined : checked.problems[0]?.path).toBe(path);
});

const LOOPBACK_ONLY = "baseUrl is only allowed for the local provider and must be a loopback URL";
const ZOHO_ONLY = "Only https Zoho URLs (or torvel-demo:) are allowed";
// Two conditions must hold for `baseUrl`. The first key case has a loopback address but another
// provider; the second has the local provider, but a host that merely begins with `localhost`.
test.each<[RpcMethod, unknown, string]>([
  ["threads.list", { chatsOnly: true }, "workspaceId or featureId is required"],
  ["providers.setKey", { provider: "openai", key: "", baseUrl: "http://localhost" }, LOOPBACK_ONLY],
  [
    "providers.setKey",
    { provider: "local", key: "", baseUrl: "http://localhost.example/" },
    LOOPBACK_ONLY,
  ],
  ["creatorView.navigate", { url: "http://creator.zoho.com/" }, ZOHO_ONLY],
])("%s says why it refuses %j", (method, params, reason) => {
  // `toMatchObject` compares the length of arrays too, so the call must have exactly one problem.
  expect(check(method, params)).toMatchObject({ ok: false, problems: [{ message: reason }] });
});

test("no name that a user chose is lost on the way", () => {
  // `JSON.parse` makes `__proto__` a key of the object's own. In an object literal it would set
  // the prototype instead, and the test would miss the case.
  const odd: object = JSON.parse('{ "constructor": "1", "__proto__": "2", "prototype": "3" }');
  for (const params of [{ patch: odd }, { workspaceId, qname: "f", args: odd }]) {
    const checked = check("patch" in params ? "settings.update" : "zoho.prepareRun", params);
    // Comparing the text makes the order of the keys count as well.
    expect(JSON.stringify(checked)).toBe(JSON.stringify({ ok: true, value: params }));
  }
});

test("a map's problems are named by its keys", () => {
  // Both entries are wrong: the first name has 201 units where 200 are allowed, and 5 is not text.
  // Both must be reported, in the order of the keys.
  const args = { ["n".repeat(201)]: "", total: 5 };
  const checked = check("zoho.prepareRun", { workspaceId, qname: "f", args });
  expect(checked.ok ? [] : checked.problems.map((problem) => problem.path)).toEqual(
    Object.keys(args).map((name) => `args.${name}`),
  );
});

test("a handler gets the defaults, and nothing it didn't ask for", () => {
  expect(check("threads.send", { ...message, urgent: true })).toEqual({
    ok: true,
    value: { ...message, mentions: [], attachments: [], delivery: "send" },
  });
});

// An owner has at most 39 characters, so 40 are refused. `...git` is `..` followed by `.git`,
// which the lookahead rejects; in `.github` the dot is followed by more of the name, so it passes.
test.each([
  ["jane/crm", true],
  ["https://github.com/jane/crm.git/", true],
  [`${"a".repeat(40)}/crm`, false],
  ["https://elsewhere.example/jane/crm", false],
  ["-jane/crm", false],
  ["jane/...git", false],
  ["jane/.github", true],
])("%s names a repository: %s", (text, expected) => {
  expect(checkRecord(githubRepoRef, text).ok).toBe(expected);
});
