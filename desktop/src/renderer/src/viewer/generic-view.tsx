/*
 * Picks the texts of a component for TextTabs: its code, if it has any, and then its JSON
 * structure. With neither, the list of tabs stays empty and TextTabs says that there is nothing to
 * show.
 */
import type { OtherDetail } from "@torvel/contracts/mirror/component-detail";
import { displayNameOf } from "../creator/kinds.ts";
import type { DetailViewProps } from "./function-view.tsx";
import { TextTabs, type TextTab } from "./text-tabs.tsx";

/** Any component without a view of its own: its script, else its structure. */
export function GenericComponentView({ detail, ...place }: DetailViewProps<OtherDetail>) {
  const { code, json, path, title, kind } = detail;
  const name = displayNameOf(place.componentRef);
  // The title is a fact only where it differs from the name: "Sales Home" is left out for a
  // component named "Sales_Home".
  const shownAs = title.replaceAll(" ", "_") === place.componentRef.name ? undefined : title;
  const script = SCRIPT[kind] ?? { id: "script", told: "Deluge script", isDeluge: true };
  const facts = [shownAs, path, code ? script.told : "Structure"];
  const tabs: TextTab[] = [];
  if (code) tabs.push({ ...script, code, facts, label: `${name} · ${script.id}` });
  if (json) tabs.push({ id: "structure", code: json, facts, label: `${name} · structure` });
  return <TextTabs {...place} title={name} tabs={tabs} />;
}

/** Pages and their snippets are written in markup. */
const SCRIPT: Partial<Record<OtherDetail["kind"], Pick<TextTab, "id"> & { told: string }>> = {
  page: { id: "layout", told: "Page layout" },
  page_snippet: { id: "layout", told: "Page snippet" },
};
