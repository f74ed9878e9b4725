/** What a script about to be pushed calls and reaches, in an order that doesn't hang on the script's. */
import { type DelugeReferences, extractRefs, type FunctionCall } from "./references.ts";

export interface RealRefs extends Pick<
  DelugeReferences,
  | "urls"
  | "connections"
  | "endpoints"
  | "sendsMail"
  | "mailRecipients"
  | "smsRecipients"
  | "mailRecipientSigs"
  | "smsRecipientSigs"
  | "dynamicEgress"
  | "callSites"
> {
  /** Within the application. */
  calls: Omit<FunctionCall, "crossApp">[];
}

/**
 * Calls lose their `crossApp` member but keep the order and the repeats that `extractRefs` gave
 * them. The members that aren't sorted here are handed on as they are, so a caller that changes
 * one of those arrays changes the extracted one.
 */
export function realRefs(code: string): RealRefs {
  const refs = extractRefs(code);
  return {
    calls: refs.calls
      .filter(({ crossApp }) => crossApp === undefined)
      .map(({ target, line, argCount }) => ({ target, line, argCount })),
    urls: sortedOnce(refs.urls.map((url) => url.toLowerCase())),
    connections: sortedOnce(refs.connections),
    endpoints: sortedOnce(refs.endpoints),
    sendsMail: refs.sendsMail,
    mailRecipients: refs.mailRecipients,
    smsRecipients: refs.smsRecipients,
    mailRecipientSigs: refs.mailRecipientSigs,
    smsRecipientSigs: refs.smsRecipientSigs,
    dynamicEgress: refs.dynamicEgress,
    callSites: refs.callSites,
  };
}

/**
 * The default sort goes by character codes, with capitals before small letters and no regard to
 * locale. The set merges exact repeats alone, so hosts must be in lower case before they get here.
 */
function sortedOnce(texts: readonly string[]): string[] {
  return [...new Set(texts)].sort();
}
