/*
 * Drives the secrets service against a fake mirror whose live code holds one secret. createPay
 * makes a draft with a placeholder in the secret's place; the tests then change the text, name or
 * purpose and compare what prepareForCreator gives: the restored text, or the message of its
 * refusal.
 */
import { expect, test } from "vitest";
import { createTestContext } from "../../core/test-context.ts";
import { createSecretsService } from "./secrets-service.ts";

/**
 * Holds "$&", which a plain replacement text would expand to the matched placeholder; the exact
 * comparisons below would then fail.
 */
const SECRET = "pk9-Xa7$&Qe2$1Lm4";
const LIVE = `key = "${SECRET}";\ninvokeurl(key);`;

/** A workspace whose function `Shop.pay` and workflow `wf:pay` hold the secret in Creator. */
async function createPay() {
  const ctx = createTestContext({ flags: { e2e: true } });
  let live: string | null = LIVE;
  ctx.services.provide(
    "mirror" as never,
    {
      functionSource: (_id: string, name: string) => (name === "Shop.pay" ? live : null),
      getComponent: (_id: string, { name }: { name: string }) =>
        name === "pay" ? { code: live } : Promise.reject(new Error("No such component")),
    } as never,
  );
  const secrets = createSecretsService(ctx);
  // Reading the draft also stores the secret, so the vault can answer for the placeholder
  // afterwards.
  const draft = (await secrets.redactedLive("w", "fn:Shop.pay")) ?? "";
  const placeholder = /TORVEL_SECRET_\w+/.exec(draft)?.[0] ?? "";
  const prepare = (
    purpose: "push" | "rollback" | "clipboard",
    text: string,
    { qname = "Shop.pay", acknowledged = [] as string[] } = {},
  ) =>
    secrets
      .prepareForCreator("w", { qname, text, purpose, acknowledged })
      .catch((error: Error) => error.message);
  return { secrets, draft, placeholder, prepare, setLive: (text: string | null) => (live = text) };
}

const REFUSED = "1 secret placeholder(s) in Shop.pay cannot be restored";

test("a secret returns to where it stands in Creator, to the letter", async () => {
  const { draft, prepare } = await createPay();
  expect(draft).not.toContain(SECRET);
  expect(await prepare("push", `${draft}\ninfo "new";`)).toBe(`${LIVE}\ninfo "new";`);
  expect(await prepare("clipboard", draft, { qname: "wf:pay" })).toBe(LIVE);
});

test("a secret does not move without the user's word", async () => {
  const { draft, placeholder, prepare } = await createPay();
  const moved = draft.replace("key =", "stolen =");
  expect(await prepare("push", moved)).toBe(`${REFUSED} without acknowledgement`);
  expect(await prepare("push", moved, { acknowledged: [placeholder] })).toContain(SECRET);
  // A rollback doesn't compare places: it is enough that the live code holds the secret.
  expect(await prepare("rollback", moved)).toContain(SECRET);

  // The placeholder's own line is unchanged, but a new line uses the variable that holds it, and a
  // push counts that as a move.
  const carried = `${draft}\ninfo key;`;
  expect(await prepare("push", carried)).toBe(`${REFUSED} without acknowledgement`);

  // This name has no live code and nothing was sent to it, so its scope is empty.
  const elsewhere = { qname: "fn:Shop.other" };
  expect(await prepare("clipboard", draft, elsewhere)).toMatch(/without acknowledgement$/);
  expect(await prepare("clipboard", draft, { ...elsewhere, acknowledged: [placeholder] })).toBe(
    LIVE,
  );
});

test("what was sent once may be sent again", async () => {
  const { secrets, draft, placeholder, prepare, setLive } = await createPay();
  // Records the placeholder for Shop.pay; once the live code has lost the secret, that record
  // alone keeps it in scope.
  await prepare("push", draft);
  setLive("key = null;");
  expect(await prepare("clipboard", draft)).toBe(LIVE);
  expect(secrets.shippedPlaceholders("w", "fn:shop.PAY")).toEqual([placeholder]);
  expect(secrets.shippedPlaceholders("w2", "Shop.pay")).toEqual([]);
});

test("a placeholder without a value stops the text", async () => {
  const { prepare } = await createPay();
  // A placeholder without a value counts as missing, not as out of scope, so the message lacks the
  // ending about acknowledgement.
  expect(await prepare("clipboard", 'x = "TORVEL_SECRET_00000000";')).toBe(REFUSED);
});
