import { homedir } from "node:os";
import { join } from "node:path";

/** The folder in which the system lets the application keep the user's data. */
export function userDataFolder(platform = process.platform, env = process.env) {
  if (platform === "darwin") return join(homedir(), "Library", "Application Support", "Lessora");
  const parent = platform === "win32" ? env.APPDATA : env.XDG_CONFIG_HOME;
  return join(parent || join(homedir(), platform === "win32" ? "AppData/Roaming" : ".config"), "Lessora");
}

/** The fixed places in that folder. */
export const AppPaths = (userData: string) => ({
  userData,
  storeDir: join(userData, "store"),
  secretsDir: join(userData, "secrets"),
  machineSettingsFile: join(userData, "machine-settings.json"),
  /** The window's placement and what was last known of the backend service. */
  appStateFile: join(userData, "app-state.json"),
  /** There while a sign-out has begun to wipe and is not done. */
  signOutMarker: join(userData, "signout.marker"),
  diagnosticsFile: join(userData, "logs", "diagnostics.log"),
});
export type AppPaths = ReturnType<typeof AppPaths>;
