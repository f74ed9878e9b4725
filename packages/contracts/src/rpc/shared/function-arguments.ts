import * as v from "valibot";
import { textUpTo } from "./building-blocks.ts";

/** A function's arguments as the user typed them, by the name of the parameter. */
export const functionArgumentsParam = v.record(textUpTo(200), textUpTo(1_000_000));
/** The function's name, where the user had to type it. */
export const typedNameParam = v.optional(textUpTo(300));
