/**
 * Files that messages carry. Each store makes a new id; equal contents share one file, which is
 * named after their digest. A folder is remembered by its path, and not copied.
 */
import { createHash, randomUUID } from "node:crypto";
import { constants } from "node:fs";
import { type FileHandle, open, readdir, realpath, stat } from "node:fs/promises";
import { basename, extname, isAbsolute, join, normalize } from "node:path";
import type { AttachmentKind, StoredAttachment } from "@torvel/contracts/attachment";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import type { AppDatabase, DbMigration } from "../../core/database/app-database.ts";
import type { PathGrants } from "../../core/path-grants.ts";
import { TorvelError } from "../../core/torvel-error.ts";

/**
 * That is 20,971,520 bytes. The checks use a plain "greater than", so a file of exactly this size
 * still passes.
 */
export const MAX_ATTACHMENT_BYTES = 20 * 1024 * 1024;

export interface Attachment extends StoredAttachment {
  /** The copy, or the folder itself. */
  storedPath: string;
}

/**
 * `store` tells the three shapes apart by the presence of `bytes` first and by `isDirectory`
 * second.
 */
export type AttachmentInput =
  | { name: string; mime?: string; bytes: Uint8Array }
  | { name: string; sourcePath: string; isDirectory: true }
  | { name: string; sourcePath: string; isDirectory: false; size: number };

/**
 * The digest has no unique constraint: two attachments with equal contents are two rows that point
 * to one file.
 */
export const ATTACHMENT_MIGRATIONS: readonly DbMigration[] = [
  {
    version: 1,
    sql: `CREATE TABLE attachments (
      id TEXT PRIMARY KEY,
      sha256 TEXT NOT NULL,
      name TEXT NOT NULL,
      mime TEXT NOT NULL,
      kind TEXT NOT NULL,
      bytes INTEGER NOT NULL,
      stored_path TEXT NOT NULL,
      created_at TEXT NOT NULL
    )`,
  },
];

/**
 * Keys are lower case and keep their dot, because `kindOf` looks them up that way. An extension
 * that is not listed counts as text.
 */
const KIND_BY_EXTENSION: Record<string, AttachmentKind> = {
  ".png": "image",
  ".jpg": "image",
  ".jpeg": "image",
  ".gif": "image",
  ".webp": "image",
  ".pdf": "pdf",
  ".csv": "csv",
  ".deluge": "deluge",
  ".dg": "deluge",
  ".ds": "ds",
};

const MIME_BY_KIND: Record<AttachmentKind, string> = {
  image: "image/png",
  pdf: "application/pdf",
  csv: "text/csv",
  text: "text/plain",
  deluge: "text/plain",
  ds: "text/plain",
  folder: "inode/directory",
};

