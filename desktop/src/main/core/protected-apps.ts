/** Applications that Torvel never writes to, named `<dc>/<owner>/<app>` in lower case. */
const APP_KEY = /^[a-z]{2,4}\/[^\s/]+\/[^\s/]+$/;

export function protectedAppKey(app: { dc: string; owner: string; app: string }): string {
  return `${app.dc}/${app.owner}/${app.app}`.toLowerCase();
}

export function parseProtectedApps(text: string): string[] {
  const keys = splitList(text).map((piece) => piece.toLowerCase());
  return [...new Set(keys.filter((key) => APP_KEY.test(key)))];
}

/** Pieces between commas and white space. */
export function splitList(text: string): string[] {
  return text.split(/[,\s]+/).filter((piece) => piece !== "");
}
