/**
 * Creator's data centres and every address Torvel builds or recognises there. Whoever asks "is
 * this a Creator page", "whose cookie is this" or "which application is on screen" asks here.
 */
import type { DataCenter } from "../features/change-vocabulary.ts";
import type { AppRef } from "./app-ref.ts";
import type { ComponentRef } from "./component-ref.ts";

/**
 * detectDcFromUrl and isDemoUrl spell this scheme out again in their patterns, so a new value here
 * has to be carried over to both.
 */
export const DEMO_SCHEME = "torvel-demo";

/**
 * The demo has no domains. Leaving it out makes the compiler demand an entry in DOMAINS for each
 * other data centre, and refuses "demo" as a key there.
 */
type RealDataCenter = Exclude<DataCenter, "demo">;

interface DataCenterDomains {
  label: string;
  /** Sign-in, builder and live applications; also the domain of the session's cookies. */
  main: string;
  api: string;
  /** Published forms and pages. */
  public?: string;
  /** A domain that only this data centre has. */
  further?: string;
}

// In the order in which a host is looked up.
const DOMAINS: Record<RealDataCenter, DataCenterDomains> = {
  au: {
    label: "Australia",
    main: "zoho.com.au",
    public: "zohopublic.com.au",
    api: "zohoapis.com.au",
  },
  cn: { label: "China", main: "zoho.com.cn", public: "zohopublic.com.cn", api: "zohoapis.com.cn" },
  ca: { label: "Canada", main: "zohocloud.ca", api: "zohoapis.ca" },
  us: { label: "United States", main: "zoho.com", public: "zohopublic.com", api: "zohoapis.com" },
  eu: { label: "Europe", main: "zoho.eu", public: "zohopublic.eu", api: "zohoapis.eu" },
  in: {
    label: "India",
    main: "zoho.in",
    public: "zohopublic.in",
    api: "zohoapis.in",
    further: "zohocreatorportal.in",
  },
  jp: { label: "Japan", main: "zoho.jp", public: "zohopublic.jp", api: "zohoapis.jp" },
  sa: { label: "Saudi Arabia", main: "zoho.sa", api: "zohoapis.sa" },
  uk: { label: "United Kingdom", main: "zoho.uk", api: "zohoapis.uk" },
  ae: { label: "United Arab Emirates", main: "zoho.ae", api: "zohoapis.ae" },
  sg: { label: "Singapore", main: "zoho.sg", api: "zohoapis.sg" },
};

/** Zoho's content-delivery and static-asset domains, shared by all data centres. */
const STATIC_DOMAINS = ["zohocdn.com", "zohostatic.com"];

/**
 * Used in both directions: hostsOf builds the live and public hosts with it, and parseCreatorUrl
 * recognises a live address by it.
 */
const LIVE_LABEL = "creatorapp";

export interface DataCenterHosts {
  dc: DataCenter;
  label: string;
  /** Origins: scheme and host, without a slash at the end. */
  accounts: string;
  builder: string;
  live: string;
  api: string;
  /**
   * The key is missing, not undefined, for a data centre without a public domain, such as ca or
   * the demo.
   */
  publicHost?: string;
}

function hostsOf(dc: RealDataCenter): DataCenterHosts {
  const domains = DOMAINS[dc];
  return {
    dc,
    label: domains.label,
    accounts: `https://accounts.${domains.main}`,
    builder: `https://creator.${domains.main}`,
    live: `https://${LIVE_LABEL}.${domains.main}`,
    api: `https://www.${domains.api}`,
    ...(domains.public && { publicHost: `https://${LIVE_LABEL}.${domains.public}` }),
  };
}

/**
 * Built once when the module loads, and hostsFor hands out these same objects: a caller that
 * changed one would change it for everybody.
 */
export const DC_HOSTS: Record<DataCenter, DataCenterHosts> = {
  us: hostsOf("us"),
  eu: hostsOf("eu"),
  in: hostsOf("in"),
  au: hostsOf("au"),
  jp: hostsOf("jp"),
  ca: hostsOf("ca"),
  sa: hostsOf("sa"),
  uk: hostsOf("uk"),
  ae: hostsOf("ae"),
  sg: hostsOf("sg"),
  cn: hostsOf("cn"),
  demo: {
    dc: "demo",
    label: "Demo (offline fixture)",
    accounts: `${DEMO_SCHEME}://accounts`,
    builder: `${DEMO_SCHEME}://creator`,
    live: `${DEMO_SCHEME}://app`,
    api: `${DEMO_SCHEME}://api`,
  },
};

/**
 * One flat list of domain and data centre for looking up a host, with the optional domains that
 * are missing dropped. The entry for au becomes three pairs, that for ca two. No domain in the
 * list lies within another, so a host fits one data centre at most.
 */
