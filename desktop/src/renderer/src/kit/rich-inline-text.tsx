/*
 * Splits a sentence into runs and gives each the element of its kind.
 */
import { Fragment } from "react";
import { splitBoldAndCode, splitIdentifiers } from "../text/rich-inline.ts";

export interface RichInlineTextProps {
  text: string;
  identClass?: string;
  strongClass?: string;
}

/** A sentence with its bold parts bold and its names of code in monospace. */
export function RichInlineText({
  text,
  identClass = "code",
  strongClass = "strong",
}: RichInlineTextProps) {
  // Only plain runs are searched for identifiers; bold and code runs pass whole, so a name inside
  // bold text stays bold.
  const runs = splitBoldAndCode(text).flatMap((run) =>
    run.kind === "text" ? splitIdentifiers(run.text) : [run],
  );
  return runs.map((run, place) => {
    // The place keeps keys unique when the same words occur twice.
    const key = `${place}${run.kind}`;
    if (run.kind === "bold") {
      return (
        <strong key={key} className={strongClass}>
          {run.text}
        </strong>
      );
    }
    if (run.kind === "code") {
      return (
        <code key={key} className={identClass}>
          {run.text}
        </code>
      );
    }
    return <Fragment key={key}>{run.text}</Fragment>;
  });
}
