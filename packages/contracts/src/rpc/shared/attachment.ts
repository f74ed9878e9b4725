import * as v from "valibot";
import { id } from "./building-blocks.ts";

/** An attachment that was registered or saved before. */
export const attachmentParam = v.object({ id });
