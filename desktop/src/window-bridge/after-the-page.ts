/**
 * Runs a listener behind every listener of the page, which may thus decide first: the listener is
 * put at the end of the row anew at each event.
 */
export function afterThePage<K extends keyof WindowEventMap>(
  type: K,
  listener: (event: WindowEventMap[K]) => void,
): void {
  const moveToEnd = (): void => {
    removeEventListener(type, listener);
    addEventListener(type, listener);
  };
  addEventListener(type, moveToEnd, true);
}
