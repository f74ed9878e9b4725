/**
 * The application's own addresses and those under which the browser knows them. A browser can't
 * serve a scheme of ours, so each stands for a host that never resolves: a request that nobody
 * answers reaches no network.
 */
const SHELL = { own: "app://torvel", browser: "https://torvel.invalid" };
const DEMO = { scheme: "torvel-demo", host: "torvel-demo.invalid" };

export const SHELL_ORIGIN = SHELL.browser;

export function toBrowserAddress(address: string): string {
  const demo = /^torvel-demo:\/\/([^/?#]+)(.*)$/s.exec(address);
  if (demo) return `https://${demo[1]}.${DEMO.host}${demo[2]}`;
  return isBelow(address, SHELL.own) ? SHELL.browser + address.slice(SHELL.own.length) : address;
}

export function toOwnAddress(address: string): string {
  const demo = /^https:\/\/([^/?#]+)\.torvel-demo\.invalid(.*)$/s.exec(address);
  if (demo) return `${DEMO.scheme}://${demo[1]}${demo[2]}`;
  return isBelow(address, SHELL.browser)
    ? SHELL.own + address.slice(SHELL.browser.length)
    : address;
}

/** Whether the address is the origin or lies under it: app://torvel.example does not. */
export function isBelow(address: string, origin: string): boolean {
  return address.startsWith(origin) && /^([/?#]|$)/.test(address.slice(origin.length));
}
