/**
 * A message box over the page, whatever state the interface below is in. It takes the interface's
 * colours where they exist, and stands in a tree of its own, out of reach of the page's styles.
 */
import type { DialogAnswer, PageDialog } from "@torvel/contracts/page-link";

/**
 * Custom properties inherit into the shadow tree, which is how the interface's colours get in.
 * Those taken from the page have a fallback, so the dialog can also be read where none is set.
 */
const STYLE = `
dialog {
  color-scheme: light dark;
  --back: var(--raised, light-dark(#ffffff, #1a1822));
  --text: var(--ink, light-dark(#17151f, #eceaf4));
  box-sizing: border-box; width: min(460px, calc(100vw - 32px)); max-height: calc(100vh - 32px);
  margin: auto; padding: 20px; border: 0; border-radius: var(--radius-lg, 10px);
  background: var(--back); color: var(--text);
  box-shadow: var(--shadow, 0 0 0 1px #8884, 0 12px 32px -8px #0006);
  font: 13px/1.5 var(--font-ui, system-ui, sans-serif);
  overflow: auto; overflow-wrap: anywhere; user-select: text;
}
dialog::backdrop { background: var(--scrim, #05040866); }
h2 { margin: 0 0 6px; font-size: 15px; font-weight: 600; line-height: 1.35; }
p { margin: 0 0 8px; white-space: pre-line; color: var(--ink-2, inherit); }
.title { font-size: 12px; color: var(--ink-3, inherit); }
input { box-sizing: border-box; width: 100%; margin: 4px 0 8px; padding: 6px 8px; font: inherit;
  color: inherit; background: var(--inset, Field); border: 1px solid #8886; border-radius: 6px; }
.entries { display: flex; flex-direction: column; height: 260px; overflow: auto; margin: 4px 0 8px; }
.entries button { flex: none; text-align: left; border-radius: 4px; background: none; }
.buttons { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 16px; }
button { padding: 6px 14px; border: 0; border-radius: 6px; font: inherit; color: inherit;
  background: var(--pressed, #8883); }
button:hover { background: var(--selected, #8885); }
button.default { background: var(--primary-fill, #7a4bdb); color: var(--primary-ink, #ffffff); }
:focus-visible { outline: 2px solid var(--accent, #8a5ce6); outline-offset: 2px; }
`;

/**
 * Builds the dialog, shows it as modal and resolves with the first answer: the index of a button,
 * -1 with the entry for a click in the list, or the escape index when the dialog closes by itself.
 * Where there is a field, its text goes with any of these, also with escape.
 */
export function showDialog(options: PageDialog): Promise<DialogAnswer> {
  const host = document.createElement("torvel-dialog");
  const root = host.attachShadow({ mode: "open" });
  const dialog = element("dialog");
  const style = element("style", STYLE);
  // An empty text still asks for a field; only undefined leaves it out.
  const field = options.text === undefined ? null : element("input");
  const buttons = element("div");
  buttons.className = "buttons";

  const { promise, resolve } = Promise.withResolvers<DialogAnswer>();
  // Takes the dialog off the page before the caller goes on. A second call changes nothing, as the
  // promise settles once and the host is already gone.
  function answer(choice: DialogAnswer): void {
    host.remove();
    resolve(field ? { ...choice, text: field.value } : choice);
  }

  if (options.title) {
    const title = element("p", options.title);
    title.className = "title";
    dialog.append(title);
  }
  const message = element("h2", options.message);
  message.id = "message";
  dialog.setAttribute("aria-labelledby", message.id);
  dialog.append(message);
  if (options.detail) dialog.append(element("p", options.detail));
  if (options.entries) {
    const list = element("div");
    list.className = "entries";
    for (const entry of options.entries) {
      const choice = element("button", entry);
      // -1 is no place in the list of buttons, so it can't be mistaken for one.
      choice.addEventListener("click", () => answer({ button: -1, entry }));
      list.append(choice);
    }
    dialog.append(list);
  }
  if (field) {
    field.value = options.text ?? "";
    field.autofocus = true;
    field.addEventListener("keydown", (event) => {
      // No form stands around the field that could submit, so Enter is tied to the default button
      // here.
      if (event.key === "Enter") answer({ button: options.default });
    });
    dialog.append(field);
  }
  options.buttons.forEach((label, index) => {
    const button = element("button", label);
    if (index === options.default) {
      button.className = "default";
      // Where there is a field, the focus belongs to it and not to the default button.
      button.autofocus = !field;
    }
    button.addEventListener("click", () => answer({ button: index }));
    buttons.append(button);
  });
  dialog.append(buttons);

  // Escape, also where the browser closes the dialog without asking.
  dialog.addEventListener("close", () => answer({ button: options.escape }));
  // The interface's shortcuts rest while a question is open.
  for (const type of ["keydown", "keyup", "keypress"]) {
    // The field hears its keys first, since they bubble up to the dialog. Nothing is prevented
    // here, so typing and Escape keep their effect.
    dialog.addEventListener(type, (event) => event.stopPropagation());
  }
  root.append(style, dialog);
  // Must come before showModal, which throws for a dialog outside the document. The root element
  // takes the host, so no body is needed.
  document.documentElement.append(host);
  dialog.showModal();
  return promise;
}

function element<K extends keyof HTMLElementTagNameMap>(
  name: K,
  text = "",
): HTMLElementTagNameMap[K] {
  const created = document.createElement(name);
  // Set as text, so markup in a message or entry is shown as written and never parsed.
  created.textContent = text;
  return created;
}
