import { dirname } from "node:path";
import { atomicWriteFile } from "@torvel/creator-core/files/atomic-write";
import type { ServiceContext } from "../../core/service-context.ts";
import type { ServiceModule } from "../../core/service-module.ts";
import { shutdownOf } from "../../core/shutdown-state.ts";
import { TorvelError } from "../../core/torvel-error.ts";
import { type AppService, createAppService } from "./app-service.ts";
import { appInfo } from "./app-state.ts";
import { ATTACHMENT_MIGRATIONS } from "./attachments.ts";
import { exportDiagnostics } from "./diagnostics-export.ts";
import { chromiumLicensesPath, defaultLegalFiles, readLegalNotices } from "./legal-notices.ts";
import { handleTestMethods } from "./test-methods.ts";

declare module "../../core/service-locator.ts" {
  interface ServiceMap {
    app: AppService;
  }
}

export const appServiceModule: ServiceModule = {
  name: "app",

  register(ctx) {
    ctx.db.migrate("app", ATTACHMENT_MIGRATIONS);
    const app = createAppService(ctx);
    ctx.services.provide("app", app);
    handleState(ctx, app);
    handleClosing(ctx);
    handleDesktop(ctx);
    handleFiles(ctx, app);
    handleLegalNotices(ctx);
    ctx.rpc.handle("tasks.list", () => ctx.tasks.list());
    ctx.rpc.handle("tasks.cancel", ({ taskId }) => ctx.tasks.cancel(taskId));
    handleTestMethods(ctx);
  },
};

function handleState(ctx: ServiceContext, app: AppService): void {
  const { rpc, services } = ctx;
  rpc.handle("app.getInfo", () => appInfo(ctx));
  rpc.handle("app.getState", () => app.getState());
  rpc.handle("app.completeOnboarding", () => {
    services.get("settings").update({ onboarding: { completed: true, step: "done" } });
    app.publishState();
    return app.getState();
  });
  rpc.handle("app.setOnboardingStep", ({ step }) => {
    services.get("settings").update({ onboarding: { step } });
    app.publishState();
    return app.getState();
  });
  rpc.handle("app.unlockSavedKeys", async () => {
    const unlocked = await services.get("secrets").retryUnlock();
    if (unlocked) await services.find("bridge")?.restartIfStopped();
    return { unlocked };
  });
  rpc.handle("app.shellNotice", ({ ack }) => app.takeShellNotice(ack));
  rpc.handle("app.exportDiagnostics", async () => ({
    path: await exportDiagnostics(ctx, app.getState()),
  }));
}

function handleClosing(ctx: ServiceContext): void {
  ctx.rpc.handle("app.unsavedReply", (reply) => shutdownOf(ctx).channel?.reply(reply));
  ctx.rpc.handle("app.cancelClose", () => shutdownOf(ctx).gate?.cancel());
}

function handleDesktop({ rpc, platform, pathGrants }: ServiceContext): void {
  const granted = (path: string | null) => {
    if (path !== null) pathGrants.grant(path);
    return path;
  };
  rpc.handle("app.pickFolder", async ({ title, defaultPath }) =>
    granted(await platform.dialogs.pickFolder({ title, start: defaultPath })),
  );
  rpc.handle("app.pickFile", async ({ title, filters }) =>
    granted(await platform.dialogs.pickFile({ title, filters })),
  );
  rpc.handle("app.openExternal", async ({ url }) => {
    if (!url.startsWith("https://")) {
      throw new TorvelError("invalid_params", "Only https URLs can be opened externally");
    }
    await platform.desktop.openExternal(url);
  });
  rpc.handle("app.revealPath", ({ path }) => platform.desktop.reveal(path));
}

function handleFiles({ rpc, platform }: ServiceContext, app: AppService): void {
  rpc.handle("app.registerAttachment", ({ path }) => app.registerAttachment(path));
  rpc.handle("app.saveAttachment", ({ name, mime, base64 }) =>
    app.storeAttachment({ name, mime, bytes: Buffer.from(base64, "base64") }),
  );
  rpc.handle("app.saveFile", async ({ defaultPath, filters, text }) => {
    const path = await platform.dialogs.pickSave({ start: defaultPath, filters });
    if (path !== null) await atomicWriteFile(path, text);
    return path;
  });
}

function handleLegalNotices({ rpc, platform, flags }: ServiceContext): void {
  const files = defaultLegalFiles({
    mainDir: dirname(process.argv[1] ?? process.execPath),
    execPath: process.execPath,
    platform: process.platform,
  });
  rpc.handle("app.legalNotices", () => readLegalNotices(files));
  rpc.handle("app.openChromiumLicenses", async () => {
    const path = chromiumLicensesPath(files);
    if (path === null) {
      throw new TorvelError("not_found", "Chromium’s license file is not part of this build.");
    }
    if (flags.e2e) return { opened: false };
    const failure = await platform.desktop.openPath(path);
    if (failure) {
      throw new TorvelError("internal", `Could not open Chromium’s licenses: ${failure}`);
    }
    return { opened: true };
  });
}
