import type { ReactNode } from "react";
import { KIND_META, type ComponentKind } from "../creator/kinds.ts";
import { KindBadge } from "../kit/kind-icon.tsx";
import { TruncatedText } from "../kit/overlays.tsx";

export interface ViewerHeaderProps {
  title: string;
  kind: ComponentKind;
  /** Short facts; an absent one leaves no gap. */
  facts?: readonly (string | null | undefined | false)[];
  tools?: ReactNode;
}

/** Stands above every component, at one height, so that nothing moves when it has been read. */
export function ViewerHeader({ title, kind, facts = [], tools }: ViewerHeaderProps) {
  const told = [KIND_META[kind].label, ...facts.filter((fact) => Boolean(fact))].join(" · ");
  return (
    <header className="viewer-header">
      <KindBadge kind={kind} size="sm" />
      <TruncatedText as="h2" text={title} className="viewer-title code" />
      <span className="viewer-facts numbers cut">{told}</span>
      {tools && <div className="viewer-tools">{tools}</div>}
    </header>
  );
}
