/** `dev.env`: switches and provider keys that a developer keeps out of the shell's environment. */
import { isAbsolute, join } from "node:path";

export type Environment = Readonly<Record<string, string | undefined>>;

const ASSIGNMENT = /^\s*(?:export )?\s*([A-Za-z_]\w*)\s*=\s*(.*?)\s*$/;
const QUOTED = /^(["'])(.*)\1$/;

/** Null: this run has no such file. */
export function resolveDevEnvFile(options: {
  packaged: boolean;
  environment: Environment;
  home: string;
}): string | null {
  if (!isE2E(options.packaged, options.environment)) return devEnvFileIn(options.home);
  const path = options.environment["TORVEL_E2E_DEV_ENV"] ?? "";
  return isAbsolute(path) ? path : null;
}

export function devEnvFileIn(home: string): string {
  return join(home, ".config", "torvel", "dev.env");
}

export function parseEnvText(text: string): Map<string, string> {
  const values = new Map<string, string>();
  for (const line of text.split(/\r?\n/)) {
    const [, name, value = ""] = ASSIGNMENT.exec(line) ?? [];
    if (name !== undefined) values.set(name, QUOTED.exec(value)?.[2] ?? value);
  }
  return values;
}

export function isOn(value: string | undefined): boolean {
  return value === "1" || value === "true";
}

export function isE2E(packaged: boolean, environment: Environment): boolean {
  return !packaged && isOn(environment["TORVEL_E2E"]);
}
