/*
 * Checks the path planning and the rendering of the mirror against one small model whose names
 * collide, miss their form or need escaping. The model is rendered once when the module loads, and
 * the first tests read that shared result: which paths exist, what the files hold, and how a path
 * leads back to its component. The later tests need no rendered files and call `safeSegment` and
 * `buildPlan` directly, the last one with files that a mirror already holds.
 */
import { describe, expect, test } from "vitest";
import { emptyModel, type AppModel, type DsFunction } from "../model/app-model.ts";
import { buildPlan, componentForPath, safeSegment } from "./plan.ts";
import { renderMirrorFiles } from "./render.ts";

function fn(qname: string, code = `void ${qname}()\n{\n}`): DsFunction {
  // The capture group keeps all that follows the first dot in one piece: `Util.calc` gives `Util`
  // and `calc`, and `a.b.c` would give `a` and `b.c`. A name without a dot has a null namespace
  // and lands in `_global`.
  const [namespace, name] = qname.includes(".") ? qname.split(/\.(.*)/s) : [null, qname];
  return {
    qname,
    namespace: namespace ?? null,
    name: name ?? "",
    returnType: "void",
    params: [],
    signature: code.split("\n")[0]!,
    code,
    opaque: false,
  };
}

const script = (code: string, event?: string) => ({
  kind: "script" as const,
  container: "custom deluge script",
  code,
  raw: code,
  ...(event !== undefined && { event }),
});

const orders: AppModel["forms"][number] = {
  linkName: "Orders",
  displayName: "Orders",
  stateless: false,
  fields: [],
  actions: { onAdd: [], onEdit: [] },
  extra: {},
};

/**
 * The workflow says `orders` where the form is `Orders`, `Cleanup` has an empty form, and the
 * approval names a form that the list of forms lacks. Each of these takes another way through the
 * planner's choice of folder.
 */
const model: AppModel = {
  ...emptyModel(),
  header: { displayName: "Shop", generatedOn: "today" },
  forms: [orders],
  functions: [fn("Util.calc"), fn("util.Calc"), fn("UTIL.calc"), fn("con")],
  workflows: [
    {
      linkName: "On_Order",
      type: "form",
      form: "orders",
      events: [
        { event: "on add", actions: [script("a = 1;\r\nb = 2;"), script("c = 3;")] },
        {
          event: "on user input",
          field: "Status",
          actions: [{ kind: "sendmail", code: "sendmail [ ]", raw: "" }, script("")],
        },
      ],
    },
    { linkName: "Cleanup", type: "form", form: "", events: [] },
  ],
  schedules: [{ linkName: "Nightly", start: "now", status: "active", actions: [script("x = 1;")] }],
  approvals: [{ linkName: "Big", form: "Ghost", scripts: [script("y = 1;")], raw: "broken" }],
  pages: [
    {
      linkName: "Home",
      params: [],
      zml: '<zml><dsp id="s.1"><![CDATA[info 1;]]></dsp></zml>',
      snippets: [{ id: "s.1", kind: "html", code: "info 1;" }],
      embeddedReports: [],
    },
  ],
  rawSections: [
    {
      name: "web",
      text: 'web\n{\n\tforms\n\t{\n\t\tform ORDERS\n\t\t{\n\t\t\tlabel placement = left\n\t\t}\n\t\tform Ghost\n\t\t{\n\t\t\ta = "1"\n\t\t}\n\t}\n}',
    },
    {
      name: "share_settings",
      text: 'share_settings\n{\n\t"Sales: all"\n\t{\n\t\tx = "1"\n\t}\n\troles\n\t{\n\t\tboss\n\t}\n}',
    },
  ],
};
const files = renderMirrorFiles(model);

test("every component has its own file, whatever its name", () => {
  // The order counts too, as it is the order in which the renderer adds files. `UTIL.calc` goes to
  // the folder spelled `Util`, the first spelling seen; there `calc` and `calc~2` are taken when
  // case is ignored, so it becomes `calc~3`. `con` gets an underscore because Windows reserves it.
  expect(Object.keys(files).filter((path) => !path.endsWith(".json"))).toEqual([
    "functions/Util/calc.deluge",
    "functions/Util/Calc~2.deluge",
    "functions/Util/calc~3.deluge",
    "functions/_global/con_.deluge",
    "forms/Orders/workflows/On_Order.on_add.deluge",
    "forms/Orders/workflows/On_Order.on_add.2.deluge",
    "forms/Orders/workflows/On_Order.on_user_input_of_Status.deluge",
    "schedules/Nightly.deluge",
    "forms/Ghost/approvals/Big.script.deluge",
    "pages/Home/page.zml",
    "pages/Home/snippets/s.1.deluge",
  ]);
  expect(Object.keys(files).filter((path) => path.endsWith(".json"))).toEqual([
    "app.json",
    "forms/Orders/form.json",
    "forms/Orders/workflows/On_Order.json",
    "forms/_unbound/workflows/Cleanup.json",
    "schedules/Nightly.json",
    "forms/Ghost/approvals/Big.json",
    "pages/Home/page.json",
    "navigation/web.json",
    "permissions/profiles/Profile__Sales__all.json",
    "permissions/roles.json",
  ]);
  // The clone is another object with equal values, so the result must not hang on the identity of
  // the model.
  expect(renderMirrorFiles(structuredClone(model))).toEqual(files);
});

