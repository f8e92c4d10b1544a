/** Lets a domain join the application without being loaded by the start. */
import type { HandlerTable } from "./command-host.ts";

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
