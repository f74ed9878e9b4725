const NAME: Partial<Record<string, string>> = { darwin: "this Mac", win32: "this PC" };

/** What people call the machine they sit at. */
export function thisComputer(): string {
  return NAME[document.documentElement.dataset["platform"] ?? ""] ?? "this computer";
}
