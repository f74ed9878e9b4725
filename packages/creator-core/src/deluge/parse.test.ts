import { expect, test } from "vitest";
import { parseDelugeFull } from "./parse.ts";
import type { SyntaxNode } from "./syntax-tree.ts";
import { tokenizeDeluge } from "./tokenizer.ts";
import { childrenOf, walk } from "./tree.ts";
import { processorMs } from "../test-processor-time.ts";

/** A node with its children in brackets; leaves as written, operators by their sign. */
function shape(node: SyntaxNode, text: string): string {
  const children = childrenOf(node).map((child) => shape(child, text));
  switch (node.type) {
    case "Program":
      return children.join(" ");
    case "Ident":
    case "Literal":
      return text.slice(node.start, node.end);
    case "Binary":
    case "Unary":
    case "UpdateExpr":
      return `(${[node.op, ...children].join(" ")})`;
    case "ExprStmt":
      return children.join(" ");
    default:
      return children.length > 0 ? `${node.type}[${children.join(" ")}]` : node.type;
  }
}

function read(text: string): { tree: string; errors: string[] } {
  const { program, errors } = parseDelugeFull(text);
  return {
    tree: shape(program, text),
    errors: errors.map((error) => `${error.start}-${error.end} ${error.message}`),
  };
}

test.each([
  ["a || b && c;", "(&& (|| a b) c)"],
  ["x = !a || b;", "Assign[x (|| (! a) b)]"],
  ['x = !y == "a" && not z in w;', 'Assign[x (&& (! (== y "a")) (! (in z w)))]'],
  ["x = a == !b;", "Assign[x (== a (! b))]"],
  ["x = -a * b + c % d;", "Assign[x (+ (* (- a) b) (% c d))]"],
  ["x = a not in b;", "Assign[x (not in a b)]"],
  [
    "if (a = 1) {} else if (b is not null) {} else x = 1;",
    "If[(= a 1) Block IsNull[b] Block Assign[x 1]]",
  ],
  ["if(x, 1, 2);", "InlineIf[x 1 2]"],
  [
    "F[a == 1 && b > 3] sort by c desc, d range from 1 to 10;",
    "Criteria[F (&& (== a 1) (> b 3)) c d 1 10]",
  ],
  [
    "x = F[ID > 0].Name sort by Name;",
    "Assign[x Criteria[Member[Criteria[F (> ID 0)] Name] Name]]",
  ],
  ["x = F[a\n in b && c\n contains d];", "Assign[x Criteria[F (&& (in a b) (contains c d))]]"],
  ["update F[ID == x] [N = 1, M = 2]", "Update[Criteria[F (== ID x)] 1 2]"],
  ["update rec [N = 1];", "Update[rec 1]"],
  ["delete from F[ID == 1];", "Delete[Criteria[F (== ID 1)]]"],
  ["x = {total: sum(a), b: List:String()};", "Assign[x MapLit[total Call[sum a] b Call[List]]]"],
  ["x = {}; y = {a: 1, b: {c, d}};", "Assign[x ListLit] Assign[y MapLit[a 1 b ListLit[c d]]]"],
  [
    "x = List:String(); input.Name:ui.add(1);",
    "Assign[x Call[List]] Call[Member[Member[Member[input Name] ui] add] 1]",
  ],
  ['sendmail [ from: a to: b, c subject: "s" ]', 'Task[a b c "s"]'],
  ["x = insert into F [ N = 1 M = 2 ];", "Assign[x Insert[F 1 2]]"],
  [
    "for each index i in l { break; } for each r in F[ID != 0] { info r.a; }",
    "ForEach[i l Block[Break]] ForEach[r Criteria[F (!= ID 0)] Block[Info[Member[r a]]]]",
  ],
  ["try { } catch (e) { throw e; }", "Try[Block e Block[Throw[e]]]"],
  [
    'info = 1; info.x = 2; alert "a"; hide A, B; cancel submit; notify "x";',
    'Assign[info 1] Assign[Member[info x] 2] Client["a"] Client[A B] Client Client["x"]',
  ],
  [
    "while (a) { b(); } do { } while (x); switch (a) { case 1: break; default: c(); }",
    "Foreign[Block[Call[b]]] Foreign[Block] Foreign[Block[Foreign Break Foreign Call[c]]]",
  ],
  ["for (i = 0; i < 3; i++) { } for i in 1..3 { }", "Foreign[Block] Foreign[Block]"],
  ["x = a ? b : c; y = function(a) { return a; };", "Assign[x Ternary[a b c]] Assign[y Lambda]"],
  ["// only\n/* comments */", ""],
])("reads %s", (text, tree) => {
  expect(read(text)).toEqual({ tree, errors: [] });
});

