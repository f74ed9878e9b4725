/*
 * Holds `formatDeluge` to the layout that Creator prints, from blocks and tasks down to the spaces
 * around operators, signatures and comments. Most cases pair a script with its expected layout and
 * go through `expectLayout`. The last test covers texts that the formatter must not lay out at
 * all.
 */
import { expect, test } from "vitest";
import { formatDeluge } from "./formatter.ts";

function expectLayout(cases: Record<string, [string, string]>): void {
  for (const [title, [code, laidOut]] of Object.entries(cases)) {
    expect(formatDeluge(code), title).toBe(laidOut);
    // Laying out the result once more must change nothing, so every expected text is also tested
    // as input.
    expect(formatDeluge(laidOut), title).toBe(laidOut);
  }
}

test("statements and blocks get Creator's lines", () => {
  expectLayout({
    "nested blocks": [
      "if ( a>0 ) { b=1; c = 2; } else if(d) {\n\n} else e = 3;\r\n",
      "if(a > 0)\n{\n\tb = 1;\n\tc = 2;\n}\nelse if(d)\n{\n}\nelse e = 3;\n",
    ],
    try: ["try { a(); } catch(e) { }", "try \n{\n\ta();\n}\ncatch (e)\n{\n}"],
    loops: [
      "for each r in {1, 2} { for each index i in r { } }",
      "for each  r in {1,2}\n{\n\tfor each index i in r\n\t{\n\t}\n}",
    ],
    "a call written with new lines": ["x = f( a ,\n\tb +\n\tc );", "x = f(a,b + c);"],
    "lines without semicolons": ["x = 1\ny = 2", "x = 1\ny = 2"],
    "a map over several lines": ['m = {\n\t"a" : 1,\n\t"b" : {}\n};', 'm = {"a":1,"b":{}};'],
    "only white space": [" \n\t", ""],
  });
});

// The entries get lines of their own when the closing bracket stands on a later line than the
// opening one. That is why the insert written on one line stays there, while the `invokeurl` above
// it, which begins beside its bracket too, is spread out.
test("tasks and inserts have an entry a line", () => {
  expectLayout({
    invokeurl: [
      "r = invokeurl [\nurl: u\ntype :POST\ncontent-type : c\nreply to:d\nbody : {a : b}\n] ;",
      "r = invokeurl\n[\n\turl :u\n\ttype :POST\n\tcontent-type:c\n\treply to :d\n\tbody:{a:b}\n];",
    ],
    "an insert whose result is kept": [
      "id = insert into Orders [\nName = a\nTotal = b + 1\n];",
      "id = insert into Orders\n[\n\tName=a\n\tTotal=b + 1\n];",
    ],
    "commas between fields": [
      "insert into Orders [\nName = a,\nTotal = b,\n];\nsendmail\n[\nto : a,\n\tb,\ncc : c\n]",
      "insert into Orders\n[\n\tName=a,\n\tTotal=b,\n];\nsendmail\n[\n\tto :a,b,\n\tcc :c\n]",
    ],
    "an entry beside the bracket": [
      "r = invokeurl [ url: u\ntype: GET ];\ninsert into Orders [ A = 1 B = 2 ];",
      "r = invokeurl\n[\n\turl :u\n\ttype :GET\n];\ninsert into Orders[A = 1 B = 2];",
    ],
    "a mail in parentheses": [
      "sendmail (\nTo : a\nMessage : f(b)\n);",
      "sendmail\n(\n\tTo :a\n\tMessage :f(b)\n);",
    ],
    "a task within a call": [
      "f(invokeurl\n[\nurl :u\ntype :GET\n]);",
      "f(invokeurl\n[\n\turl :u\n\ttype :GET\n]);",
    ],
    "a comment beside the bracket": ["x = [ // why\na];", "x = [ // why\na];"],
  });
});

test("operators, signs and members are spaced as Creator does", () => {
  // The `=` after a member is tight, as in `r.Name=f`, but spaced after a member of `thisapp`. A
  // minus is tight before a number when no value precedes it, yet keeps its space before a
  // parenthesis.
  const line =
    "x=-1;a=b* -1;c=- (d+e);r . Name = f;thisapp.g=h;i=list [0 ] ;return(j) ;k = F[a] range from b to(c);";
  expect(formatDeluge(line).split("\n")).toEqual([
    "x = -1;",
    "a = b * -1;",
    "c = - (d + e);",
    "r.Name=f;",
    "thisapp.g = h;",
    "i = list[0];",
    "return (j);",
    "k = F[a] range from b to (c);",
  ]);
});

// Blanks in a signature are kept, or shrunk to one, rather than set by the usual rules. With a
// comment above it or a line comment within it, the usual rules apply, so `int a, int b` becomes
// `int a,int b`.
test("the signature stays as typed, on one line", () => {
  expectLayout({
    "over two lines": ["void  F.g (int a,\n\t string b)\n{ }", "void F.g (int a, string b)\n{\n}"],
    "words at the start of a line": ["void f(int\na)\n{\n}", "void f(int a)\n{\n}"],
    "below a comment": ["// c\nvoid f (int a, int b)\n{\n}", "// c\nvoid f(int a,int b)\n{\n}"],
    "around a comment": [
      "void f(int a, // first\n\tint b)\n{\n}",
      "void f(int a, // first\nint b)\n{\n}",
    ],
  });
});

test("comments stay where they say something, and tokens stay apart", () => {
  expectLayout({
    "beside a statement": ["x = 1;  // note\n// own\ny = 2;", "x = 1;  // note\n// own\ny = 2;"],
    "behind a brace": ["if(a) { // why\n}", "if(a)\n{\n\t// why\n}"],
    "a division before a comment": ["x = a /\n/* b */ c;", "x = a /\n/* b */ c;"],
    "a division before a comment in brackets": ["x = (a /\n/* b */ c);", "x = (a / /* b */ c);"],
    "two signs": ["x = - -a; y = a ! = b;", "x = - -a;\ny = a ! = b;"],
  });
});

test("text that is in doubt keeps its layout", () => {
  for (const text of [
    "f( a",
    "a }",
    "( a ]",
    'x = "a',
    "/* a",
    "x  = 'a",
    "x  = §;",
    'x = "a\\"',
  ]) {
    // The byte order mark and the carriage return go even here, because line ends are put right
    // before the text is judged. The blank before `b` shows that nothing else was touched.
    expect(formatDeluge(`\ufeff${text}\r\n b`)).toBe(`${text}\n b`);
  }
});
