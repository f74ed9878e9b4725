/**
 * Reads automation: form workflows, schedules, actions, approvals, blueprints and batch workflows,
 * with the tasks that they run.
 */
import type {
  AppModel,
  DsAction,
  DsFormWorkflow,
  DsGenericWorkflow,
  DsInlineTaskKind,
  DsSchedule,
  DsStatus,
  DsWorkflowAction,
} from "../model/app-model.ts";
import { type DsGroup, type DsItem, groupInner, groupText, itemText, readGroup } from "./items.ts";
import { type DsContext, rangeOf } from "./parse-context.ts";
import { definedOnly, setEntry, unlessEmpty } from "./records.ts";
import {
  asKeyValue,
  dedentFollowing,
  findGroup,
  type KeyValue,
  lineIndentAt,
  normKey,
  normWs,
  stripTabs,
  unquote,
} from "./values.ts";

/** The lists of the model that workflows fill. */
export type DsWorkflowLists = Pick<
  AppModel,
  "workflows" | "schedules" | "actions" | "approvals" | "blueprints" | "batchWorkflows"
>;

/** One workflow of any kind: its item, its group and what its header names. */
interface Component {
  item: DsItem;
  group: DsGroup;
  linkName: string;
  /**
   * Undefined when the header has no `as "…"` part, and only then may a `display name` setting
   * fill it (see takeDisplayName).
   */
  displayName: string | undefined;
}

/**
 * Matches a bare name, or a name followed by `as` and a quoted string. In `Foo as "Say \"hi\""`
 * the escaped quotes don't end the string, and the second capture still has its outer quotes and
 * backslashes. The anchors reject a header with anything left over.
 */
