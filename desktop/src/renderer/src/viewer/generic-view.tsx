import type { OtherDetail } from "@torvel/contracts/mirror/component-detail";
import { displayNameOf } from "../creator/kinds.ts";
import type { DetailViewProps } from "./function-view.tsx";
import { TextTabs, type TextTab } from "./text-tabs.tsx";

/** Any component without a view of its own: its script, else its structure. */
export function GenericComponentView({ detail, ...place }: DetailViewProps<OtherDetail>) {
  const { code, json, path, title } = detail;
  const name = displayNameOf(place.componentRef);
  const shown = title === name ? undefined : title;
  const told = code ? "Deluge script" : "Structure";
  const facts = [shown, path, told];
  const tabs: TextTab[] = [];
  // Pages and their snippets are written in markup.
  const isDeluge = detail.kind !== "page" && detail.kind !== "page_snippet";
  if (code) tabs.push({ id: "script", code, facts, label: `${name} · script`, isDeluge });
  if (json) tabs.push({ id: "structure", code: json, facts, label: `${name} · structure` });
  return <TextTabs {...place} title={name} tabs={tabs} />;
}
