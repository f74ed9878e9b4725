/*
 * Tables of addresses, each with the answer expected of the functions that recognise, take apart
 * and build Creator's URLs. The first ones decide whose address it is, the middle ones read an
 * application and component out of it, and the last block builds addresses and reads one back.
 * Many rows are near misses, which must give `undefined` or false.
 */
import { describe, expect, test } from "vitest";
import type { ComponentRef } from "./component-ref.ts";
import {
  componentFromBuilderPath,
  creatorUrls,
  detectDcFromUrl,
  isCookieDomainInDc,
  isLoginUrl,
  isZohoUrl,
  parseCreatorUrl,
} from "./addresses.ts";

test.each([
  ["TORVEL-DEMO://app/o/a", "demo"],
  ["creator.zoho.eu", "eu"],
  ["https://Creator.Zoho.com.au/x", "au"],
  ["http://creatorapp.zohopublic.com.cn", "cn"],
  ["https://www.zohoapis.ca", "ca"],
  ["notzoho.com", undefined],
  ["https://zoho.com@elsewhere.example/", undefined],
])("the data centre of %s is %s", (url, dc) => {
  expect(detectDcFromUrl(url)).toBe(dc);
});

// Stricter than the data centre check: the scheme has to be https, so a bare host fails, and
// ".zoho.com" in a query or a script does not count.
test.each([
  ["HTTPS://creator.zoho.in/appbuilder/o/a/edit", true],
  ["https://js.zohocdn.com/x.js", true],
  ["http://creator.zoho.in/", false],
  ["creator.zoho.in", false],
  ["torvel-demo://app/o/a", false],
  ["https://elsewhere.example/?u=.zoho.com", false],
  ["javascript:alert(1)//.zoho.com", false],
])("%s counts as Zoho's over https: %s", (url, expected) => {
  expect(isZohoUrl(url)).toBe(expected);
});

// A leading dot and capitals make no difference, but the ending must be that of the data centre
// asked for: ".zoho.com" does not belong to "eu".
test.each([
  [".ZOHO.eu", "eu", true],
  ["creator.zoho.eu", "eu", true],
  [".zoho.com", "eu", false],
  ["app", "demo", false],
] as const)("a cookie of %s belongs to %s: %s", (domain, dc, expected) => {
  expect(isCookieDomainInDc(domain, dc)).toBe(expected);
});

// The path alone is not enough: "/signin" counts on the accounts host, not on the creator host,
// and the accounts host of another data centre is refused.
test.each([
  ["https://accounts.zoho.eu/SignIn?x=1", true],
  ["https://accounts.zoho.com/signin", false],
  ["https://creator.zoho.eu/creator/login.html", true],
  ["https://creator.zoho.eu/signin", false],
  ["not an address", false],
])("%s is a login page of the European data centre: %s", (url, expected) => {
  expect(isLoginUrl(url, "eu")).toBe(expected);
});

// An unknown host with an "/appbuilder/" path still gives owner and application, only without
// `dc`. After the #, the name ends at the question mark, so "Report:All_Orders?Status=Open" gives
// "All_Orders", and "Report:" without a name gives no component.
test.each<[string, ReturnType<typeof parseCreatorUrl>]>([
  [
    "https://creator.zoho.com/appbuilder/jane/crm/workflowbuilder/Notify/edit",
    {
      app: { dc: "us", owner: "jane", app: "crm" },
      component: { kind: "workflow", name: "Notify" },
    },
  ],
  ["https://builder.example/appbuilder/jane/crm/", { app: { owner: "jane", app: "crm" } }],
  [
    "https://creatorapp.zoho.eu/jane/crm#Report:All_Orders?Status=Open",
    {
      app: { dc: "eu", owner: "jane", app: "crm" },
      component: { kind: "report", name: "All_Orders" },
    },
  ],
  ["https://creatorapp.zoho.eu/jane/crm#Report:", { app: { dc: "eu", owner: "jane", app: "crm" } }],
  [
    "torvel-demo://app/demo/orders#Form:Order",
    {
      app: { dc: "demo", owner: "demo", app: "orders" },
      component: { kind: "form", name: "Order" },
    },
  ],
  ["https://www.zoho.com/jane/crm", undefined],
  ["nothing", undefined],
])("%s is read back", (url, expected) => {
  expect(parseCreatorUrl(url)).toEqual(expected);
});

// Position decides what a word means: after "report", "blueprint" is the report's name, while
// "Order/blueprint" lacks a name and gives nothing.
test.each<[string, ComponentRef | undefined]>([
  ["workflowbuilder/edit/populateCustomFunction", undefined],
  ["report/blueprint/x", { kind: "report", name: "blueprint" }],
  ["Order/approvalWorkFlow/Sign_off/edit", { kind: "approval", name: "Sign_off", parent: "Order" }],
  ["Order/blueprint", undefined],
])("the builder path %s", (path, component) => {
  expect(componentFromBuilderPath(path.split("/"))).toEqual(component);
});

describe("the addresses of an application", () => {
  const urls = creatorUrls({ dc: "in", owner: "jané", app: "a/b c" });

  // The slash inside "a/b c" has to become %2F, or the path would split there and the application
  // would be read back as "a".
  test("survive odd names both ways", () => {
    expect(urls.appHome).toBe("https://creator.zoho.in/appbuilder/jan%C3%A9/a%2Fb%20c/edit");
    expect(parseCreatorUrl(urls.functionEditor("Or ders.Save"))).toEqual({
      app: { dc: "in", owner: "jané", app: "a/b c" },
      component: { kind: "function", name: "Or ders.Save" },
    });
  });

  test("always name the form whose workflows are asked for", () => {
    expect(urls.endpoints.getMetaInfo()).toMatch(
      /\?query=currentapp&appLinkName=a%2Fb%20c&formLinkName=$/,
    );
  });

  // Fields and batches are edited under their form, so without a `parent` there is no address to
  // give.
  test.each<[ComponentRef, string | undefined]>([
    [{ kind: "field", name: "Total" }, undefined],
    [{ kind: "field", name: "Total", parent: "Order" }, "formbuilder/Order/edit"],
    [{ kind: "page_snippet", name: "Home" }, "page/Home/edit"],
    [{ kind: "batch", name: "Nightly" }, undefined],
    [{ kind: "batch", name: "Nightly", parent: "Order" }, "Order/batchprocess/Nightly/edit"],
  ])("lead to the editor of %o", (ref, path) => {
    // An undefined `path` stays undefined here; any other is completed with the application's
    // base.
    expect(urls.editorFor(ref)).toBe(path && urls.appBase + path);
  });
});