const HOST_SUFFIXES = (Object.keys(DOMAINS) as RealDataCenter[]).flatMap((dc) => {
  const { main, public: publicSite, api, further } = DOMAINS[dc];
  return [main, publicSite, api, further]
    .filter((domain) => domain !== undefined)
    .map((domain) => ({ domain, dc }));
});

export function hostsFor(dc: DataCenter): DataCenterHosts {
  return DC_HOSTS[dc];
}

/** Lower-cased host, empty when the text is no address. */
export function safeHost(url: string): string {
  // The URL parser lower-cases hosts of schemes such as https, but not those of `torvel-demo:`,
  // hence the explicit step. A bare `creator.zoho.eu` has no scheme and gives an empty text.
  return parseUrl(url)?.hostname.toLowerCase() ?? "";
}

/** Path, empty when the text is no address. */
export function safePath(url: string): string {
  // Percent signs stay encoded and the case is kept; query and fragment are cut off.
  return parseUrl(url)?.pathname ?? "";
}

/**
 * Takes a full address or a bare host. `creator.zoho.com.au` doesn't parse, so it is used as it
 * stands, and its ending `.zoho.com.au` leads to au. Static-asset hosts belong to no data centre
 * and give undefined.
 */
export function detectDcFromUrl(urlOrHost: string): DataCenter | undefined {
  // Must come first: the demo's hosts, such as `app`, are in no domain of the list.
  if (/^torvel-demo:/i.test(urlOrHost)) return "demo";
  const host = parseUrl(urlOrHost)?.hostname ?? urlOrHost;
  return HOST_SUFFIXES.find(({ domain }) => isInDomain(host.toLowerCase(), domain))?.dc;
}

/** A page or request of Zoho over https. The demo's pages are none. */
export function isZohoUrl(url: string): boolean {
  const parsed = parseUrl(url);
  if (parsed?.protocol !== "https:") return false;
  const host = parsed.hostname.toLowerCase();
  // The static domains are added here because HOST_SUFFIXES lacks them: an address on
  // `zohocdn.com` is Zoho's although detectDcFromUrl finds no data centre for it.
  return [...HOST_SUFFIXES.map(({ domain }) => domain), ...STATIC_DOMAINS].some((domain) =>
    isInDomain(host, domain),
  );
}

export function isDemoUrl(url: string): boolean {
  return /^torvel-demo:\/\//i.test(url);
}

/** The domains under which Zoho sets the session's cookies; the demo has none. */
export function dcRegistrableDomains(dc: DataCenter): string[] {
  // Only the main domain counts, not the public or API one. DOMAINS has no entry for the demo, so
  // it must be answered before the lookup.
  return dc === "demo" ? [] : [DOMAINS[dc].main];
}

/**
 * With the leading dot of a cookie domain that includes its subdomains; isCookieDomainInDc takes
 * the dot off again.
 */
export function dcCookieDomain(dc: RealDataCenter): string {
  return `.${DOMAINS[dc].main}`;
}

/**
 * For eu, `.zoho.eu` and `accounts.zoho.eu` fit, `zohopublic.eu` doesn't. The demo has no domains,
 * so the answer for it is always false.
 */
export function isCookieDomainInDc(cookieDomain: string, dc: DataCenter): boolean {
  const host = cookieDomain.replace(/^\./, "").toLowerCase();
  return dcRegistrableDomains(dc).some((domain) => isInDomain(host, domain));
}

/** Two tests: the sign-in pages of the accounts host, and the builder's own login page. */
export function dcLoginUrlMatchers(dc: DataCenter): ((url: string) => boolean)[] {
  // The hosts are worked out once and shared by both returned tests. The patterns are tied to the
  // start of the path only, so `/signin/more` fits too. The host must be equal, so a sign-in page
  // of another data centre doesn't count.
  const hosts = hostsFor(dc);
  const accounts = safeHost(hosts.accounts);
  const builder = safeHost(hosts.builder);
  return [
    (url) =>
      safeHost(url) === accounts && /^\/(signin|login|accounts\/signin)/i.test(safePath(url)),
    (url) => safeHost(url) === builder && /^\/creator\/login\.html/i.test(safePath(url)),
  ];
}

export function isLoginUrl(url: string, dc: DataCenter): boolean {
  return dcLoginUrlMatchers(dc).some((matches) => matches(url));
}

