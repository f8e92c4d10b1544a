/**
 * The one place where the services of the main process are made and joined. From top to bottom it is the order in which
 * they come to life; a subsystem has its block there, with its services, its commands and its hooks.
 */
import { enableAiForAllProjects } from "#data/projects/records.ts";
import { projectCommands } from "./app/project-commands.ts";
import { type SignOutState, sessionCommands } from "./app/session-commands.ts";
import { settingsCommands } from "./app/settings-commands.ts";
import type { SignOutHook } from "./app/sign-out.ts";
import { StandardsPack } from "./exam/standards-pack.ts";
import { updateFeedUrl } from "./host/addresses.ts";
import { auditActor, type CoreInputs, createAppCore } from "./host/app-core.ts";
import { basicCommands } from "./host/basic-commands.ts";
import { type HandlerTable, mergeHandlerTables } from "./host/command-host.ts";
import { setDiagnosticsSink } from "./host/diagnostics.ts";
import { loadUpdateClient } from "./updates/load-update-client.ts";
import { updateCommands } from "./updates/update-commands.ts";
import { UpdateDriver } from "./updates/update-driver.ts";
import { createUpdateState } from "./updates/update-state.ts";

export function composeApp(inputs: CoreInputs) {
  const tables: HandlerTable[] = [];
  /** Run once the window is open, in this order; none waits for the work that another one starts. */
  const startHooks: (() => unknown)[] = [];
  /** Awaited one by one from the last to the first: what was built on others stops before them. */
  const stopHooks: (() => unknown)[] = [];
  /** Awaited one by one in this order, before the store is wiped. */
  const beforeSignOut: SignOutHook[] = [];

  const core = createAppCore(inputs);
  setDiagnosticsSink(core.diag.record);
  try {
    enableAiForAllProjects(core.store.db(), (level) => auditActor(core, level));
  } catch (error) {
    core.diag.record({ area: "startup", step: "enable_ai", error });
  }
  tables.push(basicCommands(core));
  stopHooks.push(core.store.close);

  const signOutState: SignOutState = { running: false };
  tables.push(sessionCommands({ core, beforeSignOut, signOutState }));

  const standards = StandardsPack({ core });

  tables.push(settingsCommands({ core }));

  // The check takes a tenth of a second, in which the first screen would wait for its data.
  startHooks.push(() => setTimeout(standards.get, 1000).unref());

  tables.push(projectCommands({ core }));

  const updateState = createUpdateState({
    appVersion: core.appVersion,
    enabled: core.isPackaged,
    onChange: () => core.emit("update"),
  });
  const updater = core.isPackaged
    ? UpdateDriver({ feedUrl: updateFeedUrl(core.env), ui: updateState.ui, load: loadUpdateClient(core) })
    : undefined;
  tables.push(updateCommands({ state: updateState, updater }));

  return {
    core,
    handlers: mergeHandlerTables(tables),
    start() {
      for (const start of startHooks) start();
    },
    async stop() {
      for (const stop of stopHooks.toReversed()) await stop();
    },
  };
}
export type ComposedApp = ReturnType<typeof composeApp>;
