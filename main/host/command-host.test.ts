/*
 * Sends calls through `dispatchCommand` into small handler tables and compares the replies. Most
 * tables hold only `ping`, whose work is swapped for one that throws a chosen error or gives a
 * wrong answer. What the host reports lands in the shared `log`, so a test can tell a refusal,
 * which leaves it empty, from a fault, which adds an entry.
 */
import { afterEach, expect, test } from "vitest";
import { CodedError } from "#core/base/coded-error.ts";
import type { COMMANDS } from "#core/commands.ts";
import { InvalidInputError, JobsRunningError, StaleRevisionError, StoreOpenError } from "#data/base/errors.ts";
import { dispatchCommand, mergeHandlerTables, wrapCommand, wrapCommands } from "./command-host.ts";
import { type DiagEntry, setDiagnosticsSink } from "./diagnostics.ts";

const log: DiagEntry[] = [];
// The sink is one variable of the diagnostics module, so setting it once serves every test here.
setDiagnosticsSink((entry) => log.push(entry));
afterEach(() => void log.splice(0));

/**
 * The cast lets the work return what the contract's types forbid, such as `{ echo: 1 }`; the
 * output schema still meets it at run time.
 */
const ping = (work: (input: { text: string }) => unknown) => ({
  ping: wrapCommand("ping", work as () => { echo: string }),
});
const throwing = (error: unknown) =>
  ping(() => {
    throw error;
  });
const failure = (code: string, more = {}) => ({ ok: false, code, ...more });

test("a command gets its checked input and answers its checked output", async () => {
  // The work sees "Lan" and not "  Lan ", because the wrapper hands on the parsed data instead of
  // the raw input.
  const table = wrapCommands({ saveProfile: ({ name }) => (name === "Lan" ? {} : ({ name } as never)) });
  const input = { name: "  Lan ", honorific: null, avatar: null };
  expect(await dispatchCommand(table, "saveProfile", input)).toEqual({ ok: true, data: {} });
});

// "constructor" would be found on the prototype by a plain lookup, and `["ping"]` would turn into
// the key "ping". A `retryAfter` of 0 does not pass the reply's schema, so the whole envelope
// falls back. Of the refused fields only the first is told, and "3 bad" costs the reply its
// `params` but not its code.
test.each([
  ["of an unknown name", ping(() => ({})), "pong", failure("NOT_FOUND")],
  ["of a name that every record has", ping(() => ({})), "constructor", failure("NOT_FOUND")],
  ["whose name is no text", ping(() => ({})), ["ping"], failure("NOT_FOUND")],
  [
    "refused",
    throwing(new CodedError("RATE_LIMITED", undefined, 30)),
    "ping",
    failure("RATE_LIMITED", { retryAfter: 30 }),
  ],
  [
    "refused with a faulty envelope",
    throwing(new CodedError("RATE_LIMITED", undefined, 0)),
    "ping",
    failure("INTERNAL_ERROR"),
  ],
  ["on a stale version", throwing(new StaleRevisionError("v", 1, 2)), "ping", failure("VERSION_STALE")],
  ["while jobs run", throwing(new JobsRunningError(2)), "ping", failure("JOBS_RUNNING", { params: { count: 2 } })],
  [
    "with input that the store refuses",
    throwing(new InvalidInputError(["reading.pages.3", "at"])),
    "ping",
    failure("INVALID_INPUT", { params: { field: "reading.pages.3" } }),
  ],
  ["that names no field", throwing(new InvalidInputError(["3 bad"])), "ping", failure("INVALID_INPUT")],
  ["that the store cannot serve", throwing(new StoreOpenError("/home/lan")), "ping", failure("STORE_FAILED")],
])("a call %s is answered by its code and not logged", async (_, table, name, expected) => {
  expect(await dispatchCommand(table, name, { text: "" })).toEqual(expected);
  // The branch for faults can answer "STORE_FAILED" too, but it reports first; an empty log shows
  // that the error was matched by its class.
  expect(log).toEqual([]);
});

test("a fault is logged by the command's name and told to nobody", async () => {
  const error = new TypeError("Đề của cô Lan");
  const bare = {
    ping: () => {
      throw error;
    },
  };
  // The first error is caught in `wrapCommand`, the second only in `dispatchCommand`, as `bare`
  // has no wrapper; the third table throws nothing and fails the output schema.
  for (const table of [throwing(error), bare, ping(() => ({ echo: 1 }))]) {
    expect(await dispatchCommand(table, "ping", { text: "" })).toEqual(failure("INTERNAL_ERROR"));
  }
  expect(log).toEqual([
    { area: "command", step: "ping", error },
    { area: "command", step: "ping", error },
    { area: "command", step: "ping", code: "OUTPUT_INVALID" },
  ]);
});

test.each([
  ["nothing", undefined, undefined],
  ["an unknown key", { conversationId: null, tin: 1 }, "projectId"],
  ["a fault deep in a list", { actions: ["project_create", "gate_run", 3], id: crypto.randomUUID() }, "actions.2"],
])("refused input names its first bad field: %s", async (_, input, field) => {
  // `undefined` must be tested first, since `in` throws on it.
  const name = input && "actions" in input ? "listProjectActivity" : "listConversations";
  // Work that ran in spite of bad input would throw here and turn the reply into "INTERNAL_ERROR".
  const table = { [name]: wrapCommand(name, () => expect.unreachable()) };
  const params = field && { params: { field } };
  // The path `["actions", 2]` is told as "actions.2"; a fault of the whole input has an empty
  // path, which gives no `params`.
  expect(await dispatchCommand(table, name, input)).toEqual(failure("INVALID_INPUT", params));
});

test("two tables with one command stop the start, and so does a command that the contract does not know", () => {
  const table = ping(() => ({ echo: "" }));
  expect(() => mergeHandlerTables([table, {}, table])).toThrow("command ping is defined by two handler tables");
  expect(() => wrapCommand("pong" as keyof typeof COMMANDS, () => ({}) as never)).toThrow("pong");
});

test.each([
  ["a full disk", { code: "ENOSPC" }],
  ["a damaged database", { errcode: 11 }],
])("%s is a failure of the store, which no restart mends", async (_, facts) => {
  // A plain `Error` matches no class of the store, so the code or errcode on it decides.
  const table = throwing(Object.assign(new Error("x"), facts));
  expect(await dispatchCommand(table, "ping", { text: "" })).toEqual(failure("STORE_FAILED"));
});