/** Every address of one application, for people and for the builder's own requests. */
export function creatorUrls(ref: AppRef) {
  const { builder, live } = hostsFor(ref.dc);
  // Names go into paths and fragments, where a `/`, `?` or `#` inside one would otherwise change
  // the structure of the address. parseCreatorUrl decodes them again.
  const e = encodeURIComponent;
  // Ends with a slash, so whatever is appended below starts without one.
  const appBase = `${builder}/appbuilder/${e(ref.owner)}/${e(ref.app)}/`;
  const liveHome = `${live}/${e(ref.owner)}/${e(ref.app)}/`;
  // The query is appended as given, so the caller encodes it. For reports and pages it lands
  // behind the `#`, as in `#Report:All?x=1`, and is thus part of the fragment;
  // componentFromFragment stops at that question mark.
  const withQuery = (url: string, query?: string) =>
    query === undefined ? url : `${url}?${query}`;

  const pages = {
    appBase,
    appHome: `${appBase}edit`,
    appSummary: `${appBase}edit`,
    workflowDashboard: `${appBase}workflow/edit`,
    functionEditor: (qname: string) => `${appBase}customFunction/${e(qname)}/edit`,
    formBuilder: (form: string) => `${appBase}formbuilder/${e(form)}/edit`,
    reportBuilder: (report: string) => `${appBase}report/${e(report)}/edit`,
    reportBuilderAlt: (report: string) => `${appBase}reportbuilder/${e(report)}/edit`,
    pageBuilder: (page: string) => `${appBase}page/${e(page)}/edit`,
    pageBuilderAlt: (page: string) => `${appBase}pagebuilder/${e(page)}/edit`,
    workflowBuilder: (name: string) => `${appBase}workflowbuilder/${e(name)}/edit`,
    // For approvals, blueprints and batches the form comes first and the word for the kind second.
    // componentFromBuilderPath relies on this order.
    approvalBuilder: (form: string, name: string) =>
      `${appBase}${e(form)}/approvalWorkFlow/${e(name)}/edit`,
    blueprintBuilder: (form: string, name: string) =>
      `${appBase}${e(form)}/blueprint/${e(name)}/edit`,
    batchBuilder: (form: string, name: string) =>
      `${appBase}${e(form)}/batchprocess/${e(name)}/edit`,
    // The tab becomes the fragment without being encoded.
    settings: (tab?: string) => `${appBase}settings/edit${tab === undefined ? "" : `#${tab}`}`,
    liveHome,
    liveForm: (form: string) => `${liveHome}#Form:${e(form)}`,
    liveReport: (report: string, query?: string) =>
      withQuery(`${liveHome}#Report:${e(report)}`, query),
    livePage: (page: string, query?: string) => withQuery(`${liveHome}#Page:${e(page)}`, query),
  };

  /** Where a person edits the component, or undefined when Creator has no page of its own for it. */
  function editorFor({ kind, name, parent }: ComponentRef): string | undefined {
    switch (kind) {
      case "function":
        return pages.functionEditor(name);
      case "form":
        return pages.formBuilder(name);
      case "field":
        // A field is edited in its form's builder. Without a form, or with an empty one, there is
        // no address to give.
        return parent ? pages.formBuilder(parent) : undefined;
      case "report":
        return pages.reportBuilder(name);
      case "page":
        return pages.pageBuilder(name);
      case "page_snippet":
        // `||` rather than `??`, so that an empty parent falls back to the name as well.
        return pages.pageBuilder(parent || name);
      case "workflow":
      case "schedule":
      case "action":
        // Schedules and actions open in the workflow builder too, so parseCreatorUrl reads their
        // addresses back as workflows.
        return pages.workflowBuilder(name);
      case "approval":
        return parent ? pages.approvalBuilder(parent, name) : undefined;
      case "blueprint":
        return parent ? pages.blueprintBuilder(parent, name) : undefined;
      case "batch":
        return parent ? pages.batchBuilder(parent, name) : undefined;
      case "connection":
      case "variable":
        return undefined;
    }
  }

  // All of these lie below appBase, on the builder's origin. Where a request has the same address
  // as an editor page, the function from `pages` is reused.
  const endpoints = {
    // Creator's own spelling.
    fetchAccordian: `${appBase}fetchAccordian`,
    // The form parameter is sent even without a form, then with an empty value.
    getMetaInfo: (form = "") =>
      `${appBase}workflow/getMetaInfo?query=currentapp&appLinkName=${e(ref.app)}&formLinkName=${e(form)}`,
    functionEditHtml: pages.functionEditor,
    functionIndex: `${appBase}workflow/edit?xajazc=true`,
    exportScript: `${appBase}exportScript`,
    populateCustomFunction: `${appBase}workflowbuilder/edit/populateCustomFunction`,
    executeScript: `${appBase}workflowbuilder/edit/executeScript`,
    workflowEditHtml: pages.workflowBuilder,
    updateAction: `${appBase}workflowbuilder/edit/updateAction`,
    pageScriptHtml: (page: string) => `${appBase}pagebuilder/${e(page)}/function/edit`,
    pageScriptSave: (page: string) => `${appBase}pagebuilder/${e(page)}/function/save`,
  };

  return { ...pages, editorFor, endpoints };
}

