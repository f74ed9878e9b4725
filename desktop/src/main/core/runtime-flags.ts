/**
 * How this run behaves; worked out once, while the main script loads. A packaged build honours
 * only the switches that make it more careful.
 */
import { join } from "node:path";
import type { RuntimeFlags } from "@torvel/contracts/runtime-flags";
import { BUILD_SETTINGS } from "./build-settings.ts";
import { isE2E, isOn, parseEnvText, type Environment } from "./dev-environment-file.ts";
import { parseProtectedApps, splitList } from "./protected-apps.ts";

export type { RuntimeFlags };

export function resolveRuntimeFlags(
  environment: Environment,
  { packaged, devEnvText = "" }: { packaged: boolean; devEnvText?: string },
): RuntimeFlags {
  const e2e = isE2E(packaged, environment);
  const devEnv = parseEnvText(devEnvText);
  const developing = (name: string) => (packaged ? undefined : environment[name]);
  const testing = (name: string) => (e2e ? environment[name] : undefined);
  const appsIn = (name: string) => [
    ...parseProtectedApps(environment[name] ?? ""),
    ...parseProtectedApps(devEnv.get(name) ?? ""),
  ];
  const port = developing("TORVEL_BRIDGE_PORT") ?? "";
  const bridgePort = /^\d+$/.test(port) ? Number(port) : null;
  const nativeSwitches = testing("TORVEL_E2E_NATIVE_SWITCHES");

  return {
    packaged,
    e2e,
    demo: isOn(developing("TORVEL_DEMO")),
    mockLlm: isOn(developing("TORVEL_MOCK_LLM")),
    transportOverride: testing("TORVEL_TRANSPORT") === "fixture" ? "fixture" : null,
    zohoReadOnly: e2e || isOn(environment["TORVEL_READONLY"]),
    protectedApps: [...new Set(appsIn("TORVEL_PROTECTED_APPS"))],
    bridgeEnabled: !e2e || bridgePort !== null,
    bridgePort,
    apiBase: developing("TORVEL_API_BASE") || (e2e ? null : BUILD_SETTINGS.apiBase),
    realtimeUrl: packaged
      ? BUILD_SETTINGS.realtimeOrigin
      : devRealtimeUrl(environment["TORVEL_REALTIME_URL"] ?? ""),
    devTools: isOn(developing("TORVEL_DEVTOOLS")),
    contractApp: packaged ? null : (appsIn("TORVEL_CONTRACT_APP")[0] ?? null),
    fixtureNativeOff: splitList(testing("TORVEL_FIXTURE_NATIVE_OFF") ?? ""),
    e2eNativeSwitches: nativeSwitches === undefined ? null : splitList(nativeSwitches),
  };
}

/** The origin of a relay that an unpackaged build may talk to; without TLS only on this computer. */
export function devRealtimeUrl(text: string): string | null {
  if (!URL.canParse(text)) return null;
  const { protocol, hostname, origin } = new URL(text);
  const safe = protocol === "https:" || (protocol === "http:" && isLoopback(hostname));
  return safe ? origin : null;
}

export function isLoopback(hostname: string): boolean {
  return ["127.0.0.1", "localhost", "[::1]", "::1"].includes(hostname);
}

/** An explicit profile keeps its workspaces inside itself; null: they live in the home folder. */
export function explicitWorkspacesRoot(options: {
  packaged: boolean;
  environment: Environment;
  userDataSwitch: boolean;
  userData: string;
}): string | null {
  const byEnvironment = !options.packaged && Boolean(options.environment["TORVEL_USER_DATA"]);
  return byEnvironment || options.userDataSwitch ? join(options.userData, "workspaces") : null;
}
