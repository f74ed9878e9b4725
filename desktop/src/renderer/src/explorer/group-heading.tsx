import { TreeKindIcon } from "../kit/kind-icon.tsx";
import type { GroupedNode } from "./grouped-rows.ts";

type Heading = Extract<GroupedNode<unknown>, { kind: "heading" }>;

/** The component above its lines, and how many there are. */
export function GroupHeading({ node }: { node: Heading }) {
  return (
    <>
      <TreeKindIcon kind={node.ref?.kind ?? "file"} />
      <span className="nav-heading code cut" title={node.name}>
        {node.name}
      </span>
      <span className="nav-meta numbers">{node.count}</span>
    </>
  );
}
