/** A main process in one file: it answers the window's reads from the sample application's model. */
import type { AppState } from "@torvel/contracts/app-state";
import type { ComponentDetail } from "@torvel/contracts/mirror/component-detail";
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import type { IndexStats } from "@torvel/contracts/mirror/index-stats";
import type { SearchHit } from "@torvel/contracts/mirror/search-results";
import { torvelDefaults, type Settings } from "@torvel/contracts/settings/settings-schema";
import type { Workspace } from "@torvel/contracts/workspaces/workspace-record";
import {
  type ComponentRef,
  parseQname,
  qnameOf,
} from "@torvel/creator-core/components/qualified-names";
import { lintDeluge } from "@torvel/creator-core/deluge/lint/engine";
import { ACME_MODEL, ACME_OPS_APP } from "@torvel/creator-core/demo/sample-application";
import { displayNameOf } from "../src/creator/kinds.ts";
import { failure, type FakeBridge, type Fixtures } from "../src/rpc/fake-bridge.ts";

/**
 * Without `workspace` the window starts with an empty list, no active id and demo mode off.
 * `appearance` needs to name only the fields that differ from the defaults.
 */
export interface SampleOptions {
  onboarded: boolean;
  workspace: boolean;
  moreFunctions: number;
  appearance: Partial<Settings["appearance"]>;
}

/**
 * Counted back from the moment of the call, so the sample's ages look the same whenever the page
 * is opened.
 */
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

export function sampleFixtures(options: SampleOptions): Fixtures {
  const workspace = sampleWorkspace();
  let workspaces = options.workspace ? [workspace] : [];
  let settings = torvelDefaults();
  // Merged within the section, so appearance fields that the options leave out keep their
  // defaults.
  settings = { ...settings, appearance: { ...settings.appearance, ...options.appearance } };
  let state = sampleState(options);
  // The bridge is looked up at each emit, not once here, because `main.ts` builds the fixtures
  // first and installs the bridge with them afterwards.
  const emit: FakeBridge["emit"] = (topic, payload) =>
    (window.torvel as FakeBridge).emit(topic, payload);
  // The variable is replaced before the event goes out, so a listener that asks for the state
  // again gets the new one. The caller's answer and the event carry the same object.
  const setState = (change: Partial<AppState>) => {
    state = { ...state, ...change };
    emit("app.state", state);
    return state;
  };
  // Keeps the same order as `setState`: store, emit, then return the stored object.
  const setSettings = (next: Settings) => {
    settings = next;
    emit("settings.changed", settings);
    return settings;
  };
  // Built once and shared by every `mirror.tree` answer, so a tree with thousands of added
  // functions isn't generated again on each read.
  const tree = sampleTree(options.moreFunctions);
  // Only the model's own functions: grep and usage lookups go through these and never meet
  // generated ones.
  const functions = ACME_MODEL.functions;

  return {
    "app.getState": () => state,
    "app.shellNotice": null,
    "app.openExternal": () => undefined,
    "app.setOnboardingStep": ({ step }: { step: AppState["onboarding"]["step"] }) =>
      setState({ onboarding: { ...state.onboarding, step } }),
    "app.completeOnboarding": () => setState({ onboarding: { completed: true, step: "done" } }),
    "settings.get": () => settings,
    "settings.update": ({ patch }: { patch: Record<string, object> }) =>
      setSettings(merged(settings, patch)),
    "settings.reset": () => setSettings(torvelDefaults()),
    "tasks.list": [],
    "workspaces.list": () => workspaces,
    "workspaces.setActive": ({ workspaceId }: { workspaceId: string }) =>
      setState({ activeWorkspaceId: workspaceId }),
    "demo.ensureWorkspace": async () => {
      // The call stays pending for 0.8 seconds, during which the list and the state still show the
      // old situation.
      await new Promise((resolve) => setTimeout(resolve, 800));
      // The list is filled and announced before the state names the active id, so that id already
      // has a listed workspace when `app.state` arrives.
      workspaces = [workspace];
      emit("workspaces.changed", workspaces);
      setState({ activeWorkspaceId: workspace.id, demoMode: true });
      return workspace;
    },
    "sync.status": null,
    "mirror.stats": () => workspace.stats,
    "mirror.tree": () => tree,
    "mirror.getComponent": ({ ref }: { ref: ComponentRef }) => detailOf(ref),
    "mirror.search": ({ query, limit = 50 }: { query: string; limit?: number }) =>
      allRefs()
        .filter((ref) => displayNameOf(ref).toLowerCase().includes(query.toLowerCase()))
        .slice(0, limit)
        .map((ref, place): SearchHit => ({
          qname: qnameOf(ref),
          ref,
          title: displayNameOf(ref),
          score: 100 - place,
          flags: [],
        })),
    "mirror.grep": ({ pattern, limit = 200 }: { pattern: string; limit?: number }) =>
      functions
        .flatMap(({ qname, code }) =>
          code.split("\n").map((snippet, at) => ({
            qname: `fn:${qname}`,
            path: `functions/${qname}.dg`,
            line: at + 1,
            snippet,
          })),
        )
        .filter(({ snippet }) => snippet.toLowerCase().includes(pattern.toLowerCase()))
        .slice(0, limit),
    "mirror.whoUses": ({ form }: { form: string }) =>
      functions.flatMap(({ qname, code }) =>
        code.split("\n").flatMap((snippet, at) =>
          new RegExp(`\\b${form}\\s*\\[|into ${form}\\b`).test(snippet)
            ? [
                {
                  qname: `fn:${qname}`,
                  ref: { kind: "function" as const, name: qname },
                  line: at + 1,
                  mode: snippet.includes("insert") ? ("insert" as const) : ("read" as const),
                  snippet: snippet.trim(),
                },
              ]
            : [],
        ),
      ),
    "mirror.callGraph": ({ qname }: { qname: string }) => callGraph(qname.replace(/^fn:/, "")),
    "mirror.lint": [],
    "mirror.history": [],
  };
}

