import type { HandlerTable } from "./command-host.ts";

/** What a room of the main process hands the composition root, besides the services that later rooms are built on. */
export interface Domain {
  commands?: HandlerTable[];
  /** Runs once the window is open, in the order of composition; nobody waits for the work that it starts. */
  start?(): unknown;
  /** Awaited from the last domain to the first: what was built on others stops before them. */
  stop?(): unknown;
  /** Ends the domain's work before the store is wiped; awaited in the order of composition. */
  beforeSignOut?(): unknown;
}
