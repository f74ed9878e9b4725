/** Whether files exist under exactly their names, also on disks that ignore letter case. */
import { type Dirent, readdirSync } from "node:fs";
import { join } from "node:path";

export class ExactFiles {
  private readonly root: string;
  /**
   * Each folder is read once and remembered for the object's life, so files that come or go later
   * are not noticed. Use a new object for each look at the disk.
   */
  private readonly entriesByFolder = new Map<string, Map<string, Dirent>>();

  constructor(root: string) {
    this.root = root;
  }

  /** False for folders, and for what is reached through a link. */
  has(path: string): boolean {
    // Without a slash this is -1: the folder becomes "", the root, and the name is the whole path.
    const slash = path.lastIndexOf("/");
    const folder = path.slice(0, Math.max(slash, 0));
    return (
      this.entries(folder)
        .get(path.slice(slash + 1))
        ?.isFile() ?? false
    );
  }

  private entries(folder: string): Map<string, Dirent> {
    let entries = this.entriesByFolder.get(folder);
    if (!entries) this.entriesByFolder.set(folder, (entries = this.read(folder)));
    return entries;
  }

  private read(folder: string): Map<string, Dirent> {
    if (folder !== "") {
      const slash = folder.lastIndexOf("/");
      const parent = this.entries(folder.slice(0, Math.max(slash, 0)));
      // The disk may open a folder under another letter case, so its name must first appear
      // exactly in its parent's listing, and so on up to the root.
      if (!parent.get(folder.slice(slash + 1))?.isDirectory()) return new Map();
    }
    try {
      const entries = readdirSync(join(this.root, folder), { withFileTypes: true });
      return new Map(entries.map((entry) => [entry.name, entry]));
    } catch {
      return new Map();
    }
  }
}