function sampleWorkspace(): Workspace {
  // Taken once and used for both the statistics and the last sync, so the two can't differ by some
  // milliseconds.
  const syncedAt = minutesAgo(4);
  const { functions, forms, reports, pages, workflows, schedules, actions } = ACME_MODEL;
  // Component counts come from the model and follow it when it changes, while the lint and secret
  // counts are fixed. Functions without a namespace add one to the namespace count, as the set
  // holds their missing value once.
  const stats: IndexStats = {
    syncedAt,
    functions: functions.length,
    namespaces: new Set(functions.map((each) => each.namespace)).size,
    forms: forms.length,
    fields: forms.reduce((count, form) => count + form.fields.length, 0),
    reports: reports.length,
    pages: pages.length,
    workflows: workflows.length,
    schedules: schedules.length,
    actions: actions.length,
    lintErrors: 2,
    secretsFound: 1,
    parserVersion: "1",
  };
  return {
    id: "ws_0123456789ab",
    app: ACME_OPS_APP,
    displayName: ACME_MODEL.header.displayName ?? ACME_OPS_APP.app,
    source: { kind: "demo" },
    transport: "fixture",
    environment: "development",
    environmentsEnabled: true,
    environmentsSource: "user",
    featuresFolder: { mode: "inside" },
    rootPath: "/home/me/Torvel/demo",
    createdAt: minutesAgo(90),
    lastSync: { at: syncedAt, runId: "sync_0123456789ab", dsSha256: "0".repeat(64) },
    stats,
    contextFolder: null,
  };
}

/**
 * The active id is read from a newly made sample workspace; this matches the one in the list
 * because the id is a constant. Onboarding counts as either finished or not begun, with no step in
 * between.
 */
function sampleState({ onboarded, workspace }: SampleOptions): AppState {
  return {
    info: {
      name: "Torvel",
      version: "0.1.0",
      platform: "linux",
      shellVersion: "n/a",
      engineVersion: "n/a",
      runtimeVersion: "24",
      isE2E: false,
    },
    flags: { packaged: false, e2e: false, mockLlm: false } as AppState["flags"],
    onboarding: { completed: onboarded, step: onboarded ? "done" : "welcome" },
    activeWorkspaceId: workspace ? sampleWorkspace().id : null,
    demoMode: workspace,
    degraded: [],
    update: null,
  };
}

/**
 * Works on copies, one section at a time, and leaves sections that the patch doesn't name as they
 * are. The merge is one level deep: an object inside a section is replaced whole.
 */
function merged(settings: Settings, patch: Record<string, object>): Settings {
  const next: Record<string, object> = { ...settings };
  for (const [section, values] of Object.entries(patch)) {
    // A null in the patch removes the key: `{ appearance: { theme: null } }` leaves an appearance
    // without `theme`. A section not there yet starts empty, since spreading undefined adds
    // nothing.
    const kept = Object.entries({ ...next[section], ...values }).filter(([, v]) => v !== null);
    next[section] = Object.fromEntries(kept);
  }
  return next as unknown as Settings;
}

/**
 * Returns a list of one node or none, so callers spread the result and an empty group leaves no
 * trace in the tree. Ids carry the prefix `group:`, and nested groups include their owner's name
 * to stay distinct.
 */
function group(id: string, label: string, children: TreeNode[]): TreeNode[] {
  if (children.length === 0) return [];
  return [{ id: `group:${id}`, label, kind: "group", meta: String(children.length), children }];
}

/**
 * `more` is spread last and may override the defaults: functions replace the label with their
 * short name while the id keeps the qualified one.
 */
