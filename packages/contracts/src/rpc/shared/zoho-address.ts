/*
 * Limits address parameters to Zoho, with demo addresses let through for the Creator view alone.
 */
import * as v from "valibot";
import { isDemoUrl, isZohoUrl } from "../../creator/addresses.ts";

/** What the Creator view may open. */
export const creatorViewUrlParam = v.pipe(
  v.string(),
  v.check(
    (url) => isZohoUrl(url) || isDemoUrl(url),
    "Only https Zoho URLs (or torvel-demo:) are allowed",
  ),
);

/**
 * A demo address is refused here.
 */
export const zohoHttpsUrlParam = v.pipe(
  v.string(),
  v.check(isZohoUrl, "Only https Zoho URLs are allowed"),
);
