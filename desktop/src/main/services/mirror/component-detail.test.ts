/*
 * Pulls a model into a mirror on disk and checks what is read back through the index and the files
 * together. The helper opens the mirror and binds a file reader to its root, so that a test needs
 * to give just a component's ref. The tests cover scripts spread over several events, the way from
 * the model to mirror JSON and back, and what the different kinds answer, including a missing file
 * and an unknown name.
 */
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { ComponentRef } from "@torvel/contracts/creator/component-ref";
import type { OtherDetail } from "@torvel/contracts/mirror/component-detail";
import { ACME_MODEL } from "@torvel/creator-core/demo/sample-application";
import type { DsWorkflowAction } from "@torvel/creator-core/model/app-model";
import { expect, test } from "vitest";
import { getComponent } from "./component-detail.ts";
import {
  scheduleFromMirrorJson,
  workflowFromMirrorJson,
  workflowScriptFiles,
} from "./mirror-json.ts";
import { modelWith, openPulled } from "./test-mirror.ts";

async function openDetails(...args: Parameters<typeof openPulled>) {
  const { root, handle } = await openPulled(...args);
  // Keeps the contract of ReadMirrorFile: one last line break is taken off, and a file that can't
  // be read gives null instead of an error.
  const readFile = (path: string) => {
    try {
      return readFileSync(join(root, path), "utf8").replace(/\n$/, "");
    } catch {
      return null;
    }
  };
  const detail = (ref: ComponentRef) => getComponent(handle, ref, readFile);
  return { root, detail, other: (ref: ComponentRef) => detail(ref) as OtherDetail };
}

const script = (code: string): DsWorkflowAction => ({
  kind: "script",
  container: "custom deluge script",
  code,
  raw: "",
});

test("a workflow's scripts are counted over all its events", async () => {
  const { other } = await openDetails(
    modelWith([], {
      workflows: [
        {
          linkName: "Check",
          type: "form",
          form: "Orders",
          recordEvent: "on add",
          events: [
            { event: "on validate", actions: [script("info 1;")] },
            { event: "on success", actions: [script("info 2;"), script("info 3;")] },
          ],
        },
      ],
    }),
  );
  // The name is asked for in lower case although the model says "Check". Indexes run on over the
  // events: the second event starts at 1, not at 0.
  const { scripts, json } = other({ kind: "workflow", name: "check" });
  expect(scripts?.map(({ index, event, code }) => [index, event, code])).toEqual([
    [0, "on validate", "info 1;"],
    [1, "on success", "info 2;"],
    [2, "on success", "info 3;"],
  ]);

  expect(workflowScriptFiles(json!, "mirror/a/b.json")).toHaveLength(3);
  // Mirrors are shared, and this one names a file of the computer.
  const outside = json!.replace('"file": "', '"file": "../../../');
  expect(workflowScriptFiles(outside, "mirror/a/b.json")).toEqual([]);
});

test("the mirror of a workflow or schedule gives the application's own definition", async () => {
  const { other } = await openDetails();
  // The trip through JSON drops properties that are undefined, and the reviver removes range and
  // raw wherever they stand, so that neither counts in the comparison.
  const definition = <T extends object>(item: T): unknown =>
    JSON.parse(JSON.stringify(item), (key, value) => {
      if (key === "range" || key === "raw") return undefined;
      return value;
    });
  for (const [kind, items, read] of [
    ["workflow", ACME_MODEL.workflows, workflowFromMirrorJson],
    ["schedule", ACME_MODEL.schedules, scheduleFromMirrorJson],
  ] as const) {
    for (const item of items) {
      const { json = "", scripts = [] } = other({ kind, name: item.linkName });
      // The script texts get extra Windows line breaks at their end; the definition must come out
      // equal all the same.
      const texts = scripts.map(({ code }) => `${code}\r\n\r\n`);
      expect(definition(read(json, texts)!), item.linkName).toEqual(definition(item));
    }
  }
});

test("each kind shows what its files hold", async () => {
  const { root, detail, other } = await openDetails();
  // The report is asked for without its form, which the answer's ref must then name.
  const report = other({ kind: "report", name: "All_Orders" });
  expect(report).toMatchObject({ ref: { parent: "Orders" }, title: "All Orders" });
  expect(JSON.parse(report.json!)).toMatchObject({ linkName: "All_Orders" });
  expect(report).not.toHaveProperty("code");

  const field = other({ kind: "field", parent: "Orders", name: "Status" });
  expect(JSON.parse(field.json!)).toMatchObject({ type: "picklist", form: "Orders" });

  const { json = "" } = other({ kind: "variable", name: "company.name" });
  expect(JSON.parse(json)).toEqual({ name: "company.name", valueLiteral: '"Acme"' });

  expect(detail({ kind: "form", name: "Invoices" })).toMatchObject({
    reports: expect.arrayContaining(["All_Invoices"]),
  });

  // The file goes after the pull, so the index still knows the function: signature data and
  // callers remain, and only the code is empty. A name that the index doesn't know gives null
  // instead.
  rmSync(join(root, "mirror/functions/Audit/Log.deluge"));
  expect(detail({ kind: "function", name: "audit.log" })).toMatchObject({
    qname: "fn:Audit.Log",
    code: "",
    path: "mirror/functions/Audit/Log.deluge",
    calledBy: expect.arrayContaining(["batch:Refresh_Customer_Metrics", "fn:Inventory.Adjust"]),
  });
  expect(detail({ kind: "function", name: "Nobody" })).toBeNull();
});
