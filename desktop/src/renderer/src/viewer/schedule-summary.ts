/** Says in one line when a schedule runs; null when its record doesn't tell. */
export function scheduleSummary(json: string): string | null {
  const schedule = recordOf(json);
  // Strips one pair of quotes that belongs to the value itself. A start of two quotes alone
  // becomes empty and so counts as none.
  const start = textOf(schedule["start"]).replace(/^"(.*)"$/, "$1");
  if (start === "") return null;
  const frequency = textOf(schedule["frequency"]);
  const form = textOf(schedule["form"]);
  const disabled = schedule["status"] === "inactive" ? " · Disabled" : "";
  return `${timesOf(start, frequency, form)}${disabled}`;
}

/**
 * With a form, the frequency only trails in lower case; without one it leads, so "daily" gives
 * "Daily from" and the start.
 */
function timesOf(start: string, frequency: string, form: string): string {
  if (form !== "") {
    const often = frequency === "" ? "" : `, ${frequency.toLowerCase()}`;
    return `On ${form} records at ${start}${often}`;
  }
  if (frequency === "") return `Once at ${start}`;
  return `${frequency.charAt(0).toUpperCase()}${frequency.slice(1)} from ${start}`;
}

function recordOf(json: string): Record<string, unknown> {
  try {
    // Object() makes an empty object of a JSON null, on which reading a key would otherwise throw.
    return Object(JSON.parse(json)) as Record<string, unknown>;
  } catch {
    return {};
  }
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
