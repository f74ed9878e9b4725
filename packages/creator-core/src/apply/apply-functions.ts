import type { FeatureComponentOf } from "@torvel/contracts/features/feature-components";
import { creatorCanonicalize } from "../hashes/canonical-code.ts";
import {
  type ApplyContext,
  type ApplyResult,
  applied,
  findDraft,
  refused,
  sameName,
} from "./apply-result.ts";
import { creatorFunctionOrder, parseFunctionText } from "./function-records.ts";

export function applyFunction(
  context: ApplyContext,
  component: FeatureComponentOf<"function">,
): ApplyResult {
  const { model, action, drafts } = context;
  const { qname } = component;
  const existing = model.functions.find((candidate) => sameName(candidate.qname, qname));
  if (action === "delete") {
    if (!existing) return applied(context, `Function ${qname} already absent`);
    model.functions = model.functions.filter((candidate) => candidate !== existing);
    return applied(context, `Deleted function ${qname}`);
  }
  if (action === "enable" || action === "disable") {
    return refused(context, `Functions cannot be ${action}d`);
  }

  const folder = component.change === "create" ? "functions-new" : "functions-edit";
  const draft = findDraft(
    drafts,
    component.file,
    component.id,
    qname,
    `${folder}/${qname}.deluge`,
    `functions-new/${qname}.deluge`,
    `functions-edit/${qname}.deluge`,
  );
  if (!draft) return refused(context, `No draft for ${qname} (expected ${component.file})`);

  const code = context.creatorFormatting ? creatorCanonicalize(draft) : draft;
  const parsed = parseFunctionText(code, new Set(model.forms.map(({ linkName }) => linkName)));
  if (!parsed) {
    const example = `void ${qname}()`;
    return refused(
      context,
      `${qname}: the first line must be the function signature (e.g. "${example}")`,
    );
  }
  if (!sameName(parsed.qname, qname)) {
    return refused(context, `The signature names ${parsed.qname} but the component is ${qname}`);
  }
  if (existing?.code === parsed.code) {
    return applied(context, `Function ${qname} already up to date`);
  }
  const others = model.functions.filter((candidate) => candidate !== existing);
  model.functions = creatorFunctionOrder([...others, parsed]);
  const lines = parsed.code.split("\n").length;
  const verb = existing ? "Updated" : "Created";
  return applied(context, `${verb} function ${parsed.qname} (${String(lines)} lines)`);
}
