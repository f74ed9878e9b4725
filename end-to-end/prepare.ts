/** Once before all end-to-end tests: the built application, a browser and a display. */
import { prepare } from "../tools/application.ts";
import { hasDisplay, virtualDisplay } from "../tools/display.ts";

export default async function setup(): Promise<() => void> {
  await prepare();
  if (hasDisplay()) return () => {};
  const display = await virtualDisplay();
  Object.assign(process.env, display.env);
  return display.close;
}
