import type { ErrorCode } from "@torvel/contracts/rpc/error-codes";

/** A failure of this layer that callers may branch on, by its code. */
export class PlatformError extends Error {
  override readonly name = "PlatformError";
  readonly code: ErrorCode;

  constructor(code: ErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}
