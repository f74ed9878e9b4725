/** The state of Torvel's own database, and the copies that can bring it back. */
export interface DbRecoveryStatus {
  state: "ok" | "recovering";
  dbPath: string;
  backupsDir: string;
  readOnly: boolean;
  error: string | null;
  /** Usable ones, newest first. */
  backups: BackupSummary[];
  /** Swapped in at the next start. */
  pendingRestore: { backupId: string } | null;
}

export interface BackupSummary {
  id: string;
  kind: "healthy" | "pre-restore" | "corrupt";
  createdAt: string;
  bytes: number;
  /** Why it can't be restored. */
  unusable?: string;
  /** From before digests were kept; judged by sizes alone. */
  legacy?: true;
}

export interface RestoreStaged {
  restartRequired: true;
  restoredBackupId: string;
  safetyBackupId: string;
}
