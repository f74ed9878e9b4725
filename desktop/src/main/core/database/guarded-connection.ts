import type Database from "better-sqlite3";

type Operation = (...args: unknown[]) => unknown;

/**
 * Lets `onFailure` see every failure of the connection and its statements before it travels on.
 * The objects themselves are changed: the driver's native methods refuse to run on a stand-in.
 */
export function guardConnection(
  connection: Database.Database,
  onFailure: (failure: unknown) => void,
): void {
  function guard(owner: object, names: readonly string[], onResult?: (result: object) => void) {
    const methods = owner as Record<string, Operation>;
    for (const name of names) {
      const original = methods[name] as Operation;
      methods[name] = (...args) => {
        try {
          const result = original.apply(owner, args);
          onResult?.(result as object);
          return result;
        } catch (failure) {
          onFailure(failure);
          throw failure;
        }
      };
    }
  }

  guard(connection, ["exec", "pragma"]);
  guard(connection, ["prepare"], (statement) => {
    guard(statement, ["run", "get", "all"]);
    guard(statement, ["iterate"], (rows) => guard(rows, ["next"]));
  });
}