export interface ParsedCreatorUrl {
  /** Without a data centre when the host is none of Creator's. */
  app: { dc?: DataCenter; owner: string; app: string };
  /**
   * Missing when the application is recognised but the rest of the address names no known
   * component.
   */
  component?: ComponentRef;
}

/** Which application, and which of its components, a builder or live address shows. */
export function parseCreatorUrl(url: string): ParsedCreatorUrl | undefined {
  const parsed = parseUrl(url);
  if (!parsed) return undefined;
  const dc = detectDcFromUrl(url);
  // Split first, decoded afterwards: an encoded slash inside a name then doesn't become a
  // separator. Dropping empty segments keeps doubled or trailing slashes from shifting the
  // positions.
  const segments = parsed.pathname
    .split("/")
    .filter((segment) => segment !== "")
    .map(decode);
  const result = (owner: string, app: string, component?: ComponentRef): ParsedCreatorUrl => ({
    app: { ...(dc && { dc }), owner, app },
    ...(component && { component }),
  });

  const [first, second, third, ...rest] = segments;
  // Builder addresses are recognised by their path on any host, which is why `dc` may be missing.
  // In `/appbuilder/acme/orders/formbuilder/Order/edit`, owner and application are `acme` and
  // `orders`, and the rest leads to the form `Order`.
  if (first === "appbuilder" && second !== undefined && third !== undefined) {
    return result(second, third, componentFromBuilderPath(rest));
  }

  const host = parsed.hostname.toLowerCase();
  // The label also covers the public hosts, which start with it as well. The demo's live host is
  // plain `app`, which only counts together with the demo's scheme.
  const isLive = host.startsWith(`${LIVE_LABEL}.`) || (dc === "demo" && host === "app");
  if (isLive && first !== undefined && second !== undefined) {
    // Live pages name their component in the fragment, not in the path.
    return result(first, second, componentFromFragment(parsed.hash));
  }
  return undefined;
}

/** The component behind the decoded path segments that follow the application's own. */
export function componentFromBuilderPath(segments: readonly string[]): ComponentRef | undefined {
  const [first, second, third] = segments;
  // An address such as `…/orders/edit` leaves a single segment, so it shows the application and no
  // component.
  if (!first || !second) return undefined;
  if (first === "customFunction") return { kind: "function", name: second };
  if (first === "formbuilder") return { kind: "form", name: second };
  if (first === "report" || first === "reportbuilder") return { kind: "report", name: second };
  if (first === "page" || first === "pagebuilder") return { kind: "page", name: second };
  // workflowbuilder/edit/… are the builder's save requests, not a workflow named "edit".
  if (first === "workflowbuilder" && second !== "edit") return { kind: "workflow", name: second };
  // From here the form comes first, so a name must follow the word for the kind:
  // `Order/blueprint/Refund/edit` is the blueprint `Refund` of `Order`.
  // `workflowbuilder/edit/executeScript` gets here as well and matches none of the kinds.
  if (!third) return undefined;
  if (second === "approvalWorkFlow") return { kind: "approval", name: third, parent: first };
  if (second === "blueprint") return { kind: "blueprint", name: third, parent: first };
  if (second === "batchprocess") return { kind: "batch", name: third, parent: first };
  return undefined;
}

function componentFromFragment(hash: string): ComponentRef | undefined {
  // Decoded before matching, so an encoded colon is recognised too. The name runs up to the first
  // `?`: `#Report:All?x=1` gives the report `All`.
  const match = /^(Form|Report|Page):([^?]+)/.exec(decode(hash.slice(1)));
  if (!match?.[2]) return undefined;
  const kinds = { Form: "form", Report: "report", Page: "page" } as const;
  return { kind: kinds[match[1] as keyof typeof kinds], name: match[2] };
}

function isInDomain(host: string, domain: string): boolean {
  // The dot makes the match end at a label: `creator.zoho.com` is in `zoho.com`, `notzoho.com`
  // isn't. Both texts must already be in lower case.
  return host === domain || host.endsWith(`.${domain}`);
}

function parseUrl(text: string): URL | undefined {
  // URL.parse returns null instead of throwing; callers here work with undefined.
  return URL.parse(text) ?? undefined;
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    // A malformed escape, such as the lone percent sign in `50%`, makes decodeURIComponent throw.
    // The text is then kept as it is.
    return text;
  }
}
