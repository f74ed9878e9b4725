import { expect, test } from "vitest";
import type { LintField, LintSchema, ScriptKind } from "../deluge/lint/diagnostic.ts";
import { lintDeluge } from "../deluge/lint/engine.ts";
import type { AppModel, DsField, DsWorkflowAction } from "../model/app-model.ts";
import { GOLDEN_FUNCTIONS } from "./golden-plan.ts";
import { buildAcmeOpsVariant } from "./golden-variants.ts";

function lintField(field: DsField): LintField {
  const dataTypes = [
    "string",
    "bigint",
    "decimal",
    "record_id",
    "bool",
    "date",
    "datetime",
  ] as const;
  const more = ["list", "record_id_list", "map"] as const;
  return {
    type: field.type,
    dataType: [...dataTypes, ...more].find((type) => type === field.dataType) ?? "unknown",
    ...(field.lookup && { lookupForm: field.lookup.form, multi: field.lookup.multi }),
    mandatory: field.mandatory,
    hasDefault: field.initialValue !== undefined || field.formula !== undefined,
    ...(field.choices && { choices: field.choices }),
  };
}

function schemaOf({ forms, functions }: AppModel): LintSchema {
  return {
    forms: Object.fromEntries(
      forms.map((form) => [
        form.linkName,
        { fields: Object.fromEntries(form.fields.map((f) => [f.linkName, lintField(f)])) },
      ]),
    ),
    functions: Object.fromEntries(
      functions.map(({ qname, returnType, params }) => [
        qname.toLowerCase(),
        { qname, returnType, params: params.map(({ name, type }) => ({ name, type })) },
      ]),
    ),
  };
}

interface Script {
  name: string;
  context: ScriptKind;
  code: string;
  boundForm?: string | undefined;
}

function scriptsOf(model: AppModel): Script[] {
  const tasks = (
    context: ScriptKind,
    { linkName: name, form: boundForm }: { linkName: string; form?: string },
    actions: DsWorkflowAction[],
  ): Script[] => actions.map(({ code }) => ({ name, context, code, boundForm }));
  return [
    ...model.functions
      .filter(({ opaque }) => !opaque)
      .map(({ qname, code }): Script => ({ name: qname, context: "function", code })),
    ...model.workflows.flatMap((workflow) =>
      tasks(
        "workflow",
        workflow,
        workflow.events.flatMap(({ actions }) => actions),
      ),
    ),
    ...model.schedules.flatMap((schedule) => tasks("schedule", schedule, schedule.actions)),
    ...model.actions.flatMap((action) => tasks("action", action, action.actions)),
    ...model.batchWorkflows.flatMap((batch) => tasks("workflow", batch, batch.scripts)),
    ...model.pages.flatMap(({ linkName, snippets }) =>
      snippets.map(({ code }): Script => ({ name: linkName, context: "page_snippet", code })),
    ),
  ];
}

/** What a developer would see, as "<rule> in <script>". */
function findingsIn(model: AppModel, scripts = scriptsOf(model)): string[] {
  const schema = schemaOf(model);
  return scripts.flatMap(({ name, code, ...options }) =>
    lintDeluge(code, { schema, throwOnRuleError: true, ...options }).map(
      ({ ruleId }) => `${ruleId} in ${name}`,
    ),
  );
}

test("the linter finds the planted faults in the sample and nothing else", () => {
  expect(findingsIn(buildAcmeOpsVariant("pristine")).toSorted()).toEqual([
    "DLG004 in Integrations.Fetch_Exchange_Rate",
    "DLG036 in Integrations.Legacy_Payment_Alert",
    "DLG101 in Inventory.Stock_For_Warehouse",
    "DLG104 in Test.Smoke_Notifications",
    "DLG112 in Integrations.Legacy_Payment_Alert",
  ]);
});

test("the example feature's drafts have no fault in the application that they make", () => {
  const model = buildAcmeOpsVariant("golden-applied");
  const drafts = GOLDEN_FUNCTIONS.map(({ qname, code }): Script => ({
    name: qname,
    context: "function",
    code,
  }));
  expect(drafts).toHaveLength(15);
  expect(findingsIn(model, drafts)).toEqual([]);
});
