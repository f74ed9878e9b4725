/**
 * Web services that many owners share. There the host alone doesn't tell where data goes:
 * the first parts of the path do.
 */

interface SharedHost {
  /** Tested against a host in lower case. */
  pattern: RegExp;
  /** How many leading path segments, given in lower case, name one owner's endpoint. */
  segments: number | ((path: readonly string[]) => number);
}

/** The first row that fits a host decides. */
export const SHARED_HOSTS: readonly SharedHost[] = [
  // Creator's own interfaces name the application's owner; the others use a connection's.
  {
    pattern: /^(?:www\.)?zohoapis\.[a-z.]+$/,
    segments: ([first]) => (first === "creator" ? 3 : 1),
  },
  {
    pattern: /^creator\.zoho\.[a-z.]+$/,
    segments: ([first]) => (first === "api" || first === "publishapi" ? 4 : 2),
  },
  { pattern: /^creatorapp\.zoho\.[a-z.]+$/, segments: 2 },
  { pattern: /(?:^|\.)zohopublic\.[a-z.]+$/, segments: 2 },
  { pattern: /^flow\.zoho\.[a-z.]+$/, segments: 1 },
  { pattern: /^script\.google(?:usercontent)?\.com$/, segments: 3 },
  { pattern: /^docs\.google\.com$/, segments: 4 },
  { pattern: /^storage\.googleapis\.com$/, segments: 1 },
  { pattern: /^s3(?:[.-][a-z0-9.-]*)?\.amazonaws\.com$/, segments: 1 },
  { pattern: /^hooks\.zapier\.com$/, segments: 3 },
  { pattern: /^hook\.[a-z0-9]+\.make\.com$/, segments: 1 },
  { pattern: /^maker\.ifttt\.com$/, segments: 4 },
  { pattern: /^(?:www\.)?discord(?:app)?\.com$/, segments: 3 },
  { pattern: /^hooks\.slack\.com$/, segments: 3 },
  { pattern: /^api\.telegram\.org$/, segments: 1 },
  { pattern: /^webhook\.site$/, segments: 1 },
];

/** The number of path segments that belong to an endpoint, or null for a host of one owner. */
export function endpointSegments(host: string, path: readonly string[]): number | null {
  const row = SHARED_HOSTS.find(({ pattern }) => pattern.test(host));
  if (!row) return null;
  return typeof row.segments === "number" ? row.segments : row.segments(path);
}
