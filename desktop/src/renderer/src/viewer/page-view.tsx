import type { OtherDetail } from "@torvel/contracts/mirror/component-detail";
import { displayNameOf } from "../creator/kinds.ts";
import type { DetailViewProps } from "./function-view.tsx";
import { TextTabs, type TextTab } from "./text-tabs.tsx";

export function PageView({ detail, ...place }: DetailViewProps<OtherDetail>) {
  const { pageScript, pageLayout, json } = detail;
  const name = displayNameOf(place.componentRef);
  const tabs: TextTab[] = [];
  const add = (id: TextTab["id"], code: string | undefined, path?: string) => {
    if (code === undefined) return;
    const isDeluge = id === "script";
    tabs.push({ id, code, facts: [path, "Page script"], label: `${name} · page ${id}`, isDeluge });
  };
  add("script", pageScript?.code, pageScript?.path);
  add("layout", pageLayout);
  add("structure", json);
  return <TextTabs {...place} title={name} tabs={tabs} />;
}
