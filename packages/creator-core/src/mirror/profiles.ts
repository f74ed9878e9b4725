/** Who may do what: the permission profiles of an application, and its roles. */
import { type DsItem, readGroup, readRawSection } from "../ds/items.ts";
import { headerKey } from "../ds/values.ts";
import type { AppModel } from "../model/app-model.ts";
import { type DsTree, itemsToTree } from "./item-trees.ts";
import { PathAllocator, safeSegment } from "./plan.ts";

export interface PermissionProfile {
  name: string;
  tree: DsTree;
}

/** Null when the export has no permissions that can be read. */
export function readPermissions(
  model: AppModel,
): { profiles: PermissionProfile[]; rest: DsTree } | null {
  const text = model.rawSections.find(({ name }) => name === "share_settings")?.text;
  const section = text === undefined ? null : readRawSection(text);
  if (!section) return null;
  const { source, items } = section;
  const profiles: PermissionProfile[] = [];
  const rest: DsItem[] = [];
  for (const item of items) {
    // A profile is an item with a body whose header starts with a quote, such as `"Sales: all"`.
    // The others, `roles` among them, go to the rest.
    if (item.body && item.header.trimStart().startsWith('"')) {
      const tree = itemsToTree(source, readGroup(source, item.body));
      profiles.push({ name: headerKey(item.header), tree });
    } else {
      rest.push(item);
    }
  }
  return { profiles, rest: itemsToTree(source, rest) };
}

/**
 * Gives an empty map when there are no readable permissions, so the caller can loop over the
 * result without a check.
 */
export function permissionFiles(model: AppModel): Map<string, unknown> {
  const files = new Map<string, unknown>();
  const permissions = readPermissions(model);
  if (!permissions) return files;
  const allocator = new PathAllocator();
  for (const { name, tree } of permissions.profiles) {
    const type = typeof tree["type"] === "string" ? tree["type"] : "Profile";
    // `Sales: all` becomes `Sales__all` and the stem ends in `Profile__Sales__all`. Different
    // names can turn into the same segment, and the allocator then adds `~2`, so no profile
    // replaces another.
    const stem = allocator.stem(
      "permissions/profiles",
      `${safeSegment(type)}__${safeSegment(name)}`,
    );
    // The tree is spread last, so an entry called `name` in it takes the place of the header's.
    files.set(`${stem}.json`, { name, type, ...tree });
  }
  if (Object.keys(permissions.rest).length > 0) {
    files.set("permissions/roles.json", permissions.rest);
  }
  return files;
}
