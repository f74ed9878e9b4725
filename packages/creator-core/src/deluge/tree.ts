/** Walking a syntax tree, and small questions about its expressions. */
import type {
  Criteria,
  Expression,
  NodeType,
  RecordField,
  Statement,
  SyntaxNode,
} from "./syntax-tree.ts";

/** A node's children in the order that every analysis visits them. */
export function childrenOf(node: SyntaxNode): SyntaxNode[] {
  const children: SyntaxNode[] = [];
  forEachChild(node, (child) => children.push(child));
  return children;
}

/** `childrenOf` without the list. */
export function forEachChild(node: SyntaxNode, visit: (child: SyntaxNode) => void): void {
  switch (node.type) {
    case "Program":
    case "Block":
      for (const statement of node.body) visit(statement);
      return;
    case "FunctionDecl":
    case "Foreign":
      if (node.body) visit(node.body);
      return;
    case "If":
      for (const branch of node.branches) {
        if (branch.test) visit(branch.test);
        visit(branch.body);
      }
      if (node.alternate) visit(node.alternate);
      return;
    case "ForEach":
      if (node.variable) visit(node.variable);
      if (node.iterable) visit(node.iterable);
      visit(node.body);
      return;
    case "Try":
      if (node.block) visit(node.block);
      if (node.param) visit(node.param);
      if (node.handler) visit(node.handler);
      return;
    case "Return":
    case "Throw":
    case "Info":
    case "Unary":
    case "IsNull":
    case "UpdateExpr":
      if (node.argument) visit(node.argument);
      return;
    case "Assign":
      visit(node.target);
      if (node.value) visit(node.value);
      return;
    case "ExprStmt":
    case "Paren":
      visit(node.expression);
      return;
    case "Update":
      visit(node.target);
      visitFields(node.fields, visit);
      return;
    case "Delete":
      visit(node.target);
      return;
    case "Client":
      for (const argument of node.args) visit(argument);
      return;
    case "ListLit":
      for (const element of node.elements) visit(element);
      return;
    case "MapLit":
      for (const entry of node.entries) {
        visit(entry.key);
        visit(entry.value);
      }
      return;
    case "Member":
      visit(node.object);
      visit(node.property);
      return;
    case "Call":
      visit(node.callee);
      for (const argument of node.args) visit(argument);
      return;
    case "Pair":
      visit(node.key);
      visit(node.value);
      return;
    case "Criteria":
      visitCriteria(node, visit);
      return;
    case "Binary":
      visit(node.left);
      visit(node.right);
      return;
    case "InlineIf":
    case "Ternary":
      visit(node.test);
      if (node.consequent) visit(node.consequent);
      if (node.alternate) visit(node.alternate);
      return;
    case "Insert":
      if (node.form) visit(node.form);
      visitFields(node.fields, visit);
      return;
    case "Task":
      for (const param of node.params) {
        if (param.value) visit(param.value);
        for (const value of param.more ?? []) visit(value);
      }
  }
}

function visitFields(fields: readonly RecordField[], visit: (child: SyntaxNode) => void): void {
  for (const field of fields) if (field.value) visit(field.value);
}

function visitCriteria(node: Criteria, visit: (child: SyntaxNode) => void): void {
  visit(node.object);
  if (node.criteria) visit(node.criteria);
  for (const key of node.sort ?? []) visit(key.expr);
  if (node.range) {
    visit(node.range.from);
    if (node.range.to) visit(node.range.to);
  }
}

/**
 * Visits a node and everything below it, parents first. `ancestors` runs from the root to the parent
 * and changes as the walk goes on: copy it to keep it. Answering false skips a node's children.
 */
export function walk(
  root: SyntaxNode,
  enter: (node: SyntaxNode, ancestors: readonly SyntaxNode[]) => boolean | void,
): void {
  // A stack of its own: a sum of ten thousand terms is a tree ten thousand nodes deep.
  const pending: SyntaxNode[] = [root];
  const depths = [0];
  const ancestors: SyntaxNode[] = [];
  const children: SyntaxNode[] = [];
  const collect = (child: SyntaxNode): void => void children.push(child);
  for (let node = pending.pop(); node; node = pending.pop()) {
    const depth = depths.pop() ?? 0;
    ancestors.length = depth;
    if (enter(node, ancestors) === false) continue;
    ancestors.push(node);
    forEachChild(node, collect);
    for (let child = children.pop(); child; child = children.pop()) {
      pending.push(child);
      depths.push(depth + 1);
    }
  }
}

/** The expression without the parentheses around it. */
export function unparen(expression: Expression): Expression;
export function unparen(expression: Expression | null | undefined): Expression | null;
export function unparen(expression: Expression | null | undefined): Expression | null {
  let inner = expression ?? null;
  while (inner?.type === "Paren") inner = inner.expression;
  return inner;
}

/** The names of `a.b.c`, root first; null when the chain begins with anything but a name. */
export function memberPath(expression: Expression | null | undefined): string[] | null {
  const names: string[] = [];
  let step = unparen(expression);
  while (step?.type === "Member") {
    names.push(step.property.name);
    step = unparen(step.object);
  }
  if (step?.type !== "Ident") return null;
  names.push(step.name);
  return names.reverse();
}

/** The name at the root of a chain of members, calls and criteria. */
export function rootIdent(expression: Expression | null | undefined): string | null {
  let step = unparen(expression);
  while (step) {
    switch (step.type) {
      case "Ident":
        return step.name;
      case "Member":
      case "Criteria":
        step = unparen(step.object);
        break;
      case "Call":
        step = unparen(step.callee);
        break;
      default:
        return null;
    }
  }
  return null;
}

/** Whether a chain of members and calls contains a record query. */
export function chainHasCriteria(expression: Expression): boolean {
  let step = expression;
  for (;;) {
    if (step.type === "Criteria") return true;
    if (step.type === "Member") step = step.object;
    else if (step.type === "Call") step = step.callee;
    else return false;
  }
}

/** Whether an expression ends with `sort by` or `range from`, which would take in what follows. */
export function endsInSort(expression: Expression): boolean {
  let last = expression;
  for (;;) {
    if (last.type === "Binary") last = last.right;
    else if (last.type === "Unary") last = last.argument;
    else return last.type === "Criteria" && (last.sort ?? last.range) !== undefined;
  }
}

const STATEMENT_TYPES: ReadonlySet<NodeType> = new Set<Statement["type"]>([
  "Assign",
  "Block",
  "Break",
  "Client",
  "Continue",
  "Delete",
  "Empty",
  "ErrorStmt",
  "ExprStmt",
  "ForEach",
  "Foreign",
  "FunctionDecl",
  "If",
  "Info",
  "Return",
  "Throw",
  "Try",
  "Update",
]);

export function isStatement(node: SyntaxNode): node is Statement {
  return STATEMENT_TYPES.has(node.type);
}