function node(ref: ComponentRef, more: Partial<TreeNode> = {}): TreeNode {
  return { id: qnameOf(ref), label: ref.name, kind: ref.kind, ref, ...more };
}

/**
 * Fields and workflows hang below their form and name it as `parent`. Because `group` drops empty
 * lists, a form without workflows has only its fields group.
 */
function sampleTree(moreFunctions: number): TreeNode[] {
  const { functions, forms, reports, pages, workflows, schedules } = ACME_MODEL;
  // Makes namespaces of a hundred functions each. With 250, the last is
  // `Generated_2.Function_249`, in a third namespace of fifty; with 0 nothing is added.
  const generated = Array.from({ length: moreFunctions }, (_, at) => ({
    namespace: `Generated_${Math.floor(at / 100)}`,
    qname: `Generated_${Math.floor(at / 100)}.Function_${at}`,
    name: `Function_${at}`,
    returnType: "void",
  }));
  // Functions without a namespace gather under "Global", so each one has a group to appear in.
  const byNamespace = Map.groupBy(
    [...functions, ...generated],
    (each) => each.namespace ?? "Global",
  );
  // Spread into an array of pairs because a map can't be sorted. Only the namespaces are ordered
  // by name; their members keep the order they came in.
  const spaces = [...byNamespace].sort(([a], [b]) => a.localeCompare(b));
  return [
    ...group(
      "functions",
      "Functions",
      spaces.map(([name, members]) => ({
        id: `group:ns:${name}`,
        label: name,
        kind: "group" as const,
        meta: String(members.length),
        children: members.map((each) =>
          node({ kind: "function", name: each.qname }, { label: each.name, meta: each.returnType }),
        ),
      })),
    ),
    ...group(
      "forms",
      "Forms",
      forms.map(({ linkName, fields }) =>
        node(
          { kind: "form", name: linkName },
          {
            meta: `${fields.length} fields`,
            children: [
              ...group(
                `${linkName}:fields`,
                "Fields",
                fields.map((field) =>
                  node(
                    { kind: "field", name: field.linkName, parent: linkName },
                    { meta: field.type },
                  ),
                ),
              ),
              ...group(
                `${linkName}:workflows`,
                "Workflows",
                workflows
                  .filter(({ form }) => form === linkName)
                  .map((each) => node({ kind: "workflow", name: each.linkName, parent: linkName })),
              ),
            ],
          },
        ),
      ),
    ),
    ...group(
      "reports",
      "Reports",
      reports.map(({ linkName, kind }) => node({ kind: "report", name: linkName }, { meta: kind })),
    ),
    ...group(
      "pages",
      "Pages",
      pages.map(({ linkName }) => node({ kind: "page", name: linkName })),
    ),
    ...group(
      "schedules",
      "Schedules",
      schedules.map(({ linkName }) => node({ kind: "schedule", name: linkName })),
    ),
  ];
}

/**
 * Flattens the tree depth first: a form comes before its fields and workflows, and groups, which
 * have no `ref`, contribute only their children. Search takes its candidates from here, and the 0
 * keeps generated functions out of its results.
 */
function allRefs(): ComponentRef[] {
  const flat = (nodes: TreeNode[]): ComponentRef[] =>
    nodes.flatMap(({ ref, children = [] }) => [...(ref ? [ref] : []), ...flat(children)]);
  return flat(sampleTree(0));
}

/**
 * Functions and forms have shapes of their own; the other kinds share the last one, which shows
 * the model entry as JSON. Whatever isn't found is thrown as `not_found`, so the window sees the
 * failure it would get for a missing component.
 */
