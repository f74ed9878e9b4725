/**
 * Runs in the window's page and answers what some people can't read or use there: texts that stand out
 * too little from what is behind them, and controls without a name. Disabled controls don't count.
 * Pictures behind a text aren't seen.
 */
(() => {
  const LEAST_CONTRAST = 4.5;
  const paint = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  const known = new Map();

  function rgba(color) {
    let read = known.get(color);
    if (!read) {
      paint.clearRect(0, 0, 1, 1);
      paint.fillStyle = color;
      paint.fillRect(0, 0, 1, 1);
      read = [...paint.getImageData(0, 0, 1, 1).data];
      known.set(color, read);
    }
    return read;
  }
  function over([r, g, b, a], below) {
    const share = a / 255;
    return [r, g, b].map((value, at) => value * share + below[at] * (1 - share));
  }
  function background(element) {
    if (!element) return [255, 255, 255];
    const own = rgba(getComputedStyle(element).backgroundColor);
    return own[3] === 255 ? own.slice(0, 3) : over(own, background(element.parentElement));
  }
  function luminance(color) {
    const [r, g, b] = color.map((value) => {
      const part = value / 255;
      return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * r + 0.7152 * g + 0.0722 * b;
  }
  const isOff = (element) =>
    element.closest(":disabled, [aria-disabled=true], [data-disabled], script, style") !== null;
  const isSeen = (element) => element.checkVisibility({ opacityProperty: true });

  const faults = new Set();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const element = texts.currentNode.parentElement;
    const text = texts.currentNode.textContent.trim();
    if (text === "" || !isSeen(element) || isOff(element)) continue;
    const behind = background(element);
    const inks = [over(rgba(getComputedStyle(element).color), behind), behind].map(luminance);
    const ratio = (Math.max(...inks) + 0.05) / (Math.min(...inks) + 0.05);
    if (ratio < LEAST_CONTRAST) {
      faults.add(`contrast ${ratio.toFixed(2)}: “${text.slice(0, 40)}” .${element.className}`);
    }
  }

  const CONTROLS =
    "button, input, select, textarea, [role], [tabindex='0'], [contenteditable=true]";
  const UNNAMED_ROLES = new Set(["presentation", "none", "status", "alert", "group", "separator"]);
  for (const element of document.querySelectorAll(CONTROLS)) {
    // Some controls are for the machinery alone, such as what keeps the focus in a dialog.
    if (element.closest("[aria-hidden=true], [data-base-ui-focus-guard]")) continue;
    if (!isSeen(element) || UNNAMED_ROLES.has(element.getAttribute("role"))) continue;
    const labelledBy = element.getAttribute("aria-labelledby");
    const named =
      element.getAttribute("aria-label") ||
      (labelledBy && document.getElementById(labelledBy)?.textContent) ||
      element.labels?.[0]?.textContent ||
      element.textContent.trim() ||
      element.title;
    if (!named) faults.add(`no name: <${element.localName}> .${element.className}`);
  }
  return [...faults];
})();
