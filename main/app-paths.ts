import { join } from "node:path";

/** The fixed places below the folder in which the system lets the application keep the user's data. */
export const AppPaths = (userData: string) => ({
  userData,
  storeDir: join(userData, "store"),
  secretsDir: join(userData, "secrets"),
  machineSettingsFile: join(userData, "machine-settings.json"),
  /** The window's placement and what was last known of the backend service. */
  appStateFile: join(userData, "app-state.json"),
  diagnosticsFile: join(userData, "logs", "diagnostics.log"),
});
export type AppPaths = ReturnType<typeof AppPaths>;
