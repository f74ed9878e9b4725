/** The sections of the sample's export that Torvel keeps as text: permissions, looks and layouts. */
import { columnText } from "../ds/write-components.ts";
import type {
  DsConnection,
  DsConnector,
  DsForm,
  DsRawSection,
  DsReport,
} from "../model/app-model.ts";
import { type MenuItem, SAMPLE_MENU } from "./sample-menu.ts";

/** A block as the export nests it, one tab deeper than its header. */
function block(header: string, lines: string[]): string[] {
  return [header, "{", ...lines.map((line) => `\t${line}`), "}"];
}

function group(header: string, lines: string[]): string[] {
  return [header, "(", ...lines.map((line) => `\t${line}`), ")"];
}

/** A section's text begins at its header; the writer puts the tab before it. */
function rawSection(name: string, lines: string[]): DsRawSection {
  return { name, text: block(name, lines).join("\n\t") };
}

const ALL_RIGHTS = ["Create", "Viewall", "Modifyall", "Deleteall", "Export", "Import", "Tab"];

interface Profile {
  name: string;
  type: string;
  description: string;
  /** Forms with what the profile may do there; the reports follow their form. */
  forms: Record<string, string[]>;
}

function profiles(forms: readonly DsForm[]): Profile[] {
  const everywhere = (rights: string[]): Record<string, string[]> =>
    Object.fromEntries(forms.map(({ linkName }) => [linkName, rights]));
  return [
    {
      name: "Administrator",
      type: "Users_Permissions",
      description: "May do everything.",
      forms: everywhere(ALL_RIGHTS),
    },
    {
      name: "Ops Manager",
      type: "Users_Permissions",
      description: "Runs orders, stock and invoices.",
      forms: { ...everywhere(["Create", "Viewall", "Modifyall", "Export", "Tab"]), Settings: [] },
    },
    {
      name: "Support Agent",
      type: "Users_Permissions",
      description: "Answers tickets and looks orders up.",
      forms: {
        Customers: ["Viewall", "Tab"],
        Orders: ["Viewall", "Tab"],
        Support_Tickets: ["Create", "Viewall", "Modifyall", "Tab"],
      },
    },
    {
      name: "Customer",
      type: "Customer_Portal",
      description: "Sees its own orders and invoices.",
      forms: { Invoices: ["Tab"], Orders: ["Tab"], Support_Tickets: ["Create", "Tab"] },
    },
  ];
}

function shareSettings(forms: readonly DsForm[], reports: readonly DsReport[]): DsRawSection {
  return rawSection(
    "share_settings",
    profiles(forms).flatMap((profile) =>
      block(`"${profile.name}"`, [
        `name = "${profile.name}"`,
        `type = "${profile.type}"`,
        `description = "${profile.description}"`,
        ...block(
          "ModulePermissions",
          Object.entries(profile.forms).flatMap(([form, rights]) =>
            block(form, [
              `enabled = {${rights.map((right) => `"${right}"`).join(",")}}`,
              ...block(
                "ReportPermissions",
                reports
                  .filter((report) => report.form === form && rights.length > 0)
                  .map((report) => `${report.linkName} = {"View"}`),
              ),
            ]),
          ),
        ),
      ]),
    ),
  );
}

function layoutSection(
  device: "web" | "phone" | "tablet",
  forms: readonly DsForm[],
  reports: readonly DsReport[],
): DsRawSection {
  const menuItem = ([kind, linkName, icon]: MenuItem): string[] =>
    block(`${kind} ${linkName}`, [`icon = "${icon}"`]);
  return rawSection(device, [
    ...block(
      "forms",
      forms.flatMap(({ linkName, stateless }) =>
        block(`form ${linkName}`, [
          `label placement = ${device === "web" && !stateless ? "left" : "auto"}`,
        ]),
      ),
    ),
    ...block(
      "reports",
      reports.flatMap(({ linkName, columns }) =>
        block(`report ${linkName}`, [
          ...group("quickview", [
            ...group("layout", [
              ...group("datablock1", [...group("fields", columns.map(columnText))]),
            ]),
          ]),
        ]),
      ),
    ),
    ...block("menu", [
      ...SAMPLE_MENU.spaces.flatMap((space) =>
        block(
          `space ${space.name}`,
          space.sections.flatMap((section) =>
            block(`section ${section.name}`, section.items.flatMap(menuItem)),
          ),
        ),
      ),
      ...block("unused", SAMPLE_MENU.unused.flatMap(menuItem)),
    ]),
  ]);
}

export function sampleSections(
  forms: readonly DsForm[],
  reports: readonly DsReport[],
): DsRawSection[] {
  return [
    shareSettings(forms, reports),
    rawSection("customize", ["new theme = 23", 'font = "lato"', 'color options = "#8A5CE6"']),
    layoutSection("web", forms, reports),
    layoutSection("phone", forms, reports),
    layoutSection("tablet", forms, reports),
    rawSection("reports configuration", ['Key = "TORVEL_SECRET_1fc6bda2"']),
  ];
}

export const SAMPLE_CONNECTORS: DsConnector[] = [
  {
    linkName: "payments_gateway_connector",
    displayName: "Payments Gateway",
    authType: "oauth2",
    configuration: {
      "client id": "acme-ops-payments",
      "client secret": "TORVEL_SECRET_534c9dff",
      "authorize url": "https://payments.example.com/oauth/authorize",
      "access token url": "https://payments.example.com/oauth/token",
      scopes: '{"captures.write","refunds.write"}',
    },
    bareValues: ["scopes"],
  },
  {
    linkName: "slack_ops_connector",
    displayName: "Slack Ops Bot",
    authType: "oauth2",
    configuration: {
      "client id": "acme-ops-slack",
      "client secret": "TORVEL_SECRET_e2bd8c01",
      "authorize url": "https://slack.com/oauth/v2/authorize",
      "access token url": "https://slack.com/api/oauth.v2.access",
      scopes: '{"chat:write"}',
    },
    bareValues: ["scopes"],
  },
];

export const SAMPLE_CONNECTIONS: DsConnection[] = [
  {
    linkName: "payments_gateway",
    displayName: "Payments Gateway",
    customConnector: "payments_gateway_connector",
    permissions: ["captures.write", "refunds.write"],
  },
  {
    linkName: "slack_ops",
    displayName: "Slack Ops",
    customConnector: "slack_ops_connector",
    permissions: ["chat:write"],
  },
  {
    linkName: "zoho_books",
    displayName: "Zoho Books",
    connector: "zoho_books",
    permissions: ["ZohoBooks.contacts.CREATE", "ZohoBooks.invoices.CREATE"],
  },
];
