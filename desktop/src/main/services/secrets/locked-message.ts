/** What the user can do when the saved keys can't be decrypted in this run. */
export function secretsLockedMessage(platform: string): string {
  const name = platform.toLowerCase();
  if (/^darwin$|^mac|macintosh|mac os/.test(name)) {
    return "Torvel couldn’t unlock its saved keys. Click Try again, then choose Always Allow when macOS asks to use “Torvel Safe Storage”. Your saved keys are kept.";
  }
  // Tied to the start, because "darwin" ends in "win" too; "win32" matches here, and a longer text
  // matches when it holds "windows".
  if (/^win|windows/.test(name)) {
    return "Torvel couldn’t unlock its saved keys with Windows data protection. Click Try again; if it happens again, your Windows sign-in changed in a way that locks them (for example a password reset by an administrator). Your saved keys are kept.";
  }
  // Every other name ends here, "linux" and an empty one alike.
  return "Torvel couldn’t unlock its saved keys. Click Try again, and unlock your system keyring if it asks. Your saved keys are kept.";
}

/**
 * Settled once, at import, for the platform the process runs on.
 */
export const SECRETS_LOCKED_MESSAGE = secretsLockedMessage(process.platform);
