/** Lets a domain join the application without being loaded by the start. */
import { type HandlerTable, mergeHandlerTables } from "./command-host.ts";
import { reportDiagnostic } from "./diagnostics.ts";
import type { Domain } from "./domain.ts";

/**
 * `load` imports and builds the domain. It runs once: when the first of the contract's commands arrives, or another
 * domain asks for the services. Commands that arrive meanwhile keep their order.
 */
export function onDemand<Services>(
  contract: Record<string, unknown>,
  load: () => Promise<Services & { handlers: HandlerTable }>,
) {
  let loading: ReturnType<typeof load> | undefined;
  const loaded = () => (loading ??= load());
  const forward = (name: string) => async (input: unknown) => (await loaded()).handlers[name]!(input);
  const table: HandlerTable = Object.fromEntries(Object.keys(contract).map((name) => [name, forward(name)]));
  return { services: (): Promise<Services> => loaded(), commands: [table] };
}

/** By then the first screen is there. */
const FIRST_SCREEN_MS = 1000;

/** On a full disk the work that it takes up may fail. It serves all the same: deleting a project, for one, needs it. */
function startDomain<Joined extends Domain>(domain: Joined) {
  try {
    domain.start?.();
  } catch (error) {
    reportDiagnostic({ area: "startup", step: "start_domain", error });
  }
  return domain;
}

/**
 * The same for a domain that has work of its own to take up: it is also loaded soon after the start, and has started before
 * it serves anybody. One that was never loaded, or could not be, has nothing to stop.
 */
export function afterFirstScreen<Joined extends Domain>(
  contract: Record<string, unknown>,
  load: () => Promise<Joined>,
) {
  let domain: Promise<Joined | undefined> | undefined;
  let timer: NodeJS.Timeout | undefined;
  const { services, commands } = onDemand(contract, async () => {
    const starting = load().then(startDomain);
    domain = starting.catch(() => undefined);
    const joined = await starting;
    return { ...joined, handlers: mergeHandlerTables(joined.commands ?? []) };
  });
  return {
    services: (): Promise<Joined> => services(),
    commands,
    start() {
      timer = setTimeout(services, FIRST_SCREEN_MS).unref();
    },
    beforeSignOut: async () => (await domain)?.beforeSignOut?.(),
    async stop() {
      clearTimeout(timer);
      await (await domain)?.stop?.();
    },
  };
}
