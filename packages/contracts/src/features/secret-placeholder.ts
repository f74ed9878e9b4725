/**
 * What stands in a text in place of a secret. The pattern is global, so it remembers where it found
 * the last one: use it with `match`, `matchAll` and `replace`, never with `test` or `exec`.
 */
export const SECRET_PLACEHOLDER_RE = /TORVEL_SECRET_[0-9a-f]{8}/g;
