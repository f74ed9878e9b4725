import { expect, test } from "vitest";
import { toErrorShape } from "./error-shape.ts";
import { TorvelError } from "./torvel-error.ts";

const long = "word ".repeat(100);
const key = `sk-ant-${"k".repeat(40)}`;

const shapes: Record<string, [failure: unknown, shape: unknown]> = {
  "own error keeps its length": [
    new TorvelError("conflict", long, { reason: "closing" }),
    { code: "conflict", message: long, data: { reason: "closing" } },
  ],
  "other errors are internal and cut": [
    Object.assign(new Error(long), { code: "conflict" }),
    { code: "internal", message: long.slice(0, 300) },
  ],
  "a key across the cut leaves no half": [
    new Error(`${"x ".repeat(140)}${key}`),
    { code: "internal", message: `${"x ".repeat(140)}[redacted]` },
  ],
  "query and fragment go": [
    new TorvelError("timeout", "GET https://a.b/c?d=e#f and HTTP://x/y#z, ftp://q?r"),
    { code: "timeout", message: "GET https://a.b/c?… and HTTP://x/y?… ftp://q?r" },
  ],
  "not implemented keeps its code": [
    { code: "not_implemented", message: "Later", extra: 1 },
    { code: "not_implemented", message: "Later" },
  ],
  "a full disk is told in words": [
    Object.assign(new Error("disk I/O error"), { code: "SQLITE_IOERR_SHMSIZE" }),
    { code: "internal", message: "There is no room left on the disk" },
  ],
  "thrown null": [null, { code: "internal", message: "null" }],
  "thrown record without a text form": [
    Object.create(null),
    { code: "internal", message: "unknown failure" },
  ],
};
for (const [title, [failure, shape]] of Object.entries(shapes)) {
  test(title, () => expect(toErrorShape(failure)).toStrictEqual(shape));
}
