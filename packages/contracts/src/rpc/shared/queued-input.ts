import * as v from "valibot";
import { attachmentParam } from "./attachment.ts";
import { mentionParam } from "./mention.ts";

/** The fields of a message, beside those of the method that takes it. */
export const queuedInputParam = {
  text: v.string(),
  mentions: v.optional(v.array(mentionParam), []),
  attachments: v.optional(v.array(attachmentParam), []),
};
