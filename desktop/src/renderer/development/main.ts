/**
 * The interface over the sample application, without a main process: `npx vite desktop/src/renderer`,
 * then open /development/. The address steers it:
 *
 * - `theme=light`, `density=comfortable`, `scale=1.1`, `platform=darwin`
 * - `setup` begins before the window is set up, `empty` without a workspace
 * - `route=home`, `explorer` or `settings`; `open=fn:Orders.Create_Order` opens components
 * - `slow=mirror.tree` never answers that method, `fail=mirror.tree` answers it with a failure
 * - `command=palette.toggle` runs that command; `click=connect-option-demo` presses the element of that
 *   test id; `type=cust` types into the focused field
 * - `degraded=secrets` marks that service as failed
 * - `many=20000` adds that many functions to the tree
 * - `kit` shows the controls instead, `kit=confirm` with that overlay open
 */
import type { AppState } from "@torvel/contracts/app-state";
import { createElement } from "react";
import { createRoot } from "react-dom/client";
import { parseQname } from "../src/creator/kinds.ts";
import { runCommand } from "../src/navigation/commands.ts";
import { useNavigation } from "../src/navigation/navigation.ts";
import { failure, installFakeBridge, type Fixtures } from "../src/rpc/fake-bridge.ts";
import { startWindow } from "../src/start.tsx";
import { lowContrastTexts } from "./contrast.ts";
import { KitGallery } from "./kit-gallery.tsx";
import { sampleFixtures } from "./sample-fixtures.ts";

// For the pictures, which name the texts that can hardly be read.
Object.assign(window, { lowContrastTexts });

const query = new URLSearchParams(location.search);
const fixtures: Fixtures = sampleFixtures({
  onboarded: !query.has("setup"),
  workspace: !query.has("empty") && !query.has("setup"),
  moreFunctions: Number(query.get("many") ?? 0),
  appearance: {
    theme: query.get("theme") === "light" ? "light" : "dark",
    density: query.get("density") === "comfortable" ? "comfortable" : "compact",
    uiScale: query.get("scale") === "1.1" ? 1.1 : 1,
  },
});
if (query.has("degraded")) {
  const state = (fixtures["app.getState"] as () => AppState)();
  const service = query.get("degraded") ?? "";
  const degraded = [{ service, message: "The keychain did not answer." }];
  fixtures["app.getState"] = { ...state, degraded };
}
const answers = fixtures as Record<string, unknown>;
for (const method of query.getAll("slow")) answers[method] = () => new Promise(() => {});
for (const method of query.getAll("fail")) {
  answers[method] = () => {
    throw failure("The mirror could not be read");
  };
}

localStorage.removeItem("torvel.layout");
const bridge = installFakeBridge(fixtures, query.get("platform") ?? "linux");
document.documentElement.dataset["theme"] = query.get("theme") ?? "dark";
document.documentElement.dataset["platform"] = bridge.platform;
if (query.has("kit")) {
  const root = document.getElementById("root");
  if (root) createRoot(root).render(createElement(KitGallery, { open: query.get("kit") }));
} else {
  startWindow();
}

const { navigate, openFile } = useNavigation.getState();
// The first state closes the files of an earlier workspace.
setTimeout(() => {
  const route = query.get("route");
  if (route === "settings") {
    const section = query.get("section");
    navigate({ name: "settings", ...(section && { section }) });
  } else if (route === "explorer" || route === "home") navigate({ name: route });
  for (const qname of query.getAll("open")) {
    const ref = parseQname(qname);
    if (ref) openFile(ref);
  }
  for (const command of query.getAll("command")) runCommand(command);
}, 50);
setTimeout(() => {
  for (const id of query.getAll("click")) {
    document.querySelector<HTMLElement>(`[data-testid="${id}"]`)?.click();
  }
  const typed = query.get("type");
  if (typed !== null) document.execCommand("insertText", false, typed);
}, 200);
