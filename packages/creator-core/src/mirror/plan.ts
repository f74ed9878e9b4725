/**
 * Where every component of an application lies in the mirror folder, settled before any file has
 * content. Names that differ only in letter case get files of their own, since many disks don't tell
 * them apart; and no name leads out of the folder.
 */
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import { qnameOf } from "../components/qualified-names.ts";
import type { AppModel, DsField, DsWorkflowAction } from "../model/app-model.ts";

export interface PlannedComponent {
  ref: ComponentRef;
  displayName?: string;
  /** The file that stands for the component. */
  primary: string;
  /** All its files, the primary one first. */
  files: string[];
}

export interface ScriptedFiles {
  json: string;
  /** One for each script action, in their order. */
  scripts: string[];
}

export interface PageFiles {
  dir: string;
  snippets: string[];
  script?: string;
}

/** All paths are within the mirror folder. Lists stand in the order of the model's. */
export interface MirrorPlan {
  /** By qualified name. */
  components: Map<string, PlannedComponent>;
  functions: string[];
  formDirs: string[];
  reports: string[];
  workflows: ScriptedFiles[];
  schedules: ScriptedFiles[];
  actions: ScriptedFiles[];
  approvals: ScriptedFiles[];
  blueprints: ScriptedFiles[];
  batchWorkflows: ScriptedFiles[];
  pages: PageFiles[];
}

/**
 * What a mirror on disk holds already. A part of an application can't tell by itself which names
 * are taken, so its components keep the files they have.
 */
export interface KnownFiles {
  /** Paths within the mirror folder. */
  paths: Iterable<string>;
  /** By qualified name: the path that a component's files begin with; for forms and pages their folder. */
  stems: ReadonlyMap<string, string>;
}

const UNBOUND = "forms/_unbound";