test("files say what the component is, and hold its scripts apart", () => {
  expect(files["forms/Orders/workflows/On_Order.on_add.deluge"]).toBe("a = 1;\nb = 2;\n");
  // The whole text is compared, so the order of members and the indentation are fixed as well. The
  // `sendmail` action stays inline and uses up no script file, while the empty script after it
  // still gets one.
  expect(files["forms/Orders/workflows/On_Order.json"]).toBe(`{
  "linkName": "On_Order",
  "type": "form",
  "form": "orders",
  "events": [
    {
      "event": "on add",
      "actions": [
        {
          "kind": "script",
          "container": "custom deluge script",
          "file": "On_Order.on_add.deluge"
        },
        {
          "kind": "script",
          "container": "custom deluge script",
          "file": "On_Order.on_add.2.deluge"
        }
      ]
    },
    {
      "event": "on user input",
      "field": "Status",
      "actions": [
        {
          "kind": "sendmail",
          "code": "sendmail [ ]"
        },
        {
          "kind": "script",
          "container": "custom deluge script",
          "file": "On_Order.on_user_input_of_Status.deluge"
        }
      ]
    }
  ]
}
`);
  expect(files["pages/Home/page.zml"]).toBe(
    '<zml><dsp id="s.1"><![CDATA[<!-- torvel:snippet s.1 (snippets/s.1.deluge) -->]]></dsp></zml>\n',
  );
  const read = (path: string) => JSON.parse(files[path]!) as Record<string, unknown>;
  // The section writes `ORDERS` and the form is called `Orders`; layouts are matched by lower
  // case.
  expect(read("forms/Orders/form.json")["layouts"]).toEqual({ web: { "label placement": "left" } });
  expect(read("navigation/web.json")).toEqual({
    "forms (not in this app)": { "form Ghost": { a: "1" } },
  });
  expect(read("forms/Ghost/approvals/Big.json")["definition"]).toEqual(["broken"]);
  expect(read("permissions/profiles/Profile__Sales__all.json")).toEqual({
    name: "Sales: all",
    type: "Profile",
    x: "1",
  });
  expect(files["app.json"]).not.toContain("today");
});

test("each file leads back to its component", () => {
  const names = {
    "functions/Util/Calc~2.deluge": "util.Calc",
    "functions/_global/con_.deluge": "con",
    "forms/Orders/workflows/On_Order.on_add.2.deluge": "On_Order",
    "pages/Home/page.zml": "Home",
    "pages/Home/snippets/s.1.deluge": "s.1",
  };
  for (const [path, name] of Object.entries(names)) {
    expect(componentForPath(path, model)?.name, path).toBe(name);
  }
  // Variables and connections have `app.json` as their primary file and the first of them would
  // own it; this model has none.
  expect(componentForPath("app.json", model)).toBeNull();
});

describe("names made to hurt", () => {
  // Each `ä` takes two bytes in UTF-8, so the limit of 120 bytes leaves 60 of the 300.
  const long = "ä".repeat(300);
  // A run of forbidden characters becomes one underscore, but spaces are replaced in a later step.
  // That is why `" <` between the two words gives three underscores, while the `>?` at the end
  // gives one.
  const cases: Record<string, string> = {
    "../x": "_._x",
    "..": "_",
    ".": "_",
    " ": "_",
    "a/b:c": "a_b_c",
    "\\\\server\\share": "_server_share",
    ".git": "_git",
    "Util..": "Util_",
    LPT1: "LPT1_",
    'a "quoted" <name>?': "a__quoted___name_",
    "a\u0000b\nc": "a_b_c",
    [long]: "ä".repeat(60),
  };
  test.each(Object.entries(cases))("%j", (name, segment) => {
    expect(safeSegment(name)).toBe(segment);
  });

  test("long names that begin alike get files of their own", () => {
    // The letters that differ lie beyond the cut, so both names shorten to the same segment and
    // only the allocator's number tells them apart.
    const [first, second] = buildPlan({
      ...emptyModel(),
      functions: [fn(`${long}a`), fn(`${long}b`)],
    }).functions;
    expect(second).toBe(first?.replace(".deluge", "~2.deluge"));
  });
});

test("a part of the application keeps the files that the mirror has", () => {
  const known = {
    paths: ["functions/Util/calc.deluge", "functions/Util/Calc~2.deluge", "forms/Orders/form.json"],
    stems: new Map([
      ["fn:Util.calc", "functions/Util/calc"],
      ["fn:util.Calc", "functions/Util/Calc~2"],
      ["form:Orders", "forms/Orders"],
    ]),
  };
  // `util.Calc` has a known stem and keeps it. `uTil.CALC` is new: its folder takes the known
  // spelling `Util`, and as `calc` and `calc~2` are taken it gets `CALC~3`. The part has no forms,
  // so the workflow finds `forms/Orders` through the known stem.
  const part = { ...emptyModel(), functions: [fn("util.Calc"), fn("uTil.CALC")] };
  expect(buildPlan({ ...part, workflows: model.workflows.slice(0, 1) }, known)).toMatchObject({
    functions: ["functions/Util/Calc~2.deluge", "functions/Util/CALC~3.deluge"],
    workflows: [{ json: "forms/Orders/workflows/On_Order.json" }],
  });
});
