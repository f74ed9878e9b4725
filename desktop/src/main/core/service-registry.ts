/**
 * All services, in the one order in which they register, start and get ready. One line each.
 * db-recovery comes first, because it answers while the database is damaged; journal comes after
 * ship and push, because it releases the pushes that ship found paused.
 */
import { appServiceModule } from "../services/app/app-module.ts";
import { dbRecoveryServiceModule } from "../services/db-recovery/db-recovery-module.ts";
import { demoServiceModule } from "../services/demo/demo-module.ts";
import { mirrorServiceModule } from "../services/mirror/mirror-module.ts";
import { recoveryServiceModule } from "../services/recovery/recovery-module.ts";
import { secretsServiceModule } from "../services/secrets/secrets-module.ts";
import { settingsServiceModule } from "../services/settings/settings-module.ts";
import { syncServiceModule } from "../services/sync/sync-module.ts";
import { workspacesServiceModule } from "../services/workspaces/workspaces-module.ts";
import type { ServiceModule } from "./service-module.ts";

export const ALL_SERVICES: readonly ServiceModule[] = [
  dbRecoveryServiceModule,
  settingsServiceModule,
  appServiceModule,
  secretsServiceModule,
  // remote-config
  // knowledge
  // zoho
  // creator-view
  // mcp
  workspacesServiceModule,
  syncServiceModule,
  // intel
  mirrorServiceModule,
  // features
  // ship
  // push
  // journal
  // providers
  // agent
  // bridge
  // presence
  // transfer
  // github
  // updates
  // scheduled-runs
  recoveryServiceModule,
  // diagnostics
  demoServiceModule,
];
