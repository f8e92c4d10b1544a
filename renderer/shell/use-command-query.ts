/** How a screen reads data: it names a command and the topics that outdate the answer, and shows what it gets. */
import { useCallback, useEffect, useEffectEvent, useState } from "react";
import type { ChangeTopic } from "#core/base/channels.ts";
import type { CommandReply, ErrorReply } from "#core/base/errors.ts";
import type { CommandInput, CommandName, CommandOutput } from "#core/commands.ts";
import { callCommand } from "./bridge.ts";
import { useChangedTopics } from "./use-changed-topics.ts";

export type QueryError = Pick<ErrorReply, "code" | "params">;

type QueryOptions = {
  /** The query runs again when one of them is announced. */
  domains: readonly ChangeTopic[];
  /** While true, nothing runs and the answer stays as it is. */
  skip?: boolean;
  /** Further values whose change runs the query again; always the same number of them. */
  deps?: readonly unknown[];
};

type Answer<Data> = {
  /** Of the last run that succeeded, also after a later one failed. */
  data: Data | undefined;
  /** Of the last run, if it failed. */
  error: QueryError | undefined;
  loading: boolean;
};

/** Inputs are compared by their JSON text: a new record with the same content runs nothing. */
export function useCommandQuery<Name extends CommandName>(
  command: Name,
  input: CommandInput<Name>,
  { domains, skip = false, deps = [] }: QueryOptions,
) {
  const [answer, setAnswer] = useState<Answer<CommandOutput<Name>>>({
    data: undefined,
    error: undefined,
    loading: !skip,
  });
  const [reloads, setReloads] = useState(0);
  /** Stays the same function for the hook's whole life. */
  const reload = useCallback(() => setReloads((count) => count + 1), []);
  const ask = useEffectEvent(() => callCommand(command, input));

  // biome-ignore lint/correctness/useExhaustiveDependencies: they say when to ask again; `ask` reads the newest input
  useEffect(() => {
    if (skip) return;
    // A newer run, or the end of the component, makes this one's answer worthless.
    let isNewest = true;
    setAnswer((previous) => (previous.loading ? previous : { ...previous, loading: true }));
    ask().then((reply) => {
      if (isNewest) setAnswer((previous) => takeReply(previous, reply));
    });
    return () => {
      isNewest = false;
    };
  }, [command, JSON.stringify(input), skip, reloads, ...deps]);

  useChangedTopics(domains, reload);
  return { ...answer, reload };
}

function takeReply<Data>(previous: Answer<Data>, reply: CommandReply<Data>): Answer<Data> {
  if (reply.ok) return { data: reply.data, error: undefined, loading: false };
  const { code, params } = reply;
  return { data: previous.data, error: params ? { code, params } : { code }, loading: false };
}
