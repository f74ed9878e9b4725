/** Once before all end-to-end tests: the built application, a browser and a display. */
import { prepare } from "../tools/application.ts";
import { quietDisplay } from "../tools/display.ts";

export default async function setup(): Promise<() => void> {
  await prepare();
  const display = await quietDisplay();
  Object.assign(process.env, display.env);
  return display.close;
}
