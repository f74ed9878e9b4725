/*
 * Checks the rules on hard-coded credentials and on secret placeholders, with «…» around the text
 * that must be reported.
 */
import { expect, test } from "vitest";
import { expectFindings } from "../expect-findings.ts";

test("credentials in strings and comments", () => {
  const marked = `password = "«kV9mQ2w!xT7p»";
// api key: «q8Zr4LtY2nXw7KpB5mVc»
api_key = q8Zr4LtY2nXw7KpB5mVc;`;
  const [password] = expectFindings("DLG112", marked);
  expect(password?.severity).toBe("warning");
  expect(password?.message).toMatch(
    /: a password \(kV…p\) is hard-coded; use a Connection or an admin-only encrypted setting$/,
  );
});

const KNOWN = "TORVEL_SECRET_0a1b2c3d";
const OTHER = "TORVEL_SECRET_ffffffff";

test("placeholders that Creator would store", () => {
  // One text serves three runs. The unmarked look-alikes differ from a placeholder in length or
  // case and must stay silent.
  const text = `<b>${KNOWN}</b><%{%>x = "«${OTHER}»"; // ${KNOWN}4 TORVEL_SECRET_ABCDEF01 TORVEL_SECRET_0a1b2c3`;
  const options = { context: "page_snippet", resolvablePlaceholders: [KNOWN] } as const;
  expect(expectFindings("DLG127", text, options)[0]?.message).toMatch(
    / cannot be restored for this component \(unknown or out of scope\)$/,
  );
  // When the code is bound for Creator, even a placeholder that can be resolved is reported.
  const bound = text.replace(`>${KNOWN}<`, `>«${KNOWN}»<`);
  const [first] = expectFindings("DLG127", bound, { ...options, boundForCreator: true });
  expect(first?.message).toMatch(/ would reach Creator instead of the secret$/);
  // Without any options the same text gives no finding.
  expectFindings("DLG127", text.replaceAll(/[«»]/g, ""));
});
