/**
 * The texts of a page that stand out too little from what is behind them, each with its ratio. Disabled
 * controls don't count. Pictures behind a text aren't seen.
 */
export function lowContrastTexts(least = 4.5): string[] {
  // A single pixel serves as colour converter: the browser paints any CSS colour and the bytes are
  // read back. Without a context the result is an empty list.
  const paint = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  if (!paint) return [];
  const known = new Map<string, number[]>();
  const rgba = (color: string) => {
    let read = known.get(color);
    if (!read) {
      // Without clearing, a translucent colour would mix with the one painted before.
      paint.clearRect(0, 0, 1, 1);
      paint.fillStyle = color;
      paint.fillRect(0, 0, 1, 1);
      read = [...paint.getImageData(0, 0, 1, 1).data];
      known.set(color, read);
    }
    return read;
  };
  // Black with alpha 128 over white has a share of about 0.5, giving about 127 in each channel.
  const over = ([r = 0, g = 0, b = 0, a = 255]: number[], below: number[]) => {
    const share = a / 255;
    return [r, g, b].map((value, at) => value * share + (below[at] ?? 0) * (1 - share));
  };
  // Climbs until an opaque background is met, blending translucent ones on the way back; past the
  // root, white is assumed.
  const background = (element: Element | null): number[] => {
    if (!element) return [255, 255, 255];
    const own = rgba(getComputedStyle(element).backgroundColor);
    return own[3] === 255 ? own.slice(0, 3) : over(own, background(element.parentElement));
  };
  // Relative luminance from linearised sRGB, from 0 for black to 1 for white.
  const light = (color: number[]) => {
    const [r = 0, g = 0, b = 0] = color.map((value) => {
      const part = value / 255;
      return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * r + 0.7152 * g + 0.0722 * b;
  };
  const found = new Set<string>();
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const element = walker.currentNode.parentElement;
    const text = walker.currentNode.textContent?.trim();
    if (!text || !element?.checkVisibility({ opacityProperty: true })) continue;
    if (element.closest(":disabled, [aria-disabled], [data-disabled], script, style")) continue;
    const behind = background(element);
    // Sorted lighter first, so the ratio is at least 1 whichever of the two is lighter; black on
    // white gives 1.05 / 0.05 = 21.
    const [high = 0, low = 0] = [
      light(over(rgba(getComputedStyle(element).color), behind)),
      light(behind),
    ].sort((a, b) => b - a);
    const ratio = (high + 0.05) / (low + 0.05);
    if (ratio < least)
      found.add(`${ratio.toFixed(2)} “${text.slice(0, 40)}” .${element.className}`);
  }
  return [...found];
}