function detailOf(ref: ComponentRef): ComponentDetail {
  const { functions, forms, reports, pages, workflows, schedules } = ACME_MODEL;
  const qname = qnameOf(ref);
  const gone = () => failure(`${displayNameOf(ref)} is not in the mirror`, "not_found");
  if (ref.kind === "function") {
    // Generated functions exist only as names in the tree, so the prefix decides and the code is
    // made up on request.
    const isGenerated = ref.name.startsWith("Generated_");
    const found = isGenerated
      ? generatedFunction(ref.name)
      : functions.find((each) => each.qname === ref.name);
    if (!found) throw gone();
    // The graph holds only edges that touch this function, so filtering by one end gives the
    // callers and by the other the callees.
    const graph = callGraph(ref.name);
    // Generated bodies get an empty lint list, which spares a lint run over two thousand lines.
    // The change time of 60 * 30 minutes is thirty hours ago.
    return {
      kind: "function",
      qname,
      signature: found.signature,
      returnType: found.returnType,
      params: found.params,
      code: found.code,
      path: `functions/${ref.name}.dg`,
      contentHash: "0".repeat(64),
      calledBy: graph.edges.filter(({ to }) => to === qname).map(({ from }) => from),
      calls: graph.edges.filter(({ from }) => from === qname).map(({ to }) => to),
      lint: isGenerated ? [] : lintDeluge(found.code, { context: "function", saved: true }),
      flags: [],
      lastChangedAt: minutesAgo(60 * 30),
    };
  }
  if (ref.kind === "form") {
    const form = forms.find((each) => each.linkName === ref.name);
    if (!form) throw gone();
    // The workflow list has one entry per event, so a workflow with two events appears twice under
    // the same name.
    return {
      kind: "form",
      qname,
      linkName: form.linkName,
      displayName: form.displayName,
      fields: form.fields,
      workflows: workflows
        .filter((each) => each.form === ref.name)
        .flatMap(({ linkName, events, recordEvent }) =>
          events.map(({ event }) => ({
            name: linkName,
            event,
            ...(recordEvent && { recordEvent }),
          })),
        ),
      reports: reports.filter((each) => each.form === ref.name).map((each) => each.linkName),
      schedules: [],
      actions: [],
      path: `forms/${ref.name}.json`,
    };
  }
  // The cast lets any kind be looked up. One that isn't in the table, such as a field, gives
  // undefined, then an empty list, and so ends as not found.
  const all = { report: reports, page: pages, workflow: workflows, schedule: schedules };
  const members: { linkName: string }[] = all[ref.kind as keyof typeof all] ?? [];
  const found = members.find((each) => each.linkName === ref.name);
  if (!found) throw gone();
  const page = ref.kind === "page" ? pages.find((each) => each.linkName === ref.name) : undefined;
  const workflow = workflows.find((each) => each.linkName === ref.name);
  const schedule = schedules.find((each) => each.linkName === ref.name);
  // The conditional spreads leave a key out altogether when there is nothing for it, so a page
  // without a script has no `pageScript` at all.
  return {
    kind: ref.kind,
    qname,
    ref,
    title: ref.name,
    json: JSON.stringify(found, null, 2),
    path: `${ref.kind}s/${ref.name}.json`,
    ...(page && { pageLayout: page.zml }),
    ...(page?.script && { pageScript: { path: `pages/${ref.name}.dg`, code: page.script } }),
    ...(workflow && {
      scripts: workflow.events.flatMap(({ event, field, actions }) =>
        actions.map((action, index) => ({
          index,
          event,
          ...(field && { field }),
          path: `workflows/${ref.name}.${index}.dg`,
          code: action.code,
        })),
      ),
    }),
    ...(schedule && {
      scripts: schedule.actions.map(({ code }, index) => ({
        index,
        event: "on start",
        path: `schedules/${ref.name}.${index}.dg`,
        code,
      })),
    }),
  };
}

/** Two thousand lines of what the sample's functions do. */
function generatedFunction(qname: string) {
  // Drops the first two lines and the last of each function, which in the layout built below are
  // the signature and the braces, so that only statements are repeated.
  const lines = ACME_MODEL.functions.flatMap(({ code }) => code.split("\n").slice(2, -1));
  // 1997 body lines plus the signature and two braces make 2000. The remainder starts the
  // collected lines again from the top when they run out.
  const body = Array.from({ length: 1997 }, (_, at) => lines[at % lines.length]).join("\n");
  const signature = `void ${qname}()`;
  return { signature, returnType: "void", params: [], code: `${signature}\n{\n${body}\n}` };
}

/** Who names whom: good enough to look at, and no index needed. */
function callGraph(name: string) {
  const { functions } = ACME_MODEL;
  // A plain text match. The opening parenthesis keeps `Orders.Create` from matching a call of
  // `Orders.Create_Order`.
  const calls = (code: string, callee: string) => code.includes(`thisapp.${callee}(`);
  // A name outside the model, such as a generated one, has empty code and therefore no callees.
  const code = functions.find((each) => each.qname === name)?.code ?? "";
  const callers = functions.filter((each) => calls(each.code, name)).map((each) => each.qname);
  const callees = functions.filter((each) => calls(code, each.qname)).map((each) => each.qname);
  const root = `fn:${name}`;
  // Edges run from caller to callee, so callers point at the root and the root points at its
  // callees; `detailOf` relies on this direction.
  const edge = (from: string, to: string) => ({ from, to, kind: "calls" });
  return {
    root,
    nodes: [name, ...callers, ...callees].map((label) => ({
      qname: `fn:${label}`,
      kind: parseQname(`fn:${label}`)?.kind ?? ("function" as const),
      label,
    })),
    edges: [
      ...callers.map((caller) => edge(`fn:${caller}`, root)),
      ...callees.map((callee) => edge(root, `fn:${callee}`)),
    ],
    truncated: false,
  };
}
