export type AttachmentKind = "image" | "pdf" | "csv" | "text" | "deluge" | "ds" | "folder";

/** A file or folder that a message carries. */
export interface StoredAttachment {
  id: string;
  kind: AttachmentKind;
  name: string;
  mime: string;
  /** 0 for a folder. */
  bytes: number;
  sha256: string;
}
