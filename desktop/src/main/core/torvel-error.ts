import type { ErrorCode } from "@torvel/contracts/rpc/error-codes";
import type { ErrorShape } from "@torvel/contracts/rpc/envelope";

/** A failure that the user can do something about; the message says what. */
export class TorvelError extends Error {
  override readonly name = "TorvelError";
  readonly code: ErrorCode;
  readonly data?: unknown;

  constructor(code: ErrorCode, message: string, data?: unknown) {
    super(message);
    this.code = code;
    if (data !== undefined) this.data = data;
  }

  toShape(): ErrorShape {
    const shape: ErrorShape = { code: this.code, message: this.message };
    if (this.data !== undefined) shape.data = this.data;
    return shape;
  }
}
