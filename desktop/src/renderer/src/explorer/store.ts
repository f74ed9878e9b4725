/**
 * The App Explorer's tree and what the user did to it. It outlives the navigator, so that coming back
 * shows the tree at once, as it was left. A tree of another workspace is never shown.
 */
import type { TreeNode } from "@torvel/contracts/mirror/component-tree";
import { useEffect } from "react";
import { create } from "zustand";
import { errorText, rpcInvoke } from "../rpc/client.ts";
import { feed, IGNORE, RELOAD, type Feed } from "../rpc/feed.ts";
import { addWorkflowsGroup, pathToComponent } from "./tree-model.ts";

interface Explorer {
  workspaceId: string | null;
  /** Null until the workspace's tree is there. */
  nodes: readonly TreeNode[] | null;
  /** Why the newest load failed; an earlier tree stays in view. */
  error: string | null;
  query: string;
  cursor: string | null;
  expanded: ReadonlySet<string> | null;
  overrides: ReadonlyMap<string, boolean>;

  setQuery: (query: string) => void;
  setCursor: (cursor: string | null) => void;
  /** Opens what leads to a component, and puts the cursor on it. */
  reveal: (qname: string) => void;
  /** `openNow` are the nodes that are open while the user has not changed any. */
  expand: (id: string, open: boolean, openNow: Iterable<string>) => void;
}

const UNTOUCHED = {
  nodes: null,
  error: null,
  query: "",
  cursor: null,
  expanded: null,
  overrides: new Map<string, boolean>(),
};

export const useExplorer = create<Explorer>((set) => ({
  workspaceId: null,
  ...UNTOUCHED,
  setQuery: (query) => set({ query, overrides: UNTOUCHED.overrides }),
  setCursor: (cursor) => set({ cursor }),
  reveal: (qname) =>
    set(({ nodes, expanded }) => {
      const path = pathToComponent(nodes ?? [], qname);
      if (!path) return {};
      return {
        expanded: new Set([...(expanded ?? []), ...path.slice(0, -1)]),
        cursor: path.at(-1)!,
      };
    }),
  expand: (id, open, openNow) =>
    set(({ query, expanded, overrides }) => {
      if (query.trim() !== "") return { overrides: new Map(overrides).set(id, open) };
      const next = new Set(expanded ?? openNow);
      if (open) next.add(id);
      else next.delete(id);
      return { expanded: next };
    }),
}));

let tree: Feed<string> | undefined;

function followTree(workspaceId: string): Feed<string> {
  if (useExplorer.getState().workspaceId !== workspaceId) {
    useExplorer.setState({ workspaceId, ...UNTOUCHED });
  }
  tree ??= feed<string, TreeNode[]>({
    key: null,
    load: (id) => rpcInvoke("mirror.tree", { workspaceId: id }),
    topic: {
      "mirror.changed": (change, id) => (change.workspaceId === id ? RELOAD : IGNORE),
    },
    onValue: (nodes) => useExplorer.setState({ nodes: addWorkflowsGroup(nodes), error: null }),
    onError: (error) => useExplorer.setState({ error: errorText(error) }),
  });
  tree.follow(workspaceId);
  return tree;
}

/** Keeps the tree of this workspace in the store. */
export function useMirrorTree(workspaceId: string): { reload: () => void } {
  useEffect(() => void followTree(workspaceId), [workspaceId]);
  return {
    reload: () => {
      useExplorer.setState({ error: null });
      followTree(workspaceId).reload();
    },
  };
}
