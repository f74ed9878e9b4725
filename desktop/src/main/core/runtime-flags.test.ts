import { expect, test } from "vitest";
import { parseEnvText, resolveDevEnvFile } from "./dev-environment-file.ts";
import {
  devRealtimeUrl,
  explicitWorkspacesRoot,
  resolveRuntimeFlags,
  type RuntimeFlags,
} from "./runtime-flags.ts";

const cases: Record<
  string,
  { environment: Record<string, string>; packaged?: boolean; file?: string; flags: object }
> = {
  "a packaged build honours only the careful switches": {
    packaged: true,
    environment: {
      TORVEL_DEMO: "1",
      TORVEL_E2E: "1",
      TORVEL_BRIDGE_PORT: "4000",
      TORVEL_API_BASE: "http://localhost",
      TORVEL_CONTRACT_APP: "us/ada/crm",
      TORVEL_READONLY: "1",
      TORVEL_PROTECTED_APPS: "us/ada/crm",
    },
    flags: {
      demo: false,
      e2e: false,
      bridgePort: null,
      bridgeEnabled: true,
      apiBase: null,
      contractApp: null,
      zohoReadOnly: true,
      protectedApps: ["us/ada/crm"],
    },
  },
  "only 1 and true switch on": {
    environment: { TORVEL_DEMO: "yes", TORVEL_MOCK_LLM: "true", TORVEL_API_BASE: "http://x" },
    flags: { demo: false, mockLlm: true, apiBase: "http://x", zohoReadOnly: false },
  },
  "an end-to-end run writes nothing and has a bridge only with a port": {
    environment: {
      TORVEL_E2E: "1",
      TORVEL_BRIDGE_PORT: "47x",
      TORVEL_TRANSPORT: "fixture",
      TORVEL_FIXTURE_NATIVE_OFF: "forms, reports",
      TORVEL_E2E_NATIVE_SWITCHES: "",
    },
    flags: {
      zohoReadOnly: true,
      bridgeEnabled: false,
      bridgePort: null,
      transportOverride: "fixture",
      fixtureNativeOff: ["forms", "reports"],
      e2eNativeSwitches: [],
    },
  },
  "protected applications come from both places": {
    environment: { TORVEL_PROTECTED_APPS: "US/Ada/CRM, nonsense eu/bob/shop" },
    file: `export TORVEL_PROTECTED_APPS="eu/bob/shop in/cy/hr"\r\nTORVEL_CONTRACT_APP=us/a/b`,
    flags: {
      protectedApps: ["us/ada/crm", "eu/bob/shop", "in/cy/hr"],
      contractApp: "us/a/b",
    },
  },
};
for (const [title, { environment, packaged = false, file, flags }] of Object.entries(cases)) {
  test(title, () => {
    const resolved: RuntimeFlags = resolveRuntimeFlags(environment, { packaged, devEnvText: file });
    expect(resolved).toMatchObject(flags);
  });
}

test("the environment file", () => {
  const text = `# A=1\n  export B = "two words" \nB2='x"\nno assignment\nC=\nD=1\r\nD= 2`;
  expect(Object.fromEntries(parseEnvText(text))).toEqual({
    B: "two words",
    B2: `'x"`,
    C: "",
    D: "2",
  });
  const where = (environment: Record<string, string>) =>
    resolveDevEnvFile({ packaged: false, environment, home: "/home/ada" });
  expect(where({})).toBe("/home/ada/.config/torvel/dev.env");
  expect(where({ TORVEL_E2E: "1" })).toBeNull();
  expect(where({ TORVEL_E2E: "1", TORVEL_E2E_DEV_ENV: "/x.env" })).toBe("/x.env");
});

test("a relay without TLS only on this computer", () => {
  const urls = ["http://localhost:8787/x", "http://relay.dev", "https://relay.dev/a?b", "rubbish"];
  expect(urls.map(devRealtimeUrl)).toEqual([
    "http://localhost:8787",
    null,
    "https://relay.dev",
    null,
  ]);
});

test("an explicit profile keeps its workspaces inside itself", () => {
  const root = (packaged: boolean, userDataSwitch: boolean, profile: string) =>
    explicitWorkspacesRoot({
      packaged,
      userDataSwitch,
      environment: { TORVEL_USER_DATA: profile },
      userData: "/p",
    });
  expect([root(false, false, "/p"), root(true, true, "")]).toEqual([
    "/p/workspaces",
    "/p/workspaces",
  ]);
  expect([root(true, false, "/p"), root(false, false, "")]).toEqual([null, null]);
});