test.each([
  ["x = 5\ny = 6;", "Assign[x 5] Assign[y 6]", ["4-5 Missing ';' at end of statement"]],
  ["x = 5 y = 6;", "Assign[x 5]", ["6-7 Unexpected 'y'"]],
  ["x = ;", "Assign[x]", ["2-3 Missing value after assignment"]],
  ["x = ?", "Assign[x ErrorExpr]", ["4-5 Unexpected '?'", "4-5 Missing ';' at end of statement"]],
  ["x = (a = 1);", "Assign[x Paren[a]]", ["7-8 Expected ')' but found '='", "7-8 Unexpected '='"]],
  ["} a();", "Call[a]", ["0-1 Unexpected '}' (no matching '{')"]],
  ["if (a) { b();", "If[a Block[Call[b]]]", ["7-8 Expected '}' to close the block"]],
  [
    "if (a) {} else {} else {}",
    "If[a Block Block] ErrorStmt",
    ["18-22 'else' without a matching 'if'"],
  ],
  ["catch (e) {}", "Try[e Block]", ["0-5 'catch' without a matching 'try'"]],
  ["f(, a,);", "Call[f a]", ["2-3 Empty argument", "5-6 Trailing comma"]],
  [
    "f(a b);",
    "Call[f a]",
    [
      "4-5 Expected ',' or ')' but found 'b'",
      "4-5 Expected ')' but found 'b'",
      "4-5 Unexpected 'b'",
    ],
  ],
  ["x = F[a == 1 b];", "Assign[x Criteria[F (== a 1)]]", ["13-14 Unexpected 'b'"]],
  [
    "x = if(a, 1);",
    "Assign[x InlineIf[a 1]]",
    ["4-6 if(condition, value_if_true, value_if_false) needs three arguments"],
  ],
  [
    "r = invokeurl [ url: u type: GET headers: ]\nx = 1;",
    "Assign[r Task[u GET]] Assign[x 1]",
    ["42-43 Missing ';' at end of statement"],
  ],
  [
    'insert into F [ N M = 2\n O "x" ]',
    "Insert[F]",
    ["18-19 Expected '=' after field 'N'", "27-30 Expected '=' after field 'O'"],
  ],
  ["x = a is not empty;", "Assign[x a]", ["6-8 Unexpected 'is'"]],
  [
    'x = "a',
    'Assign[x "a]',
    ['4-5 String is not closed (missing ")', "5-6 Missing ';' at end of statement"],
  ],
  ["a(); /*/", "Call[a]", ["5-7 Comment is not closed (missing */)"]],
  ["x = é;", "Assign[x ErrorExpr]", ["4-5 Unexpected character 'é'"]],
])("goes on after %s", (text, tree, errors) => {
  expect(read(text)).toEqual({ tree, errors });
});

test("reads a function with its signature", () => {
  const { program } = parseDelugeFull(
    "void ns.fn(int a, list:string b = {1, 2}, key-value c,) { int g(d) { } }",
  );
  const fn = program.body[0];
  expect(fn).toMatchObject({
    type: "FunctionDecl",
    returnType: "void",
    name: "ns.fn",
    nested: false,
    params: [
      { type: "int", name: "a", hasDefault: false },
      { type: "list:string", name: "b", hasDefault: true },
      { type: "key-value", name: "c" },
    ],
    body: { body: [{ type: "FunctionDecl", nested: true, params: [{ type: "", name: "d" }] }] },
  });
});

test("keeps the keys of a task", () => {
  const text =
    "sendmail\n[\n from: a\n to:\n subject: b\n content type: HTML\n Content-Type: x, y\n]";
  const statement = parseDelugeFull(text).program.body[0];
  const task = statement?.type === "ExprStmt" ? statement.expression : null;
  const params = task?.type === "Task" ? task.params : [];
  expect(params.map(({ key, value, more }) => [key, value !== null, more?.length ?? 0])).toEqual([
    ["from", true, 0],
    ["to", false, 0],
    ["subject", true, 0],
    ["content type", true, 0],
    ["content-type", true, 1],
  ]);
});

const REALISTIC = `map Orders.submit(int order_id, string note)
{
	result = Map();
	order = Orders[ID == order_id && Status != "Closed"];
	if(order.count() > 0 && (note != null || order.Total >= 1000))
	{
		for each item in order.Items
		{
			total = ifnull(total,0) + item.Price * item.Quantity;
		}
		response = invokeurl
		[
			url :"https://example.com/orders/" + order_id
			type :POST
			parameters:{"total":total,"note":note}.toString()
			connection:"books"
		];
		insert into Log
		[
			Added_User = zoho.loginuser
			Message = "Sent \\"" + note + "\\" // not a comment"
		]
	}
	else if(note is null)
	{
		sendmail
		[
			from :zoho.adminuserid
			to :"a@example.com"
			subject :"Empty"
			message :"<b>" + order_id + "</b>"
		]
	}
	return result;
}`;

test("reads a realistic function without a problem", () => {
  expect(read(REALISTIC).errors).toEqual([]);
});

test("reads any damaged script to its end, parents before their nodes", () => {
  let seed = 11;
  const random = (below: number): number => {
    seed = (seed * 48271) % 0x7fffffff;
    return seed % below;
  };
  const pieces = [
    "(",
    ")",
    "[",
    "]",
    "{",
    "}",
    ";",
    ",",
    '"',
    "/*",
    " if ",
    " in ",
    "=",
    ":",
    "?",
    "",
    "",
  ];
  for (let round = 0; round < 400; round++) {
    let text = REALISTIC;
    for (let change = 0; change < 4; change++) {
      const at = random(text.length);
      text = text.slice(0, at) + pieces[random(pieces.length)] + text.slice(at + random(12));
    }
    const { program, errors, tokens } = parseDelugeFull(text);
    expect(tokens.map((token) => token.value).join("")).toBe(text);
    expect(errors.every((error) => error.start <= error.end && error.end <= text.length)).toBe(
      true,
    );
    walk(program, (node, ancestors) => {
      const parent = ancestors.at(-1);
      if (parent && node.start < parent.start) {
        throw new Error(`${node.type} leaves its ${parent.type} in:\n${text}`);
      }
    });
  }
});

test("takes no longer for unclosed brackets", () => {
  for (const text of ["if (;\n".repeat(20_000), "if (x;\n".repeat(20_000) + ")".repeat(20_000)]) {
    // Looking for each bracket's partner anew takes a hundred times as long as tokenizing.
    const tokenizing = processorMs(() => tokenizeDeluge(text));
    expect(processorMs(() => parseDelugeFull(text))).toBeLessThan(30 * tokenizing);
  }
});
