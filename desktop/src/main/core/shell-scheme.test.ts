import { expect, test } from "vitest";
import { createShellProtocolHandler, resolveShellAsset, SHELL_CSP } from "./shell-scheme.ts";
import { isShellMainFrame } from "./shell-sender.ts";

const served: Record<string, string | null> = {
  "app://torvel": "/ui/index.html",
  "APP://Torvel/?a=/x.js#b": "/ui/index.html",
  "app://torvel/assets/a%20b.JS?v=1": "/ui/assets/a b.JS",
  "app://torvel/a/../b.css": "/ui/b.css",
  "app://torvel/..%2f..%2fetc/passwd.txt": "/ui/etc/passwd.txt",
  "app://torvel/%5c..%5cx.txt": null,
  "app://torvel/%00.txt": null,
  "app://torvel/%zz.txt": null,
  "app://torvel/secret.pem": null,
  "app://torvel/assets/": null,
  "app://torvel.evil/index.html": null,
  "app://other/index.html": null,
  "https://torvel/index.html": null,
};
for (const [address, file] of Object.entries(served)) {
  test(`${address} serves ${file ?? "nothing"}`, () => {
    expect(resolveShellAsset("/ui", address)?.file ?? null).toBe(file);
  });
}

test("only reading is answered, and only pages carry the policy", async () => {
  const handler = createShellProtocolHandler("/ui", async (path) => {
    if (path.endsWith("gone.js")) throw new Error("ENOENT");
    return Buffer.from("x");
  });
  const ask = (method: string, url: string) => handler({ method, url, body: async () => "" });
  expect(await ask("GET", "app://torvel/")).toEqual({
    status: 200,
    headers: {
      "content-type": "text/html; charset=utf-8",
      "x-content-type-options": "nosniff",
      "cache-control": "no-cache",
      "content-security-policy": SHELL_CSP,
    },
    body: Buffer.from("x"),
  });
  const script = await ask("HEAD", "app://torvel/a.js");
  expect(script).toMatchObject({ status: 200, body: "" });
  expect(script.headers).not.toHaveProperty("content-security-policy");
  expect(await ask("GET", "app://torvel/gone.js")).toMatchObject({ status: 404 });
  expect(await ask("POST", "app://torvel/")).toMatchObject({ status: 405 });
});

test("only the shell's own page may speak to the main process", () => {
  const speaks = (url: string, mainFrame = true, pageId = 1) =>
    isShellMainFrame(
      { pageId, mainFrame, url },
      { isShell: (id) => id === 1, devServerUrl: "http://localhost:5173" },
    );
  expect([speaks("app://torvel/index.html"), speaks("http://LOCALHOST:5173/#x")]).toEqual([
    true,
    true,
  ]);
  const refused = [
    speaks("app://other/"),
    speaks("app://torvel.evil/"),
    speaks("about:blank"),
    speaks("app://torvel/", false),
    speaks("app://torvel/", true, 2),
  ];
  expect(refused).not.toContain(true);
});
