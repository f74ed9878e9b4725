/** A function's text as the record that the application model keeps, and Creator's order of functions. */
import { splitFunctionQname } from "../components/qualified-names.ts";
import { cmpUpper } from "../ds/write-document.ts";
import type { DsFunction } from "../model/app-model.ts";

const SIGNATURE = /^(\S+) ([A-Za-z_]\w*(?:\.[A-Za-z_]\w*)?)\((.*)\)$/;

/** Null when the first line is no signature. `formNames` tells which parameters are records. */
export function parseFunctionText(code: string, formNames: ReadonlySet<string>): DsFunction | null {
  const lines = code.split("\n");
  const signature = lines[0] ?? "";
  const [, returnType, qname, params] = SIGNATURE.exec(signature) ?? [];
  if (returnType === undefined || qname === undefined || params === undefined) return null;
  return {
    qname,
    ...splitFunctionQname(qname),
    returnType,
    params: params.trim() === "" ? [] : params.split(",").map((text) => parameter(text, formNames)),
    signature,
    code,
    opaque:
      returnType === "collection" &&
      lines.length === 4 &&
      lines[2]?.trim() === "return collection();",
  };
}

function parameter(text: string, formNames: ReadonlySet<string>): DsFunction["params"][number] {
  const words = text.trim().split(/\s+/);
  const name = words.pop() ?? "";
  const type = words.join(" ");
  return { name, type, ...(formNames.has(type) && { isFormType: true }) };
}

/** Functions without a namespace come first, stubs last. */
export function creatorFunctionOrder(functions: readonly DsFunction[]): DsFunction[] {
  const group = ({ opaque, namespace }: DsFunction): number => {
    if (opaque) return 2;
    return namespace === null ? 0 : 1;
  };
  return functions.toSorted((a, b) => {
    const byGroup = group(a) - group(b);
    if (byGroup !== 0) return byGroup;
    if (a.opaque) return cmpUpper(a.qname, b.qname);
    return cmpUpper(a.namespace ?? "", b.namespace ?? "") || cmpUpper(a.name, b.name);
  });
}
