export interface AppPaths {
  userData: string;
  appDb: string;
  logs: string;
  tmp: string;
  attachments: string;
  workspacesRoot: string;
  businessesRoot: string;
  devEnvFile: string | null;
}
