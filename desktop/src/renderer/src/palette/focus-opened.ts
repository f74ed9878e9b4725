const LOOK_EVERY_MS = 50;
const MOST_LOOKS = 60;

const codeOf = () => document.querySelector<HTMLElement>(".cm-content");
const fileTab = () =>
  document.querySelector<HTMLElement>('[data-testid="tab-file"][aria-selected="true"]');

/**
 * Takes the reader to the code of the component that was just opened. Code that is still on its way is
 * waited for, as long as the focus rests where this function has put it.
 */
export function focusOpenedComponent(): void {
  let looks = 0;
  const look = () => {
    const code = codeOf();
    (code ?? fileTab())?.focus();
    if (code || ++looks > MOST_LOOKS) return;
    setTimeout(() => {
      const focused = document.activeElement;
      if (focused === document.body || focused === null || focused === fileTab()) look();
    }, LOOK_EVERY_MS);
  };
  look();
}