const ITEM_HEADER = /^([A-Za-z_]\w*)(?:\s+as\s+("[^"\\]*(?:\\[^][^"\\]*)*"))?$/;
/**
 * Splits `on user input of Amount` into the event and the field. A header without ` of ` and a
 * field after it doesn't match and counts as an event of the whole workflow.
 */
const FIELD_EVENT = /^(on user input|on update|on add row|on delete row|on change) of (.+)$/i;
/**
 * Entries must be spelled the way normKey returns a header, because parseActionsBlock looks them
 * up by that result.
 */
export const SCRIPT_CONTAINERS: ReadonlySet<string> = new Set([
  "custom deluge script",
  "on load",
  "on click",
]);
/** How deep Creator indents a script within its container. */
const SCRIPT_TABS = 10;

/**
 * Tried from top to bottom against the start of a statement. `update` needs white space after it
 * and `openurl` a parenthesis, so a call such as `updateStock(1)` matches none of these and
 * becomes "raw".
 */
const INLINE_KINDS: readonly [RegExp, DsInlineTaskKind][] = [
  [/^thisapp\./i, "call"],
  [/^update\s/i, "update"],
  [/^sendmail\b/i, "sendmail"],
  [/^openurl\s*\(/i, "openurl"],
  [/^(?:hide|show|enable|disable|clear|select|deselect|setfocus)\b/i, "field_rule"],
];

/** Reads one child of the `workflow` section; false when the child is none that is known. */
export function parseWorkflowChild(
  context: DsContext,
  child: DsItem,
  lists: DsWorkflowLists,
): boolean {
  const kind = normKey(child.header);
  const add = componentAdder(context, kind, lists);
  // Nothing has been added to the lists at this point, so the caller can still treat a refused
  // child as unknown.
  if (!add || child.body?.kind !== "{") return false;
  for (const item of readGroup(context.source, child.body)) {
    const header = ITEM_HEADER.exec(item.header.trim());
    // One item that doesn't fit is reported and skipped while its siblings are still read. The
    // result stays true, since the section itself was recognised.
    if (header?.[1] === undefined || item.body?.kind !== "{") {
      context.unknown(item, `workflow › ${kind}`);
      continue;
    }
    const displayName = header[2] === undefined ? undefined : unquote(header[2]);
    add({ item, group: item.body, linkName: header[1], displayName });
  }
  return true;
}

/**
 * Ties a kind to its parser and its list, so that the caller's loop is the same for every kind;
 * null means the kind is unknown. Approvals, blueprints and batch workflows share parseGeneric and
 * differ only in the list they go to.
 */
function componentAdder(
  context: DsContext,
  kind: string,
  lists: DsWorkflowLists,
): ((component: Component) => void) | null {
  switch (kind) {
    case "form":
      return (component) => lists.workflows.push(parseFormWorkflow(context, component));
    case "schedule":
      return (component) => lists.schedules.push(parseSchedule(context, component));
    case "functions":
      return (component) => lists.actions.push(parseAction(context, component));
    case "approval":
      return (component) => lists.approvals.push(parseGeneric(context, component));
    case "blueprint":
      return (component) => lists.blueprints.push(parseGeneric(context, component));
    case "batchworkflow":
    case "batch workflow":
      return (component) => lists.batchWorkflows.push(parseGeneric(context, component));
    default:
      return null;
  }
}

/**
 * Goes through a workflow's items. `onSetting` gives whether it knows the key; what it doesn't know
 * goes to `extra`. Every brace group is an event.
 */
function readComponent(
  context: DsContext,
  group: DsGroup,
  place: string,
  extra: Record<string, string>,
  onSetting: (setting: KeyValue, hasGroup: boolean) => boolean,
  onEvent: (item: DsItem, group: DsGroup) => void,
): void {
  for (const item of readGroup(context.source, group)) {
    // Settings are tested first, so a group whose header reads as a setting is not taken for an
    // event, even when it stands in braces.
    const setting = asKeyValue(item.header);
    if (setting) {
      // The value and its group's text are joined by a space, so a filtered form arrives as
      // `Orders [Status == "Open"]`, which splitFormCriteria takes apart. The trim removes that
      // space when nothing stands before the group.
      const value = item.body
        ? `${setting.value} ${groupText(context.source, item.body)}`.trim()
        : setting.value;
      const known = onSetting({ ...setting, value }, item.body !== null);
      // A later setting with the same key replaces the earlier entry in `extra`.
      if (!known) setEntry(extra, setting.key, value);
    } else if (!item.body) {
      // A header with neither a value nor a group is kept as a flag.
      if (item.header !== "") setEntry(extra, normKey(item.header), "true");
    } else if (item.body.kind === "{") {
      onEvent(item, item.body);
    } else {
      context.unknown(item, place);
    }
  }
}

function parseFormWorkflow(context: DsContext, component: Component): DsFormWorkflow {
  const { item, group, linkName } = component;
  const place = `workflow › form › ${linkName}`;
  const extra: Record<string, string> = {};
  const workflow: DsFormWorkflow = {
    linkName,
    displayName: component.displayName,
    type: "",
    form: "",
    recordEvent: undefined,
    button: undefined,
    events: [],
    range: rangeOf(context, item),
    extra: undefined,
  };
  const onSetting = ({ key, value }: KeyValue, hasGroup: boolean): boolean => {
    // No member set below takes a group, so a setting that has one goes to `extra` with its full
    // text, even under a key such as `form`.
    if (hasGroup) return false;
    if (key === "type" || key === "form" || key === "button") workflow[key] = value;
    else if (key === "record event") workflow.recordEvent = normWs(value);
    else return takeDisplayName(component, workflow, key, value);
    return true;
  };
  readComponent(context, group, place, extra, onSetting, (event, eventGroup) => {
    // No event name is passed on: it is stored once on the event record, and its tasks carry none.
    const actions = eventActions(context, event, eventGroup, place);
    workflow.events.push({ ...parseEventHeader(event.header), actions });
  });
  // Must come after readComponent, which fills `extra` as it goes. An empty record becomes
  // undefined here, and definedOnly then drops the member.
  workflow.extra = unlessEmpty(extra);
  return definedOnly(workflow);
}

function parseSchedule(context: DsContext, component: Component): DsSchedule {
  const { item, group, linkName } = component;
  const place = `workflow › schedule › ${linkName}`;
  const extra: Record<string, string> = {};
  // A schedule without a status setting counts as active. Members that are still undefined at the
  // end are dropped, while an empty `start` or `actions` stays.
  const schedule: DsSchedule = {
    linkName,
    displayName: component.displayName,
    form: undefined,
    criteria: undefined,
    start: "",
    end: undefined,
    frequency: undefined,
    timeZone: undefined,
    status: "active",
    actions: [],
    range: rangeOf(context, item),
    extra: undefined,
  };
  const onSetting = ({ key, value }: KeyValue, hasGroup: boolean): boolean => {
    // The form is taken before the test for a group because its criteria stand in one. `type`
    // counts as known without being stored, so it reaches neither the schedule nor `extra`.
    if (key === "form") Object.assign(schedule, splitFormCriteria(value));
    else if (hasGroup) return false;
    else if (key === "start" || key === "end" || key === "frequency") schedule[key] = value;
    else if (key === "time zone") schedule.timeZone = unquote(value);
    else if (key === "status") schedule.status = statusOf(value);
    else if (key !== "type") return takeDisplayName(component, schedule, key, value);
    return true;
  };
  readComponent(context, group, place, extra, onSetting, (event, eventGroup) => {
    // The tasks of all events end up in one list in source order, so each task carries its event's
    // name.
    schedule.actions.push(...namedEventActions(context, event, eventGroup, place));
  });
  schedule.extra = unlessEmpty(extra);
  return definedOnly(schedule);
}

function parseAction(context: DsContext, component: Component): DsAction {
  const { item, group, linkName } = component;
  const place = `workflow › functions › ${linkName}`;
  const extra: Record<string, string> = {};
  const action: DsAction = {
    linkName,
    displayName: component.displayName,
    form: "",
    executionType: "",
    actions: [],
    range: rangeOf(context, item),
    extra: undefined,
  };
  const onSetting = ({ key, value }: KeyValue, hasGroup: boolean): boolean => {
    if (hasGroup) return false;
    if (key === "form") action.form = value;
    else if (key === "execution type") action.executionType = normWs(value);
    else if (key !== "type") return takeDisplayName(component, action, key, value);
    return true;
  };
  readComponent(context, group, place, extra, onSetting, (event, eventGroup) => {
    action.actions.push(...namedEventActions(context, event, eventGroup, place));
  });
  action.extra = unlessEmpty(extra);
  return definedOnly(action);
}

/** The header's display name wins over a setting. */
function takeDisplayName(
  component: Component,
  record: { displayName?: string },
  key: string,
  value: string,
): boolean {
  // False makes readComponent put the setting into `extra`, so a name that loses to the header is
  // still kept. parseGeneric can ignore the result because `raw` holds the whole item.
  if (key !== "display name" || component.displayName !== undefined) return false;
  record.displayName = unquote(value);
  return true;
}

/** Approvals, blueprints and batch workflows: their stages and transitions stay in `raw`. */
function parseGeneric(context: DsContext, component: Component): DsGenericWorkflow {
  const { item, group, linkName } = component;
  const workflow: DsGenericWorkflow = {
    linkName,
    displayName: component.displayName,
    form: undefined,
    criteria: undefined,
    status: undefined,
    scripts: deepActions(context, group, []),
    raw: itemText(context.source, item),
    range: rangeOf(context, item),
    type: undefined,
  };
  // Only settings without a group are read here. Other parts need no report: `raw` has their text,
  // and deepActions has already collected the tasks from the same group.
  for (const part of readGroup(context.source, group)) {
    const setting = part.body ? null : asKeyValue(part.header);
    if (!setting) continue;
    const { key, value } = setting;
    // Sets form and criteria together, so a repeated form setting can't leave the earlier one's
    // filter behind.
    if (key === "form") Object.assign(workflow, splitFormCriteria(value));
    else if (key === "status") workflow.status = statusOf(value);
    else if (key === "type") workflow.type = value;
    else takeDisplayName(component, workflow, key, value);
  }
  return definedOnly(workflow);
}

function statusOf(value: string): DsStatus {
  // Any value other than `inactive`, in whatever case, counts as active, even an empty one.
  return value.toLowerCase() === "inactive" ? "inactive" : "active";
}

/** Splits `Orders[Status == "Open"]`. */
function splitFormCriteria(value: string): { form: string; criteria: string | undefined } {
  // For `Orders [Status == "Open"]` the match takes `Orders` and the space, the rest starts at the
  // bracket, and the criteria become `Status == "Open"`.
  const name = /^([A-Za-z_]\w*)\s*/.exec(value);
  // A value that doesn't begin with a plain name is given back whole as the form.
  if (!name?.[1]) return { form: value, criteria: undefined };
  const rest = value.slice(name[0].length);
  const filter = rest.startsWith("[") ? findGroup(rest, "[") : null;
  const criteria = filter ? rest.slice(filter.open + 1, filter.close).trim() : undefined;
  return { form: name[1], criteria };
}

function parseEventHeader(header: string): { event: string; field?: string } {
  const text = normWs(header);
  // `On Update of Amount` gives the event "on update" and the field "Amount": only the event is
  // put in lower case, the field keeps its spelling.
  const [, event, field] = FIELD_EVENT.exec(text) ?? [];
  if (event === undefined || field === undefined) return { event: text.toLowerCase() };
  return { event: event.toLowerCase(), field };
}

/** The tasks of a schedule's or action's event; those of `on start` need no name. */
function namedEventActions(
  context: DsContext,
  item: DsItem,
  group: DsGroup,
  place: string,
): DsWorkflowAction[] {
  const event = normKey(item.header);
  return eventActions(context, item, group, place, event === "on start" ? undefined : event);
}

function eventActions(
  context: DsContext,
  item: DsItem,
  group: DsGroup,
  place: string,
  event?: string,
): DsWorkflowAction[] {
  const actions: DsWorkflowAction[] = [];
  for (const block of readGroup(context.source, group)) {
    // isActionsBlock already requires a body, but it returns a plain boolean, so `block.body` is
    // tested again to narrow the type.
    if (block.body && isActionsBlock(block)) {
      actions.push(...parseActionsBlock(context, block.header, block.body, event));
    } else {
      context.unknown(block, `${place} › ${normWs(item.header)}`);
    }
  }
  return actions;
}

/** The tasks of all `actions` blocks at any depth; the blocks around them become their event. */
function deepActions(context: DsContext, group: DsGroup, path: string[]): DsWorkflowAction[] {
  // The path ["a", "b"] gives "a › b". An `actions` block directly in the workflow has an empty
  // path and so no event.
  const event = path.length > 0 ? path.join(" › ") : undefined;
  return readGroup(context.source, group).flatMap((item) => {
    if (item.body?.kind !== "{") return [];
    // The search stops at an `actions` block, whose items are tasks. Each deeper call gets its own
    // copy of the path, so siblings don't see each other's headers.
    return isActionsBlock(item)
      ? parseActionsBlock(context, item.header, item.body, event)
      : deepActions(context, item.body, [...path, normWs(item.header)]);
  });
}

function isActionsBlock(item: DsItem): boolean {
  // The word boundary admits `actions (Total > 5)` but not `actionsList`.
  return item.body?.kind === "{" && /^actions\b/i.test(item.header.trim());
}

function parseActionsBlock(
  context: DsContext,
  header: string,
  group: DsGroup,
  event: string | undefined,
): DsWorkflowAction[] {
  // A condition in the block's header applies to every task in it: `actions (Total > 5)` gives
  // each one the criteria `Total > 5`.
  const condition = findGroup(header, "(");
  const criteria = condition ? header.slice(condition.open + 1, condition.close).trim() : undefined;
  return readGroup(context.source, group).map((item) => {
    const container = normKey(item.header);
    const raw = itemText(context.source, item);
    // Both tests are needed: a known container name without a parenthesised body is read as an
    // inline statement, and so is a parenthesised body under any other name.
    if (item.body?.kind === "(" && SCRIPT_CONTAINERS.has(container)) {
      const code = normaliseScript(groupInner(context.source, item.body));
      return definedOnly<DsWorkflowAction>({
        kind: "script",
        container,
        code,
        raw,
        criteria,
        event,
      });
    }
    // `raw` starts at the item itself, so its first line has no indent to lose; the following
    // lines lose that of the line where the item starts.
    const code = dedentFollowing(raw, lineIndentAt(context.source.text, item.start));
    return definedOnly<DsWorkflowAction>({ kind: inlineKind(code), code, raw, criteria, event });
  });
}

/** A script without the indent of its container. */
export function normaliseScript(inner: string): string {
  if (!inner.includes("\n")) return inner.trim();
  const lines = inner.split("\n");
  // At most one blank line goes at each end, the ones beside the container's brackets. Further
  // blank lines belong to the script.
  if (lines[0]?.trim() === "") lines.shift();
  if (lines.at(-1)?.trim() === "") lines.pop();
  // The default covers an `inner` of a single line feed: both of its empty lines are removed and
  // the result is "".
  const [first = "", ...rest] = lines;
  return [first.trimStart(), ...rest.map((line) => stripTabs(line, SCRIPT_TABS))].join("\n");
}

/** What a statement does that stands directly in an `actions` block. */
export function inlineKind(code: string): DsInlineTaskKind {
  return INLINE_KINDS.find(([pattern]) => pattern.test(code))?.[1] ?? "raw";
}
