/** Gives a title of several words its full stop; names of code and finished sentences stay. */
export function sentenceText(text: string): string {
  const trimmed = text.trim();
  if (!/\s/.test(trimmed) || /[.!?…:]$/.test(trimmed) || /\w[._]\w/.test(trimmed)) return trimmed;
  return /[A-Za-z0-9)]$/.test(trimmed) ? `${trimmed}.` : trimmed;
}
