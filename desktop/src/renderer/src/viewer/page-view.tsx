/*
 * Gathers a page's script, layout and structure as tabs for TextTabs. Their order matters, because
 * the first tab is shown until another is chosen or asked for.
 */
import type { OtherDetail } from "@torvel/contracts/mirror/component-detail";
import { displayNameOf } from "../creator/kinds.ts";
import type { DetailViewProps } from "./function-view.tsx";
import { TextTabs, type TextTab } from "./text-tabs.tsx";

export function PageView({ detail, ...place }: DetailViewProps<OtherDetail>) {
  const { pageScript, pageLayout, json, path: layoutPath } = detail;
  const name = displayNameOf(place.componentRef);
  const tabs: TextTab[] = [];
  const add = (id: TextTab["id"], code: string | undefined, path?: string) => {
    // An absent text gets no tab, but an empty one does.
    if (code === undefined) return;
    const isDeluge = id === "script";
    const facts = [isDeluge ? path : undefined, "Page script"];
    tabs.push({ id, code, path, facts, label: `${name} · page ${id}`, isDeluge });
  };
  add("script", pageScript?.code, pageScript?.path);
  add("layout", pageLayout, layoutPath);
  add("structure", json);
  return <TextTabs {...place} title={name} tabs={tabs} />;
}
