/** Builds what the code editor shows between and beside its lines. Texts are set as text. */

export interface ElementOptions {
  class?: string;
  text?: string;
  title?: string;
  attrs?: Readonly<Record<string, string>>;
  on?: { [E in keyof HTMLElementEventMap]?: (event: HTMLElementEventMap[E]) => void };
}

export function widgetElement<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  { class: className, text, title, attrs = {}, on = {} }: ElementOptions = {},
  ...children: (Node | null | undefined | false)[]
): HTMLElementTagNameMap[K] {
  const element = document.createElement(tag);
  if (className) element.className = className;
  // Has to come before the children are appended, because setting `textContent` removes whatever
  // the element holds.
  if (text !== undefined) element.textContent = text;
  if (title !== undefined) element.title = title;
  // Runs after the class and title are set, so an entry of the same name in `attrs` wins.
  for (const [name, value] of Object.entries(attrs)) element.setAttribute(name, value);
  // `Object.entries` loses the tie between an event's name and its type, hence the cast.
  for (const [event, listener] of Object.entries(on)) {
    element.addEventListener(event, listener as EventListener);
  }
  // Lets callers write `condition && element`. Without the filter, `append` would turn `null` or
  // `false` into visible words.
  element.append(...children.filter((child) => child instanceof Node));
  return element;
}

/** A line icon of 24 units, drawn from its paths. */
export function widgetIcon(size: number, ...paths: string[]): SVGSVGElement {
  // SVG elements need their namespace: `createElement("svg")` would give an unknown HTML element
  // that draws nothing.
  const space = "http://www.w3.org/2000/svg";
  const icon = document.createElementNS(space, "svg");
  const attributes = {
    width: size,
    height: size,
    viewBox: "0 0 24 24",
    fill: "none",
    stroke: "currentColor",
    "stroke-width": 2,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
    "aria-hidden": true,
  };
  for (const [name, value] of Object.entries(attributes)) icon.setAttribute(name, String(value));
  for (const d of paths) {
    const path = document.createElementNS(space, "path");
    path.setAttribute("d", d);
    icon.append(path);
  }
  return icon;
}
