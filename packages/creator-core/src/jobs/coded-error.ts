/** An ordinary error that says in `code` what happened: all that crosses from a worker. */
export function codedError(message: string, code: string): Error & { code: string } {
  return Object.assign(new Error(message), { code });
}
