import { expect, test } from "vitest";
import { isAppCreatorUrl } from "./addresses.ts";

test("only plain links into the application belong to it", () => {
  const app = { dc: "eu", owner: "acme", app: "shop" } as const;
  const own = [
    "https://creator.zoho.eu/appbuilder/acme/shop/edit",
    "https://creatorapp.zoho.eu/acme/shop/#Form:Orders",
    "https://www.zoho.com/creator/help/",
  ];
  const others = [
    "https://creator.zoho.com/appbuilder/acme/shop/edit",
    "https://creator.zoho.eu/acme/shop",
    "https://creator.zoho.eu/appbuilder/acme/other/..%2fshop",
    "https://creatorapp.zoho.eu/acme/x/..;/shop",
    "https://creatorapp.zoho.eu/acme/shop?x=1",
    "https://me@creatorapp.zoho.eu/acme/shop",
    "http://creatorapp.zoho.eu/acme/shop",
    "https://evilcreatorapp.zoho.eu.example/acme/shop",
    "acme/shop",
  ];
  for (const link of own) expect(isAppCreatorUrl(link, app), link).toBe(true);
  for (const link of others) expect(isAppCreatorUrl(link, app), link).toBe(false);
});
