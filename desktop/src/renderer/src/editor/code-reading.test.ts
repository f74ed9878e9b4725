import { EditorState, Text, type Extension } from "@codemirror/state";
import { EditorView } from "@codemirror/view";
import type { LintDiagnostic } from "@torvel/contracts/lint-diagnostic";
import { expect, onTestFinished, test } from "vitest";
import { foldOf } from "./folding.ts";
import { highlightToken, startHighlighting } from "./highlight.ts";
import { lintMarks, lintRange, setDiagnostics } from "./lint-marks.ts";
import { editorLockExtension, setLocked } from "./lock.ts";
import { secretChips } from "./secret-chips.ts";
import { findSecretSpans } from "./secret-spans.ts";

/** `word:class` for each token that isn't a sign. */
function coloured(code: string): string[] {
  const state = startHighlighting();
  return code.split("\n").flatMap((line) => {
    const tokens: string[] = [];
    for (let pos = 0; pos < line.length;) {
      const { end, tokenClass } = highlightToken(line, pos, state);
      if (tokenClass && /[\w"/*]/.test(line.slice(pos, end))) {
        tokens.push(`${line.slice(pos, end)}:${tokenClass}`);
      }
      pos = end;
    }
    return tokens;
  });
}

test("words take their colour from what stands beside them", () => {
  const cases: [code: string, ...tokens: string[]][] = [
    ["map Orders.Sync(int id, Orders rec)", "map:typeName", "Orders:call", "Sync:call"],
    ["f(Orders rec)", "f:call", "Orders:typeName", "rec:variable"],
    ["thisapp.Orders.Sync(1)", "thisapp:builtin", "Orders:call", "Sync:call", "1:number"],
    ["zoho.crm.getRecords()", "zoho:builtin", "crm:builtin", "getRecords:builtin"],
    ["x.trim().Total", "x:variable", "trim:builtinMethod", "Total:property"],
    ["rec = Orders[ID == 1]", "rec:variable", "Orders:form", "ID:variable", "1:number"],
    ["insert into Orders", "insert:keyword", "into:keyword", "Orders:form"],
    ["if(isnull(x)) return true", "if:keyword", "isnull:builtin", "x:variable"],
    ["list = ifnull(update,null)", "list:variable", "ifnull:builtin", "update:variable"],
    ["a /* b\nc */ d // e", "a:variable", "/* b:comment", "c */:comment", "d:variable"],
    ['a = "b\nc" + d', "a:variable", '"b:string', 'c":string', "d:variable"],
  ];
  for (const [code, ...tokens] of cases) {
    expect(coloured(code).slice(0, tokens.length), code).toEqual(tokens);
  }
});

test("a block folds from the line that names it", () => {
  const text = Text.of(["if(a)", "{", "  b = {1,2};", "}", "", "{", "  c;", "}", "x = [", "];"]);
  const folded = (line: number) => {
    const fold = foldOf(text, line);
    return fold && text.sliceString(fold.from, fold.to);
  };
  expect([1, 2, 3, 5, 6, 9].map(folded)).toEqual([
    "\n{\n  b = {1,2};\n",
    null,
    null,
    null,
    "\n  c;\n",
    "\n",
  ]);
});

const finding = (place: Partial<LintDiagnostic>): LintDiagnostic => ({
  ruleId: "DLG001",
  severity: "warning",
  message: "Use `trim`",
  line: 1,
  column: 1,
  endLine: 1,
  endColumn: 1,
  ...place,
});

test("a finding covers its range, else the word it begins at", () => {
  const text = Text.of(["total.Amount = 1;", "  x   "]);
  const cases: [place: Partial<LintDiagnostic>, covered: string | null][] = [
    [{ line: 0 }, null],
    [{ line: 3 }, null],
    [{ column: 7, endColumn: 13 }, "Amount"],
    [{ column: 7, endColumn: 3 }, "Amount"],
    [{ column: 14, endLine: 9 }, "= 1;"],
    [{ endLine: 2, endColumn: 4 }, "total.Amount = 1;\n  x"],
    [{ line: 2, endLine: 1, column: 3 }, "x"],
    [{ line: 2, endLine: 2, column: 99 }, " "],
  ];
  for (const [place, covered] of cases) {
    const range = lintRange(text, finding(place));
    expect(range && text.sliceString(range.from, range.to)).toBe(covered);
  }
});

function editor(code: string, extensions: Extension) {
  const state = EditorState.create({ doc: code, extensions });
  const view = new EditorView({ state, parent: document.body });
  onTestFinished(() => view.destroy());
  return view;
}

test("a fix is offered until the text changes", () => {
  const fix = { title: "Remove a blank", edits: [{ start: 1, end: 2, text: "" }] };
  const shown = { diagnostics: [finding({ fix })], inline: true, editable: true };
  const view = editor("a  = 1;", lintMarks(shown));
  const button = () => view.dom.querySelector<HTMLElement>(".tvx-lint-fix");
  view.dispatch({ changes: { from: 0, insert: "\n" } });
  expect(view.dom.querySelector(".tvx-lint-band")?.textContent).toContain("Use trim");
  expect(button()).toBeNull();
  view.dispatch({ changes: { from: 0, to: 1 } });
  view.dispatch({ effects: setDiagnostics.of(shown) });
  button()?.click();
  expect(view.state.doc.toString()).toBe("a = 1;");
});

test("a locked editor takes only its host's text", () => {
  const view = editor(
    "old",
    editorLockExtension((change) => change.isUserEvent("host")),
  );
  const insert = (userEvent?: string) => {
    view.dispatch({ changes: { from: 0, insert: "x" }, ...(userEvent && { userEvent }) });
    return view.state.doc.toString();
  };
  expect([insert(), insert("host")]).toEqual(["old", "xold"]);
  view.dispatch({ effects: setLocked.of(false) });
  expect(insert()).toBe("xxold");
});

test("secrets are neither in the page nor in what is copied", () => {
  const key = "sk_live_4eC39HqLyjWDarjtT1zdp7dc";
  const code = `a = "${key}";\nb = "${key}";\nc = "TORVEL_SECRET_0a1b2c3d";`;
  const view = editor(code, secretChips({ spans: findSecretSpans(code) }));
  expect(view.dom.querySelectorAll(".tvx-secret")).toHaveLength(3);
  expect(view.dom.outerHTML).not.toContain(key);
  const copied = view.state
    .facet(EditorView.clipboardOutputFilter)
    .reduce((text, filter) => filter(text, view.state), code);
  expect(copied).toBe(
    'a = "TORVEL_SECRET_REDACTED";\nb = "TORVEL_SECRET_REDACTED";\nc = "TORVEL_SECRET_0a1b2c3d";',
  );
});
