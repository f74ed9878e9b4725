import * as v from "valibot";
import { mapOf } from "../../map-of.ts";
import { textUpTo } from "./building-blocks.ts";

/** A function's arguments as the user typed them, by the name of the parameter. */
export const functionArgumentsParam = mapOf(textUpTo(1_000_000), textUpTo(200));
/** The function's name, where the user had to type it. */
export const typedNameParam = v.optional(textUpTo(300));
