/** Rules on what leaves the application: logs, mails and web requests. */
import type { Expression, Ident, Task } from "../../syntax-tree.ts";
import { memberPath, unparen, walk } from "../../tree.ts";
import { guardedByEnvironment, methodName, param, receiver, textOf } from "../predicates.ts";
import type { LintRule, RuleContext } from "../rule-context.ts";
import { assignmentOf, textParts } from "../text-parts.ts";
import { AUTH_HEADER, TRUNCATORS, URL_CREDS, URL_SECRET_PARAM } from "../word-sets.ts";

const untruncatedInfo: LintRule = {
  id: "DLG014",
  run(ctx) {
    for (const { node } of ctx.each("Info")) {
      const name = node.argument && wholeResponseIn(ctx, node.argument, node.start);
      if (!name) continue;
      const detail = `\`${name.name}\` holds a whole response; log a status, a count or \`subString(0, 1000)\` instead`;
      ctx.report("DLG014", name.start, name.end, { detail });
    }
  },
};

/** The first variable in a logged expression that holds all that a service answered. */
function wholeResponseIn(ctx: RuleContext, logged: Expression, offset: number): Ident | null {
  let found: Ident | null = null;
  walk(logged, (node, ancestors) => {
    if (found || (node.type === "Call" && TRUNCATORS.has(methodName(node) ?? ""))) return false;
    if (node.type !== "Ident") return true;
    const parent = ancestors.at(-1);
    const isProperty = parent?.type === "Member" && parent.property === node;
    if (!isProperty && holdsResponse(ctx, node.name, offset)) found = node;
    return true;
  });
  return found;
}

const RESPONSE_READERS: ReadonlySet<string> = new Set(["tomap", "getjson", "tojsonlist"]);

function holdsResponse(ctx: RuleContext, name: string, offset: number): boolean {
  const binding = ctx.sem.bindingAt(name, offset);
  if (binding?.via !== "assign") return false;
  if (binding.type.k === "response") return true;
  const value = unparen(binding.node.value);
  return value?.type === "Call" && RESPONSE_READERS.has(methodName(value) ?? "");
}

const MAIL_KEYS = ["from", "to", "subject", "message"] as const;

const sendmailFrom: LintRule = {
  id: "DLG034",
  run(ctx) {
    const verified = new Set(ctx.options.verifiedSenders?.map((sender) => sender.toLowerCase()));
    for (const { node: task } of ctx.each("Task")) {
      if (task.task !== "sendmail") continue;
      const missing = MAIL_KEYS.filter(
        (key) => !task.params.some((entry) => entry.key === key && entry.value),
      );
      if (missing.length > 0) {
        const detail = `missing ${missing.map((key) => `\`${key}\``).join(", ")}`;
        ctx.report("DLG034", task.start, task.start + task.task.length, { detail });
        continue;
      }
      const from = param(task, "from");
      const address = textOf(from)?.trim().toLowerCase();
      if (!from || address === undefined) continue;
      if (verified.size === 0 || verified.has(address) || goesToAdminAlone(task)) continue;
      const detail = `"${address}" is not one of the project's verified senders; use zoho.adminuserid / zoho.loginuserid, or mail only zoho.adminuserid without cc/bcc`;
      ctx.report("DLG034", from.start, from.end, { detail });
    }
  },
};

function goesToAdminAlone(task: Task): boolean {
  const to = task.params.find(({ key }) => key === "to");
  const hasCopies = task.params.some(({ key }) => key === "cc" || key === "bcc");
  return !hasCopies && !to?.more?.length && isAdmin(to?.value ?? null);
}

function isAdmin(address: Expression | null): boolean {
  return memberPath(address)?.join(".").toLowerCase() === "zoho.adminuserid";
}

const urlCredentials: LintRule = {
  id: "DLG035",
  run(ctx) {
    for (const { node: task } of ctx.each("Task")) {
      const url = task.task === "invokeurl" ? param(task, "url") : null;
      if (!url) continue;
      const text = staticText(ctx, url, task.start);
      if (!URL_CREDS.test(text) && !URL_SECRET_PARAM.test(text)) continue;
      const detail =
        'credentials in the URL (deprecated 2025-09-30); use a Connection (`connection: "name"`)';
      ctx.report("DLG035", url.start, url.end, { detail });
    }
  },
};

/** The text that a script builds, with a NUL character for each part that no literal gives. */
export function staticText(
  ctx: RuleContext,
  expression: Expression | null | undefined,
  offset: number,
): string {
  return textParts(expression, offset, (name, at) => ctx.sem.bindingAt(name, at))
    .map((part) => (part ? (textOf(part) ?? part.raw) : "\0"))
    .join("");
}

const authWithoutConnection: LintRule = {
  id: "DLG036",
  run(ctx) {
    for (const { node: task } of ctx.each("Task")) {
      if (task.task !== "invokeurl" || task.params.some(({ key }) => key === "connection"))
        continue;
      const headers = param(task, "headers");
      if (!headers) continue;
      const names = headerNames(ctx, headers, task.start);
      const name = names.find((header) => AUTH_HEADER.test(header.trim()));
      if (name === undefined) continue;
      const detail = `\`${name}\` header built in code; a Connection keeps the credential out of the script`;
      ctx.report("DLG036", headers.start, headers.end, { detail });
    }
  },
};

function headerNames(ctx: RuleContext, headers: Expression, offset: number): string[] {
  const node = unparen(headers);
  if (node.type === "MapLit") return textsOf(node.entries.map(({ key }) => key));
  if (node.type !== "Ident") return [];
  const put: Expression[] = [];
  for (const { node: call } of ctx.each("Call")) {
    const map = unparen(receiver(call));
    const isPut = map?.type === "Ident" && map.name === node.name && methodName(call) === "put";
    if (isPut && call.start <= offset && call.args[0]) put.push(call.args[0]);
  }
  const value = unparen(assignmentOf(ctx.sem.bindingAt(node.name, offset))?.value);
  if (value?.type === "MapLit") put.push(...value.entries.map(({ key }) => key));
  return textsOf(put);
}

/** The texts of those expressions that are string literals, without empty ones. */
function textsOf(expressions: readonly Expression[]): string[] {
  return expressions.flatMap((expression) => textOf(expression) || []);
}

const envUnguarded: LintRule = {
  id: "DLG041",
  run(ctx) {
    if (!ctx.options.environmentsEnabled) return;
    for (const entry of ctx.each("Task")) {
      const { node: task } = entry;
      if (!hasSideEffect(ctx, task) || guardedByEnvironment(ctx, entry)) continue;
      const detail =
        'development and stage run the same code; guard with `thisapp.environment.type == "production"`';
      ctx.report("DLG041", task.start, task.start + task.task.length, { detail });
    }
  },
};

function hasSideEffect(ctx: RuleContext, task: Task): boolean {
  if (task.task === "sendmail") return !isAdmin(param(task, "to"));
  if (task.task !== "invokeurl") return false;
  const method = unparen(param(task, "type"));
  return method !== null && ctx.text(method).replaceAll('"', "").toUpperCase() !== "GET";
}

export const INTEGRATION_RULES: readonly LintRule[] = [
  untruncatedInfo,
  sendmailFrom,
  urlCredentials,
  authWithoutConnection,
  envUnguarded,
];
