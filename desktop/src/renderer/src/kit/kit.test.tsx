/*
 * Renders kit components into the document and checks what they do on clicks, failures and changed
 * props. Tests mount through show, which also arranges the unmount, and click through press; both
 * work inside act, so that state updates are applied before the next expectation. The overlay
 * count lives in the navigation store, which the tests share, so a dialog left mounted would
 * disturb later ones.
 */
import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { useNavigation } from "../navigation/navigation.ts";
import { SegmentedControl } from "./choices.tsx";
import { ConfirmDialog } from "./confirm-dialog.tsx";
import { ExternalLink, linkDisposition } from "./external-link.tsx";
import { useBusyAction, type BusyAction } from "./hooks.ts";
import { PromptDialog } from "./prompt-dialog.tsx";

// Tells React that updates here are wrapped in act; without it React warns that the environment
// doesn't support act.
globalThis.IS_REACT_ACT_ENVIRONMENT = true;

async function show(screen: ReactNode) {
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  // Registered before the first render, so the page is removed even when rendering or a later
  // check throws. Unmounting also runs effect clean-ups, such as the one in useOverlay.
  onTestFinished(async () => {
    await act(async () => root.unmount());
    page.remove();
  });
  await act(async () => root.render(screen));
  // Renders into the same root, so a component of the same type keeps its state and only sees new
  // props.
  return (next: ReactNode) => act(async () => root.render(next));
}

function button(name: string): HTMLButtonElement {
  // Looks through the whole document, as a dialog may be drawn outside the element that show made.
  // The name must equal the full text or the aria-label, and the first match wins.
  const found = [...document.querySelectorAll("button")].find((each) =>
    [each.textContent, each.getAttribute("aria-label")].includes(name),
  );
  if (!found) throw new Error(`No button “${name}”`);
  return found;
}
const press = (name: string) => act(async () => button(name).click());

test("an open dialog holds the shortcuts for exactly as long", async () => {
  const dialog = (open: boolean) => (
    <ConfirmDialog
      open={open}
      onOpenChange={() => {}}
      title="Remove?"
      confirmLabel="Remove"
      onConfirm={() => {}}
    >
      Gone for good.
    </ConfirmDialog>
  );
  const update = await show(dialog(true));
  expect(useNavigation.getState().overlays).toBe(1);
  await update(dialog(false));
  expect(useNavigation.getState().overlays).toBe(0);
});

test("a failed confirmation keeps the dialog open and says why", async () => {
  const onOpenChange = vi.fn();
  // Only the first call rejects. The second returns undefined, which counts as success and lets
  // the dialog close.
  const onConfirm = vi.fn().mockRejectedValueOnce(new Error("The name is taken"));
  await show(
    <PromptDialog
      open
      onOpenChange={onOpenChange}
      title="Rename"
      label="Title"
      initial="  Orders  "
      onConfirm={onConfirm}
    />,
  );
  await press("Save");
  expect(document.querySelector('[role="alert"]')?.textContent).toBe("The name is taken");
  expect(onOpenChange).not.toHaveBeenCalled();
  await press("Save");
  // The initial text has spaces at both ends, so this also checks that the name is trimmed before
  // it is handed over.
  expect(onConfirm).toHaveBeenLastCalledWith("Orders");
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

test("an option that can't be chosen says why and changes nothing", async () => {
  const onChange = vi.fn();
  await show(
    <SegmentedControl
      ariaLabel="Filter"
      value="all"
      onChange={onChange}
      options={[
        { value: "all", label: "All" },
        { value: "write", label: "Writes", disabled: true, title: "Nothing writes here" },
      ]}
    />,
  );
  const option = document.querySelector<HTMLButtonElement>('[aria-disabled="true"]');
  await act(async () => option?.click());
  expect(onChange).not.toHaveBeenCalled();
  // The reason must stand in an element that the option names in aria-describedby. Without that
  // attribute the lookup uses an empty id, finds null, and the next check fails.
  const reason = document.getElementById(option?.getAttribute("aria-describedby") ?? "");
  expect(reason?.textContent).toBe("Nothing writes here");
});

test("of two actions the later one keeps its mark", async () => {
  let action: BusyAction | undefined;
  function Busy() {
    action = useBusyAction();
    return <p id="busy">{action.busy}</p>;
  }
  await show(<Busy />);
  const busy = () => document.getElementById("busy")?.textContent;
  const [a, b] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  await act(async () => void action?.run("a", () => a.promise));
  await act(async () => void action?.run("b", () => b.promise));
  // The first action ends while "b" is the held key, so its clean-up finds a key that isn't its
  // own and leaves the mark alone.
  await act(async () => a.resolve());
  expect(busy()).toBe("b");
  await act(async () => b.resolve());
  // A null mark renders as nothing, hence the empty text.
  expect(busy()).toBe("");
});

test("only Zoho's links open without a question, and only https ones open at all", async () => {
  const cases = {
    "https://creator.zoho.eu/x": "open",
    "HTTPS://example.com": "ask",
    "http://creator.zoho.eu": "blocked",
    "https://": "blocked",
    "javascript:alert(1)": "blocked",
  };
  for (const [href, answer] of Object.entries(cases)) expect(linkDisposition(href)).toBe(answer);
  await show(<ExternalLink href="http://example.com">Plain</ExternalLink>);
  expect(button("Plain").disabled).toBe(true);
});
