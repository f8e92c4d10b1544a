/**
 * What every service of the main process gets under the name `core`: the open store, the secrets, the desktop, the clock
 * and the facts about this machine. Building it is also the moment at which an interrupted sign-out is finished and the
 * store is opened, so whatever keeps the application from its data fails here.
 */

import { PLATFORMS, type Platform } from "#core/app/session.ts";
import type { AssistantStreamEnvelope } from "#core/assistant/stream.ts";
import type { ChangeTopic } from "#core/base/channels.ts";
import type { Level, WorkProfile } from "#core/base/vocabularies.ts";
import { type MachineSettings, readMachineSettings, writeMachineSettings } from "#data/app/machine-settings.ts";
import type { AuditActor } from "#data/base/audit.ts";
import type { AppPaths } from "./app-paths.ts";
import { DiagnosticsLog } from "./diagnostics.ts";
import { type Account, type OsEncryption, SecretsStore, withBorrowedAccount } from "./secrets.ts";
import type { ShellServices } from "./shell-services.ts";
import { migrationsFolder, StoreHandle } from "./store-handle.ts";
import { finishPendingSignOut } from "./wipe.ts";

export interface CoreInputs {
  paths: AppPaths;
  encryption: OsEncryption;
  /** Tells the interface that something changed, by its topic. */
  emit: (topic: ChangeTopic) => void;
  emitStream: (envelope: AssistantStreamEnvelope) => void;
  shell: ShellServices;
  env: Readonly<Record<string, string | undefined>>;
  /** An installed build rather than a development run. */
  isPackaged: boolean;
  appVersion: string;
  /** As the system reports it. */
  platform: string;
  /** The main window is translucent. */
  glass: boolean;
  deviceName: string;
  /** The folder of packaged resources. */
  resourcesPath?: string;
  /** Opens the backend service for this run only, in place of the account that this machine may have. */
  borrowedAccount?: Account;
  clock?: () => Date;
  diag?: DiagnosticsLog;
  /** Speaks to the backend service in place of the platform's own. */
  fetchImpl?: typeof fetch;
}

const platformName = (platform: string): Platform => PLATFORMS.find((name) => name === platform) ?? "linux";

export function createAppCore(inputs: CoreInputs) {
  const { paths, encryption, appVersion, platform, resourcesPath, clock = () => new Date() } = inputs;
  const secrets = SecretsStore(paths.secretsDir, encryption);
  finishPendingSignOut(paths, secrets);
  const store = StoreHandle(paths.storeDir, migrationsFolder(resourcesPath));
  const diag = inputs.diag ?? DiagnosticsLog({ file: paths.diagnosticsFile, appVersion, platform, now: clock });
  return {
    ...inputs,
    store,
    secrets: inputs.borrowedAccount ? withBorrowedAccount(secrets, inputs.borrowedAccount) : secrets,
    clock,
    diag,
    platform: platformName(platform),
    /** Read from the file each time. */
    machineSettings: () => readMachineSettings(paths.machineSettingsFile),
    saveMachineSettings: (patch: Partial<MachineSettings>) => writeMachineSettings(paths.machineSettingsFile, patch),
  };
}
export type AppCore = ReturnType<typeof createAppCore>;

const PROFILE_OF_LEVEL = { k12: "GVPT", course: "GVDH", program: "DBCL" } as const satisfies Record<Level, WorkProfile>;

/** Who the audit trail names for a write in a project of this level. */
export const auditActor = (core: Pick<AppCore, "clock">, level: Level): AuditActor => ({
  at: core.clock(),
  profiles: [PROFILE_OF_LEVEL[level]],
});
