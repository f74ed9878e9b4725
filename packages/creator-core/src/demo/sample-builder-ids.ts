/** What Creator's builder adds to the sample application: ids, and the order in which things were made. */
import { ACME_MODEL, ACME_OPS_APP } from "./sample-application.ts";
import { SAMPLE_MENU, type SampleMenu } from "./sample-menu.ts";

/** Builder ids by name: fields by `<form>.<field>`, functions by their qualified name. */
export interface BuilderIds {
  forms: Record<string, string>;
  /**
   * The form is part of the key because link names repeat across forms: Orders and Invoices both
   * have a Status. Only a form's own fields are numbered, not those within a subform.
   */
  fields: Record<string, string>;
  reports: Record<string, string>;
  pages: Record<string, string>;
  functions: Record<string, string>;
  workflows: Record<string, string>;
  schedules: Record<string, string>;
  actions: Record<string, string>;
  approvals: Record<string, string>;
  blueprints: Record<string, string>;
  batchWorkflows: Record<string, string>;
}

export interface BuilderMeta {
  appLinkName: string;
  owner: string;
  applicationId: string;
  /** Every id begins with these digits; nine or more follow. */
  idPrefix: string;
  ids: BuilderIds;
  menu: SampleMenu;
  /**
   * Differs from the order of an export, which sorts by name. It is written by hand, so a new form
   * must be added to it.
   */
  formCreationOrder: string[];
  /**
   * Functions without a namespace, such as Text_Regex_Extract, have no entry here.
   */
  namespaceCreationOrder: string[];
}

const ID_PREFIX = "4185073000";

/** Numbers go on from bucket to bucket, as Creator hands them out. */
function numbered(): BuilderIds {
  // Shared by all calls of ids. The first form gets 2001, padded to nine digits behind the prefix:
  // 4185073000000002001.
  let last = 2000;
  // Counts up once per name, so a repeated name would use up two numbers and keep the later one.
  const ids = (names: string[]): Record<string, string> =>
    Object.fromEntries(
      names.map((name) => [name, ID_PREFIX + String((last += 1)).padStart(9, "0")]),
    );
  const linkNames = (items: readonly { linkName: string }[]): string[] =>
    items.map(({ linkName }) => linkName);
  // The properties below are evaluated from top to bottom, and that is the order of numbering:
  // twelve forms take 2001 to 2012, so the first field gets 2013. Adding a form or moving a
  // property shifts every id after it.
  const model = ACME_MODEL;
  return {
    forms: ids(linkNames(model.forms)),
    fields: ids(
      model.forms.flatMap((form) => linkNames(form.fields).map((f) => `${form.linkName}.${f}`)),
    ),
    reports: ids(linkNames(model.reports)),
    pages: ids(linkNames(model.pages)),
    functions: ids(model.functions.map(({ qname }) => qname)),
    workflows: ids(linkNames(model.workflows)),
    schedules: ids(linkNames(model.schedules)),
    actions: ids(linkNames(model.actions)),
    approvals: ids(linkNames(model.approvals)),
    blueprints: ids(linkNames(model.blueprints)),
    batchWorkflows: ids(linkNames(model.batchWorkflows)),
  };
}

/**
 * The application's own number, 1001, lies below the first one that numbered() hands out, so the
 * two can't clash.
 */
export const ACME_GENERATED: { readonly meta: BuilderMeta } = {
  meta: {
    appLinkName: ACME_OPS_APP.app,
    owner: ACME_OPS_APP.owner,
    applicationId: `${ID_PREFIX}000001001`,
    idPrefix: ID_PREFIX,
    ids: numbered(),
    menu: SAMPLE_MENU,
    formCreationOrder: [
      "Settings",
      "Audit_Log",
      "Customers",
      "Suppliers",
      "Products",
      "Inventory",
      "Orders",
      "Order_Items",
      "Invoices",
      "Purchase_Orders",
      "Support_Tickets",
      "Order_Tracking",
    ],
    namespaceCreationOrder: [
      "Helper",
      "Audit",
      "Integrations",
      "Notifications",
      "Customers",
      "Orders",
      "Invoices",
      "Inventory",
      "Purchasing",
      "Reports",
      "Support",
      "Test",
    ],
  },
};
