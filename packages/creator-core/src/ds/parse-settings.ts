/**
 * Reads application variables, connections and connectors. A connector's configuration may hold
 * credentials: a placeholder takes their place before anything enters the model.
 */
import type { DsConnection, DsConnector, DsVariable } from "../model/app-model.ts";
import {
  isPlaceholder,
  isSecretConfigKey,
  structuralPlaceholder,
} from "../secrets/placeholders.ts";
import { judgeAssignment } from "../secrets/secret-assignments.ts";
import { type DsGroup, type DsItem, itemText, readGroup } from "./items.ts";
import { type DsContext, lineAt, takeSecret, takeSecretsIn } from "./parse-context.ts";
import { definedOnly, setEntry } from "./records.ts";
import {
  asKeyValue,
  dsQuote,
  findAssign,
  isQuoted,
  normKey,
  normWs,
  parseList,
  unquote,
} from "./values.ts";

/**
 * Keeps each value as a literal, quotes included, after checking it for credentials. An item with
 * a body or without an assignment goes to `context.unknown`.
 */
export function parseVariables(context: DsContext, items: DsItem[]): DsVariable[] {
  const variables: DsVariable[] = [];
  for (const item of items) {
    const setting = item.body ? null : asKeyValue(item.header);
    if (!setting) {
      context.unknown(item, "variables");
      continue;
    }
    const name = setting.rawKey.replace(/^thisapp\s*\.\s*variables\s*\.\s*/i, "").trim();
    const literal = setting.value.replace(/;$/, "").trim();
    // The credential check looks at the last dotted segment only. A name without a dot gives -1
    // from lastIndexOf, so the slice starts at 0 and takes it all.
    const key = normKey(name.slice(name.lastIndexOf(".") + 1));
    const valueLiteral = literalWithoutSecret(context, `variables › ${name}`, key, literal, item);
    variables.push({ name, valueLiteral });
  }
  return variables;
}

/**
 * Reads only the settings listed in the switch. An item with a body makes `setting` null and so
 * lands in the default case, along with unfamiliar keys.
 */
export function parseConnections(context: DsContext, items: DsItem[]): DsConnection[] {
  return readNamed(context, items, "connections", (linkName, group) => {
    const connection: DsConnection = {
      linkName,
      displayName: undefined,
      connector: undefined,
      customConnector: undefined,
      permissions: [],
    };
    for (const item of readGroup(context.source, group)) {
      const setting = item.body ? null : asKeyValue(item.header);
      switch (setting?.key) {
        case "displayname":
          connection.displayName = unquote(setting.value);
          break;
        case "connector":
          connection.connector = unquote(setting.value);
          break;
        case "custom connector":
          connection.customConnector = unquote(setting.value);
          break;
        case "permissions":
          connection.permissions = parseList(setting.value);
          break;
        default:
          context.unknown(item, `connections › ${linkName}`);
      }
    }
    return definedOnly(connection);
  });
}

/**
 * Configuration values come from two places: settings directly in the connector, and those inside
 * a `configurations` group. Both go through `configure`, so any new source of values must use it
 * as well to have credentials replaced before they are stored.
 */
export function parseConnectors(context: DsContext, items: DsItem[]): DsConnector[] {
  return readNamed(context, items, "connectors", (linkName, group) => {
    const place = `connectors › ${linkName}`;
    // Remembers by key whether the value was written without quotes, since unquoting loses that
    // difference. It is turned into `bareValues` once all items are read.
    const bare = new Map<string, boolean>();
    const connector: DsConnector = {
      linkName,
      displayName: undefined,
      authType: undefined,
      configuration: {},
      bareValues: [],
    };
    const configure = (item: DsItem, key: string, value: string) => {
      const isBare = !isQuoted(value);
      bare.set(key, isBare);
      const text = isBare ? value : unquote(value);
      const kept = withoutSecret(context, `${place} › ${key}`, key, text, item);
      setEntry(connector.configuration, key, kept);
    };

    for (const item of readGroup(context.source, group)) {
      const setting = asKeyValue(item.header);
      if (setting && !item.body && setting.key === "displayname") {
        connector.displayName = unquote(setting.value);
      } else if (setting && !item.body && setting.key === "auth type") {
        connector.authType = unquote(setting.value);
      } else if (setting) {
        // Takes the value from the item's full text, because `setting.value` covers the header
        // alone and would drop a group that follows. This branch also receives `displayname` or
        // `auth type` when they have a body.
        configure(item, setting.key, assignedValue(context, item));
      } else if (item.body && normKey(item.header) === "configurations") {
        for (const part of readGroup(context.source, item.body)) {
          const key = asKeyValue(part.header)?.key;
          if (key === undefined) context.unknown(part, `${place} › configurations`);
          else configure(part, key, assignedValue(context, part));
        }
      } else {
        context.unknown(item, place);
      }
    }
    // Goes through the stored keys, so the list follows the configuration's own order and names no
    // key missing from it.
    connector.bareValues = Object.keys(connector.configuration).filter((key) => bare.get(key));
    return definedOnly(connector);
  });
}

/** Reads the items of the form `<link name> ( … )`. */
function readNamed<T>(
  context: DsContext,
  items: DsItem[],
  place: string,
  read: (linkName: string, group: DsGroup) => T,
): T[] {
  const records: T[] = [];
  for (const item of items) {
    const linkName = normWs(item.header);
    // The body must be in parentheses and the name a single run of word characters; anything else
    // is reported under `place` and yields no record.
    if (item.body?.kind === "(" && /^\w+$/.test(linkName)) records.push(read(linkName, item.body));
    else context.unknown(item, place);
  }
  return records;
}

/** A setting's whole value, with the group that may follow it. */
function assignedValue(context: DsContext, item: DsItem): string {
  // Expects an item whose header holds an assignment, which both callers have checked with
  // asKeyValue. For `scope = x ( y )` it returns `x ( y )`.
  const text = itemText(context.source, item);
  return text.slice(findAssign(text) + 1).trim();
}

/** A setting's value as it is written, quotes and all, but for credentials. */
export function literalWithoutSecret(
  context: DsContext,
  where: string,
  key: string,
  literal: string,
  item: DsItem,
): string {
  // The check runs on the unquoted text, while the result keeps the form of the literal.
  const text = unquote(literal);
  const kept = withoutSecret(context, where, key, text, item);
  // An unchanged value returns the original literal rather than a requoted one, so its escapes
  // stay as they were written.
  if (kept === text) return literal;
  return isQuoted(literal) ? dsQuote(kept) : kept;
}

/**
 * Decides between three outcomes. Empty values and existing placeholders pass through, so a value
 * already replaced isn't taken again. If the key or the key and value together point to a
 * credential, the whole value gives way to a placeholder. Otherwise takeSecretsIn goes over the
 * text and its result is kept.
 */
function withoutSecret(
  context: DsContext,
  where: string,
  key: string,
  value: string,
  item: DsItem,
): string {
  if (value === "" || isPlaceholder(value)) return value;
  // The line is that of the item's start, even when the value itself begins further down.
  const line = lineAt(context, item.start);
  if (!isSecretConfigKey(key) && !judgeAssignment(key, value)) {
    return takeSecretsIn(context, value, where, line);
  }
  const placeholder = structuralPlaceholder(value);
  return takeSecret(context, { placeholder, kind: "connector_secret", where, line, value });
}
