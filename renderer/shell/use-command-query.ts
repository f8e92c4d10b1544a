/** How a screen reads data: it names a command and the topics that outdate the answer, and shows what it gets. */
import { useCallback, useEffect, useEffectEvent, useRef, useState } from "react";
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
  const reading = useRef<{ isOutdated?: true } | null>(null);
  /**
   * Stays the same function for the hook's whole life, like `show`. A run under way still shows its answer, and one more
   * follows: if each change began it anew, none would be shown while changes keep coming.
   */
  const reload = useCallback(() => {
    if (reading.current) reading.current.isOutdated = true;
    else setReloads((count) => count + 1);
  }, []);
  /** Takes what a command has answered, in place of a run that began before and may not know it. */
  const show = useCallback((data: CommandOutput<Name>) => {
    setAnswer(({ loading }) => ({ data, error: undefined, loading }));
    reading.current = null;
    setReloads((count) => count + 1);
  }, []);
  const ask = useEffectEvent(() => callCommand(command, input));

  // biome-ignore lint/correctness/useExhaustiveDependencies: they say when to ask again; `ask` reads the newest input
  useEffect(() => {
    if (skip) return;
    const own: NonNullable<typeof reading.current> = {};
    reading.current = own;
    setAnswer((previous) => (previous.loading ? previous : { ...previous, loading: true }));
    ask().then((reply) => {
      // Another input, or the end of the component, has made this answer worthless.
      if (reading.current !== own) return;
      reading.current = null;
      setAnswer((previous) => takeReply(previous, reply));
      if (own.isOutdated) reload();
    });
    return () => {
      reading.current = null;
    };
  }, [command, JSON.stringify(input), skip, reloads, ...deps]);

  useChangedTopics(domains, reload);
  return { ...answer, reload, show };
}

function takeReply<Data>(previous: Answer<Data>, reply: CommandReply<Data>): Answer<Data> {
  if (reply.ok) return { data: reply.data, error: undefined, loading: false };
  const { code, params } = reply;
  return { data: previous.data, error: params ? { code, params } : { code }, loading: false };
}