export function createAttachmentStore(db: AppDatabase, folder: string) {
  // Paths are taken as given here; the user's grant is checked in `register`, before it calls
  // this.
  async function store(input: AttachmentInput): Promise<StoredAttachment> {
    const name = basename(input.name).slice(0, 200);
    if ("bytes" in input) {
      if (input.bytes.length > MAX_ATTACHMENT_BYTES) throw tooLarge();
      const kind = kindOf(name, input.mime);
      // An empty type falls back to the kind's own type as well, which `??` would not do.
      return insertContent({ name, kind, mime: input.mime || MIME_BY_KIND[kind] }, input.bytes);
    }
    if (input.isDirectory) {
      const { sourcePath } = input;
      const mime = MIME_BY_KIND.folder;
      // A folder's digest is taken from its path, not its contents, so it stays the same whatever
      // changes inside.
      const sha256 = digestOf(sourcePath);
      return insert({ name, kind: "folder", mime, sha256, bytes: 0, storedPath: sourcePath });
    }
    // The size comes from the caller and only spares a useless read. The read measures the file
    // again, as it may have changed since.
    if (input.size > MAX_ATTACHMENT_BYTES) throw tooLarge();
    const bytes = await readRegularFileBounded(input.sourcePath, MAX_ATTACHMENT_BYTES);
    const kind = kindOf(name);
    return insertContent({ name, kind, mime: MIME_BY_KIND[kind] }, bytes);
  }

  async function insertContent(
    described: Pick<Attachment, "name" | "kind" | "mime">,
    content: Uint8Array,
  ): Promise<StoredAttachment> {
    const sha256 = digestOf(content);
    const storedPath = join(folder, sha256);
    // The file comes before the row, so a failed write leaves no row that points to nothing.
    // Writing the same digest again puts equal contents in place.
    await atomicWriteFile(storedPath, content, { mode: 0o600 });
    return insert({ ...described, sha256, bytes: content.length, storedPath });
  }

  // The path is split off so that it goes into the row but not into the answer; only `get` hands
  // it out.
  function insert({ storedPath, ...rest }: Omit<Attachment, "id">): StoredAttachment {
    const stored: StoredAttachment = { id: `att_${randomUUID()}`, ...rest };
    db.raw
      .prepare(
        `INSERT INTO attachments (id, sha256, name, mime, kind, bytes, stored_path, created_at)
         VALUES (:id, :sha256, :name, :mime, :kind, :bytes, :storedPath, :createdAt)`,
      )
      .run({ ...stored, storedPath, createdAt: new Date().toISOString() });
    return stored;
  }

  function get(id: string): Attachment | null {
    const row = db.raw
      .prepare<[string], Attachment>(
        `SELECT id, sha256, name, mime, kind, bytes, stored_path AS storedPath
         FROM attachments WHERE id = ?`,
      )
      .get(id);
    return row ?? null;
  }

  /** Stores what the user picked or dropped a moment ago; any other path is refused. */
  async function register(path: string, grants: PathGrants): Promise<StoredAttachment> {
    // A relative path is refused before any grant is asked for. The grant is looked up under the
    // path as given, tidied but with links unresolved: on POSIX, /a/../b/x.pdf is asked for as
    // /b/x.pdf.
    if (!isAbsolute(path) || !grants.consume(normalize(path))) {
      throw new TorvelError(
        "forbidden_sender",
        "Attach files with the file picker or by dropping them",
      );
    }
    // Name and kind come from the target of a link: a link "latest" to report.pdf is attached as
    // report.pdf. Any failure here, not just a missing file, is answered as not found.
    const { sourcePath, status } = await realpath(path)
      .then(async (sourcePath) => ({ sourcePath, status: await stat(sourcePath) }))
      .catch(() => {
        throw new TorvelError("not_found", "File not found");
      });
    const name = basename(sourcePath);
    if (status.isDirectory()) {
      // A folder that nobody can list is of no use to a message.
      await readdir(sourcePath);
      return store({ name, sourcePath, isDirectory: true });
    }
    if (!status.isFile()) throw notRegular();
    return store({ name, sourcePath, isDirectory: false, size: status.size });
  }

  return { store, get, register };
}

/** Reads a file that may turn out to be a device, a pipe, or larger than it said. */
export async function readRegularFileBounded(path: string, max: number): Promise<Uint8Array> {
  let file: FileHandle;
  try {
    // A pipe without a writer would hold the opening up; Windows has neither pipe nor flag.
    file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") {
      throw new TorvelError("not_found", "File not found");
    }
    throw new TorvelError("invalid_params", "This file cannot be attached");
  }
  try {
    // The open handle is asked, not the path, so the answer holds for the very file that is read,
    // even if the path is replaced meanwhile.
    const status = await file.stat();
    if (!status.isFile()) throw notRegular();
    if (status.size > max) throw tooLarge();
    // One byte more than expected, to notice a file that grows.
    const buffer = Buffer.allocUnsafe(status.size + 1);
    let length = 0;
    // A file of 5 bytes gets a buffer of 6: one read brings 5, the next 0, and 5 bytes are
    // returned. A sixth byte would fill the buffer and refuse the file, however large `max` is.
    // The buffer starts uninitialised, so only the part that was read may leave.
    for (;;) {
      const { bytesRead } = await file.read(buffer, length, buffer.length - length, length);
      length += bytesRead;
      if (length === buffer.length) throw tooLarge();
      if (bytesRead === 0) return buffer.subarray(0, length);
    }
  } finally {
    // A failure to close must not replace the result or the error that is already on its way.
    await file.close().catch(() => {});
  }
}

/**
 * A telling type wins over the extension. Without one, "DATA.CSV" becomes csv, and a name with no
 * extension becomes text.
 */
function kindOf(name: string, mime = ""): AttachmentKind {
  if (mime.startsWith("image/")) return "image";
  if (mime === "application/pdf") return "pdf";
  return KIND_BY_EXTENSION[extname(name).toLowerCase()] ?? "text";
}

function digestOf(content: Uint8Array | string): string {
  return createHash("sha256").update(content).digest("hex");
}

function tooLarge(): TorvelError {
  return new TorvelError("invalid_params", "Attachment is larger than 20 MB");
}

function notRegular(): TorvelError {
  return new TorvelError("invalid_params", "Only regular files can be attached");
}
