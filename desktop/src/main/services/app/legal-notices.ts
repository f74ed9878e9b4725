import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { posix, win32 } from "node:path";

export interface LegalFiles {
  notices: string;
  /** Where the browser engine's licences may lie; the first that exists counts. */
  chromiumLicenses: string[];
}

export interface InstalledAt {
  /** The folder of the main script. */
  mainDir: string;
  resourcesPath?: string;
  execPath: string;
  platform: NodeJS.Platform;
}

const CHROMIUM_LICENSES = "LICENSES.chromium.html";

export function defaultLegalFiles(at: InstalledAt): LegalFiles {
  const { dirname, join } = at.platform === "win32" ? win32 : posix;
  const program = dirname(at.execPath);
  return {
    notices: join(dirname(at.mainDir), "THIRD_PARTY_NOTICES.txt"),
    chromiumLicenses: [
      ...(at.resourcesPath ? [join(at.resourcesPath, CHROMIUM_LICENSES)] : []),
      // The program of an application bundle lies three folders inside it.
      at.platform === "darwin"
        ? join(program, "..", "..", "..", CHROMIUM_LICENSES)
        : join(program, CHROMIUM_LICENSES),
    ],
  };
}

export async function readLegalNotices(
  files: LegalFiles,
): Promise<{ text: string | null; chromiumLicenses: boolean }> {
  return {
    text: await readFile(files.notices, "utf8").catch(() => null),
    chromiumLicenses: chromiumLicensesPath(files) !== null,
  };
}

export function chromiumLicensesPath(files: LegalFiles): string | null {
  return files.chromiumLicenses.find((path) => existsSync(path)) ?? null;
}
