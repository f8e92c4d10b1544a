/**
 * The main process's side of every command: each has a handler in a table, gets only input that passed its schema, and
 * ends in a `CommandReply`, whatever happens. No error crosses to the interface, only codes that it can word.
 */
import type { z } from "zod";
import { CodedError } from "#core/base/coded-error.ts";
import { type CommandReply, ErrorParams, ErrorReply, type IpcErrorCode } from "#core/base/errors.ts";
import { type COMMANDS, type CommandName, findCommand } from "#core/commands.ts";
import { diskFailure } from "#data/base/disk-failure.ts";
import {
  ArtifactNotFoundError,
  InvalidInputError,
  JobsRunningError,
  ProjectAiOffError,
  ProjectArchivedError,
  ProjectNotFoundError,
  StaleRevisionError,
  StoreError,
  VersionApprovedError,
  VersionNotFoundError,
} from "#data/base/errors.ts";
import { reportDiagnostic } from "./diagnostics.ts";

/** Takes what the interface sent, unchecked. */
type CommandHandler = (input: unknown) => Promise<CommandReply>;
export type HandlerTable = Record<string, CommandHandler>;

type Schemas<Name extends CommandName> = (typeof COMMANDS)[Name];
type Answer<Name extends CommandName> = z.input<Schemas<Name>["output"]>;
/** Does the work of one command: throws a `CodedError` to refuse it. */
type Work<Name extends CommandName> = (input: z.output<Schemas<Name>["input"]>) => Answer<Name> | Promise<Answer<Name>>;

/** An envelope that would break the contract becomes "INTERNAL_ERROR". */
export function errorReply(code: IpcErrorCode, params?: ErrorParams, retryAfter?: number): ErrorReply {
  const reply = ErrorReply.safeParse({
    ok: false,
    code,
    ...(params !== undefined && { params }),
    ...(retryAfter !== undefined && { retryAfter }),
  });
  return reply.data ?? { ok: false, code: "INTERNAL_ERROR" };
}

/** Nothing for a path that the interface could not be told. */
export function fieldParams(field: string | undefined): { params?: ErrorParams } {
  const params = ErrorParams.safeParse({ field });
  return field !== undefined && params.success ? { params: params.data } : {};
}

/** The first that fits holds. */
const STORE_ERRORS = [
  [ProjectNotFoundError, "PROJECT_NOT_FOUND"],
  [ProjectArchivedError, "PROJECT_ARCHIVED"],
  [ProjectAiOffError, "PROJECT_AI_OFF"],
  [JobsRunningError, "JOBS_RUNNING"],
  [InvalidInputError, "INVALID_INPUT"],
  [ArtifactNotFoundError, "ARTIFACT_NOT_FOUND"],
  [VersionNotFoundError, "VERSION_NOT_FOUND"],
  [VersionApprovedError, "VERSION_APPROVED"],
  [StaleRevisionError, "VERSION_STALE"],
  [StoreError, "STORE_FAILED"],
] as const;

/** What the interface is told of a refusal of the store; nothing for any other error. */
function storeErrorCode(error: unknown) {
  const known = STORE_ERRORS.find(([type]) => error instanceof type);
  if (!known) return undefined;
  if (error instanceof JobsRunningError) return { code: known[1], params: { count: error.activeJobs } };
  if (error instanceof InvalidInputError) return { code: known[1], ...fieldParams(error.fields[0]) };
  return { code: known[1] };
}

/** Fails at once for a name that the contract does not have, so that a faulty table stops the start. */
export function wrapCommand<Name extends CommandName>(name: Name, work: Work<Name>): CommandHandler {
  const schemas = findCommand(name);
  if (!schemas) throw new Error(`command ${name} is not in the contract`);
  return async (input) => {
    const checked = schemas.input.safeParse(input);
    if (!checked.success)
      return errorReply("INVALID_INPUT", fieldParams(checked.error.issues[0]?.path.join(".")).params);
    let answer: unknown;
    try {
      answer = await work(checked.data as z.output<Schemas<Name>["input"]>);
    } catch (error) {
      if (error instanceof CodedError) return errorReply(error.code, error.params, error.retryAfter);
      const refusal = storeErrorCode(error);
      if (refusal) return errorReply(refusal.code, refusal.params);
      reportDiagnostic({ area: "command", step: name, error });
      return errorReply(diskFailure(error) ? "STORE_FAILED" : "INTERNAL_ERROR");
    }
    const output = schemas.output.safeParse(answer);
    if (output.success) return { ok: true, data: output.data };
    reportDiagnostic({ area: "command", step: name, code: "OUTPUT_INVALID" });
    return errorReply("INTERNAL_ERROR");
  };
}

/** A table of commands from what each of them does. */
export const wrapCommands = <Name extends CommandName>(works: { [N in Name]: Work<N> }) =>
  Object.fromEntries((Object.keys(works) as Name[]).map((name) => [name, wrapCommand(name, works[name])])) as Record<
    Name,
    CommandHandler
  >;

/** Answers what the interface sent as a command's name and input. */
export async function dispatchCommand(table: HandlerTable, name: unknown, input: unknown): Promise<CommandReply> {
  const handler = typeof name === "string" && Object.hasOwn(table, name) ? table[name] : undefined;
  if (typeof handler !== "function") return errorReply("NOT_FOUND");
  try {
    return await handler(input);
  } catch (error) {
    reportDiagnostic({ area: "command", step: String(name), error });
    return errorReply("INTERNAL_ERROR");
  }
}

/** All tables as one. A name that two of them define stops the start. */
export function mergeHandlerTables(tables: readonly HandlerTable[]) {
  const merged: HandlerTable = {};
  for (const [name, handler] of tables.flatMap((table) => Object.entries(table))) {
    if (Object.hasOwn(merged, name)) throw new Error(`command ${name} is defined by two handler tables`);
    merged[name] = handler;
  }
  return merged;
}