/** One segment of a path, whatever the name: no separator, no `..`, no device of Windows. */
export function safeSegment(name: string): string {
  const segment = name
    // oxlint-disable-next-line no-control-regex
    .replace(/[\u0000-\u001f\u007f]/g, "_")
    .replace(/[/\\:*?"<>|]+/g, "_")
    .trim()
    .replace(/\s+/g, "_");
  if (segment === "" || segment === "." || segment === "..") return "_";
  // Windows leaves dots at the end of a folder's name out, and nobody would find it again.
  const visible = withinLength(segment.replace(/^\./, "_")).replace(/\.+$/, "_");
  return /^(?:con|prn|aux|nul|com\d|lpt\d)$/i.test(visible) ? `${visible}_` : visible;
}

const MAX_SEGMENT_BYTES = 120;
const encoder = new TextEncoder();

/**
 * Disks take names of 255 bytes at most, and endings such as `~2.on_user_input_of_Status.deluge.tmp`
 * follow. Two long names that begin alike are told apart like names that differ in case.
 */
function withinLength(segment: string): string {
  if (segment.length * 3 <= MAX_SEGMENT_BYTES) return segment;
  let length = 0;
  let bytes = 0;
  for (const char of segment) {
    bytes += encoder.encode(char).length;
    if (bytes > MAX_SEGMENT_BYTES) break;
    length += char.length;
  }
  return segment.slice(0, length);
}

/** Hands out paths that differ in more than letter case. */
export class PathAllocator {
  private readonly dirs = new Map<string, string>();
  private readonly stems = new Set<string>();

  /** The folder in the spelling in which it was first seen. */
  dir(path: string): string {
    let built = "";
    for (const segment of path.split("/")) {
      const next = built === "" ? segment : `${built}/${segment}`;
      const key = next.toLowerCase();
      const known = this.dirs.get(key);
      if (known === undefined) this.dirs.set(key, next);
      built = known ?? next;
    }
    return built;
  }

  /** The path of a component's files without their endings. */
  stem(dir: string, name: string): string {
    const base = `${this.dir(dir)}/${safeSegment(name)}`;
    let stem = base;
    for (let n = 2; this.stems.has(stem.toLowerCase()); n++) stem = `${base}~${n}`;
    this.take(stem);
    return stem;
  }

  take(stem: string): void {
    this.stems.add(stem.toLowerCase());
  }
}

export function buildPlan(model: AppModel, known?: KnownFiles): MirrorPlan {
  return new Planner(model, known).plan();
}

class Planner {
  private readonly model: AppModel;
  private readonly stems: ReadonlyMap<string, string>;
  private readonly allocator = new PathAllocator();
  private readonly components = new Map<string, PlannedComponent>();
  /** The folders of forms by their names, and by their names in lower case. */
  private readonly formDirs = new Map<string, string>();
  private readonly formDirsFolded = new Map<string, string>();

  constructor(model: AppModel, known: KnownFiles = { paths: [], stems: new Map() }) {
    this.model = model;
    this.stems = known.stems;
    for (const path of known.paths) this.allocator.dir(path.slice(0, path.lastIndexOf("/")));
    for (const [qname, stem] of known.stems) {
      this.allocator.take(stem);
      if (qname.startsWith("form:")) this.rememberForm(qname.slice("form:".length), stem);
    }
  }

  plan(): MirrorPlan {
    const { model } = this;
    const functions = model.functions.map(({ qname, namespace, name }) => {
      const dir = `functions/${namespace === null ? "_global" : safeSegment(namespace)}`;
      return `${this.stem({ kind: "function", name: qname }, dir, name)}.deluge`;
    });
    const formDirs = model.forms.map(({ linkName }) => {
      const dir = this.allocator.dir(
        this.stem({ kind: "form", name: linkName }, "forms", linkName),
      );
      this.rememberForm(linkName, dir);
      return dir;
    });
    const reports = model.reports.map(({ linkName, form }) => {
      const dir = form ? `${this.formDir(form)}/reports` : "reports";
      return `${this.stem({ kind: "report", name: linkName }, dir, linkName)}.json`;
    });
    const plan: MirrorPlan = {
      components: this.components,
      functions,
      formDirs,
      reports,
      workflows: this.scripted("workflow", model.workflows, "workflows", ({ events }) =>
        events.flatMap(({ event, field, actions }) =>
          actions.map((action) => ({
            ...action,
            event: (event.trim() || "script") + (field === undefined ? "" : ` of ${field}`),
          })),
        ),
      ),
      schedules: this.scripted("schedule", model.schedules, "schedules", (item) => item.actions),
      actions: this.scripted("action", model.actions, "actions", (item) => item.actions),
      approvals: this.scripted("approval", model.approvals, "approvals", processScripts),
      blueprints: this.scripted("blueprint", model.blueprints, "blueprints", processScripts),
      batchWorkflows: this.scripted("batch", model.batchWorkflows, "batch", processScripts),
      pages: model.pages.map(({ linkName, snippets, script }) => {
        const ref: ComponentRef = { kind: "page", name: linkName };
        const dir = this.allocator.dir(this.stem(ref, "pages", linkName));
        return {
          dir,
          snippets: snippets.map(({ id }) => {
            const snippet: ComponentRef = { kind: "page_snippet", name: id, parent: linkName };
            return `${this.stem(snippet, `${dir}/snippets`, id)}.deluge`;
          }),
          ...(script !== undefined && { script: `${dir}/script.deluge` }),
        };
      }),
    };
    this.registerAll(plan);
    return plan;
  }

  private stem(ref: ComponentRef, dir: string, name: string): string {
    return this.stems.get(qnameOf(ref)) ?? this.allocator.stem(dir, name);
  }

  private rememberForm(linkName: string, dir: string): void {
    if (!this.formDirs.has(linkName)) this.formDirs.set(linkName, dir);
    const folded = linkName.toLowerCase();
    if (!this.formDirsFolded.has(folded)) this.formDirsFolded.set(folded, dir);
  }

  /** A form that the application lacks has a folder too: what names it must lie somewhere. */
  private formDir(form: string | undefined): string {
    if (!form) return UNBOUND;
    return (
      this.formDirs.get(form) ??
      this.formDirsFolded.get(form.toLowerCase()) ??
      this.allocator.dir(`forms/${safeSegment(form)}`)
    );
  }

  private scripted<T extends { linkName: string; form?: string }>(
    kind: ComponentRef["kind"],
    items: readonly T[],
    folder: string,
    actionsOf: (item: T) => readonly Pick<DsWorkflowAction, "kind" | "event">[],
  ): ScriptedFiles[] {
    return items.map((item) => {
      const isLoose = kind === "schedule" && !item.form;
      const dir = isLoose ? folder : `${this.formDir(item.form)}/${folder}`;
      const stem = this.stem({ kind, name: item.linkName }, dir, item.linkName);
      return { json: `${stem}.json`, scripts: scriptPaths(stem, actionsOf(item)) };
    });
  }

  private registerAll(plan: MirrorPlan): void {
    const { model } = this;
    for (const { name } of model.variables) this.register({ kind: "variable", name }, ["app.json"]);
    for (const { linkName, displayName } of model.connections) {
      this.register({ kind: "connection", name: linkName }, ["app.json"], displayName);
    }
    for (const [i, { qname }] of model.functions.entries()) {
      this.register({ kind: "function", name: qname }, [plan.functions[i]!]);
    }
    for (const [i, { linkName, displayName, fields }] of model.forms.entries()) {
      const files = [`${plan.formDirs[i]}/form.json`];
      this.register({ kind: "form", name: linkName }, files, displayName);
      forEachField(fields, ({ displayName: title }, path) => {
        this.register({ kind: "field", name: path, parent: linkName }, files, title);
      });
    }
    for (const [i, { linkName, displayName }] of model.reports.entries()) {
      this.register({ kind: "report", name: linkName }, [plan.reports[i]!], displayName);
    }
    this.registerScripted("workflow", model.workflows, plan.workflows);
    this.registerScripted("schedule", model.schedules, plan.schedules);
    this.registerScripted("action", model.actions, plan.actions);
    this.registerScripted("approval", model.approvals, plan.approvals);
    this.registerScripted("blueprint", model.blueprints, plan.blueprints);
    this.registerScripted("batch", model.batchWorkflows, plan.batchWorkflows);
    for (const [i, { linkName, displayName, snippets }] of model.pages.entries()) {
      const page = plan.pages[i]!;
      const files = [`${page.dir}/page.json`, `${page.dir}/page.zml`];
      if (page.script !== undefined) files.push(page.script);
      files.push(...page.snippets);
      this.register({ kind: "page", name: linkName }, files, displayName);
      for (const [j, { id }] of snippets.entries()) {
        this.register({ kind: "page_snippet", name: id, parent: linkName }, [page.snippets[j]!]);
      }
    }
  }

  private registerScripted(
    kind: ComponentRef["kind"],
    items: readonly { linkName: string; displayName?: string; form?: string }[],
    planned: readonly ScriptedFiles[],
  ): void {
    for (const [i, { linkName, displayName, form }] of items.entries()) {
      const { json, scripts } = planned[i]!;
      const hasParent = kind === "workflow" || kind === "action" || Boolean(form);
      const ref = { kind, name: linkName, ...(hasParent && { parent: form ?? "" }) };
      this.register(ref, [json, ...scripts], displayName);
    }
  }

  /** Of components with one name, the first is the one that the name means. */
  private register(ref: ComponentRef, files: string[], displayName?: string | null): void {
    const qname = qnameOf(ref);
    if (this.components.has(qname)) return;
    const title = displayName == null ? undefined : { displayName };
    this.components.set(qname, { ref, ...title, primary: files[0]!, files });
  }
}

/** Every field with its path: parts of a field and fields of a grid stand under their field's path. */
export function forEachField(
  fields: readonly DsField[],
  visit: (field: DsField, path: string) => void,
  prefix = "",
): void {
  for (const field of fields) {
    const path = prefix + field.linkName;
    visit(field, path);
    if (field.subfields) forEachField(field.subfields, visit, `${path}.`);
    if (field.subform?.inline) forEachField(field.subform.fields, visit, `${path}.`);
  }
}

function processScripts({ scripts }: { scripts: readonly DsWorkflowAction[] }) {
  return scripts.map(({ kind, event }) => ({ kind, event: event ?? "script" }));
}

function scriptPaths(
  stem: string,
  actions: readonly Pick<DsWorkflowAction, "kind" | "event">[],
): string[] {
  const counts = new Map<string, number>();
  const paths: string[] = [];
  for (const { kind, event } of actions) {
    if (kind !== "script") continue;
    const base = event ? `${stem}.${slugOf(event)}` : stem;
    const count = (counts.get(base) ?? 0) + 1;
    counts.set(base, count);
    paths.push(count === 1 ? `${base}.deluge` : `${base}.${count}.deluge`);
  }
  return paths;
}

function slugOf(event: string): string {
  const slug = event.replace(/\W+/g, "_").replace(/__+/g, "_").replace(/^_|_$/g, "");
  return slug.slice(0, 80) || "script";
}

interface KeptPlan {
  plan: MirrorPlan;
  shape: string;
}

const keptPlans = new WeakMap<AppModel, KeptPlan>();

/**
 * The plan of a model, kept with it while its components' numbers and outer names stay. After a
 * change of names in the middle of a list, ask for a `fresh` one.
 */
export function planMirror(model: AppModel, fresh = false): MirrorPlan {
  const shape = shapeOf(model);
  const kept = keptPlans.get(model);
  if (kept && !fresh && kept.shape === shape) return kept.plan;
  const plan = buildPlan(model);
  keptPlans.set(model, { plan, shape });
  return plan;
}

function shapeOf(model: AppModel): string {
  const sum = (counts: number[]) => counts.reduce((total, count) => total + count, 0);
  const ends = (names: string[]) => `${names.length}:${names[0] ?? ""}:${names.at(-1) ?? ""}`;
  const linkNames = (items: readonly { linkName: string }[]) =>
    ends(items.map(({ linkName }) => linkName));
  return [
    ends(model.functions.map(({ qname }) => qname)),
    linkNames(model.forms),
    sum(model.forms.map(({ fields }) => fields.length)),
    linkNames(model.reports),
    linkNames(model.workflows),
    linkNames(model.schedules),
    linkNames(model.actions),
    linkNames(model.approvals),
    linkNames(model.blueprints),
    linkNames(model.batchWorkflows),
    linkNames(model.pages),
    sum(model.pages.map(({ snippets }) => snippets.length)),
    linkNames(model.connections),
    ends(model.variables.map(({ name }) => name)),
  ].join("|");
}

const keptOwners = new WeakMap<MirrorPlan, ReadonlyMap<string, ComponentRef>>();

/** The component that each file belongs to; files of the application as a whole may have none. */
export function ownersOf(plan: MirrorPlan): ReadonlyMap<string, ComponentRef> {
  let owners = keptOwners.get(plan);
  if (!owners) keptOwners.set(plan, (owners = findOwners(plan)));
  return owners;
}

/** Kinds whose files are another's: their form's, or the application's. */
const GUESTS: ReadonlySet<string> = new Set(["field", "connection", "variable"]);

function findOwners(plan: MirrorPlan): ReadonlyMap<string, ComponentRef> {
  const owners = new Map<string, ComponentRef>();
  const claim = (path: string, ref: ComponentRef) => {
    if (!owners.has(path)) owners.set(path, ref);
  };
  for (const { ref, primary } of plan.components.values()) claim(primary, ref);
  for (const { ref, files } of plan.components.values()) {
    if (!GUESTS.has(ref.kind)) for (const path of files) claim(path, ref);
  }
  return owners;
}

export function componentForPath(path: string, model: AppModel): ComponentRef | null {
  const owner = ownersOf(planMirror(model)).get(path);
  return owner ? { ...owner } : null;
}
