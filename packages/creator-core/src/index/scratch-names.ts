/** Names that people give to code they only try out. */
const SCRATCH_NAME = /^(?:test_?\d{6,}|torvel_scratch_|newfunction\d*$)/i;
/** Letters under the fingers, as in `asdfgh`. */
const MASHED_KEYS = /^[qwertyuiopasdfghjkl]{6,}$/;

export function isScratchName(namespace: string | null, name: string): boolean {
  if (namespace?.toLowerCase() === "test" || SCRATCH_NAME.test(name)) return true;
  return MASHED_KEYS.test(name) && new Set(name.match(/[aeiou]/g)).size <= 1;
}
