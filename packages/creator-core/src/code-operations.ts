/** What callers need who load the language tools on demand, as one record. */
import { realRefs } from "./deluge/code-references.ts";
import { functionSignatureOf } from "./deluge/function-signature.ts";
import { toLf } from "./deluge/line-feeds.ts";
import { lintDeluge } from "./deluge/lint/engine.ts";
import { canonicalHash } from "./hashes/canonical-code.ts";

export const deps = Object.freeze({
  codeHash: canonicalHash,
  codeRefs: realRefs,
  functionSignatureOf,
  lintCode: lintDeluge,
  toLf,
});
