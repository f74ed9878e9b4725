const LOOK_EVERY_MS = 50;
const MOST_LOOKS = 60;
/** The code of the file before may still be there for a moment. */
const CALM_LOOKS = 6;

const codeOf = () => document.querySelector<HTMLElement>(".cm-content");
const fileTab = () =>
  document.querySelector<HTMLElement>('[data-testid="tab-file"][aria-selected="true"]');

/**
 * Takes the reader to the code of the component that was just opened, or to its tab where there is no
 * code. Code that is still on its way is waited for, as long as the focus rests where it was put.
 */
export function focusOpenedComponent(): void {
  let looks = 0;
  let calm = 0;
  let put: Element | null = null;
  const look = () => {
    const focused = document.activeElement;
    if (looks > 0 && focused !== document.body && focused !== null && focused !== put) return;
    const code = codeOf();
    const target = code ?? fileTab();
    if (target !== focused) target?.focus();
    calm = code && code === put ? calm + 1 : 0;
    put = target;
    if (++looks < MOST_LOOKS && calm < CALM_LOOKS) setTimeout(look, LOOK_EVERY_MS);
  };
  setTimeout(look);
}
