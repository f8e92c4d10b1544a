/**
 * The diagnostics log: a file of JSON lines about failures that nobody else reports. A line holds a few short fields,
 * each forced into a narrow pattern, and never a message, a stack, an input or a text of the teacher.
 */
import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { dirname, format, parse } from "node:path";

export interface DiagEntry {
  /** The part of the system, such as "command" or "startup". */
  area: string;
  /** The step within the area; of "command", the command's name. */
  step: string;
  jobId?: string;
  skillId?: string;
  /** Recorded instead of the error's own code. */
  code?: string;
  error?: unknown;
}

const ID = /^[A-Za-z0-9][A-Za-z0-9._:-]{0,79}$/;
const ERROR_NAME = /^[A-Za-z_$][A-Za-z0-9_$]{0,63}$/;
const CODE = /^[A-Z][A-Z0-9_]{1,40}$/;

const matching = (pattern: RegExp, value: unknown) =>
  typeof value === "string" && pattern.test(value) ? value : undefined;

function nameOf(error: unknown) {
  if (error === undefined) return undefined;
  return error instanceof Error ? (matching(ERROR_NAME, error.name) ?? "Error") : typeof error;
}

export function DiagnosticsLog(options: {
  file: string;
  appVersion: string;
  /** As the system reports it. */
  platform: string;
  now: () => Date;
  maxBytes?: number;
}) {
  const { file, appVersion, platform, now, maxBytes = 1_000_000 } = options;
  const { dir, name, ext } = parse(file);
  const rotated = format({ dir, name: `${name}.1`, ext });

  const lineOf = ({ area, step, jobId, skillId, code, error }: DiagEntry) =>
    `${JSON.stringify({
      at: now().toISOString(),
      area: matching(ID, area) ?? "unknown",
      step: matching(ID, step) ?? "unknown",
      jobId: matching(ID, jobId),
      skillId: matching(ID, skillId),
      errorName: nameOf(error),
      code: matching(CODE, code) ?? matching(CODE, (error as { code?: unknown } | null | undefined)?.code),
      app: appVersion,
      os: platform,
    })}\n`;

  return {
    record(entry: DiagEntry) {
      try {
        const line = lineOf(entry);
        mkdirSync(dirname(file), { recursive: true });
        if (rotateLogIfNeeded(file, rotated, Buffer.byteLength(line), maxBytes)) appendFileSync(file, line);
      } catch {
        // A full disk or a missing permission loses the entry; a log must not be a failure of its own.
      }
    },
  };
}
export type DiagnosticsLog = ReturnType<typeof DiagnosticsLog>;

/** Makes room for a line, and tells whether it may be appended: not once a log that cannot be renamed is twice too big. */
function rotateLogIfNeeded(file: string, rotated: string, lineBytes: number, maxBytes: number) {
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
  if (size === 0 || size + lineBytes <= maxBytes) return true;
  try {
    renameSync(file, rotated);
    return true;
  } catch {
    return size <= 2 * maxBytes;
  }
}

let sink: ((entry: DiagEntry) => void) | undefined;

/** Where `reportDiagnostic` writes to, for the whole process. */
export function setDiagnosticsSink(record: typeof sink) {
  sink = record;
}

/** For code that has no core at hand. */
export function reportDiagnostic(entry: DiagEntry) {
  try {
    sink?.(entry);
  } catch {
    // As above.
  }
}

/** How services log: only while the store is open, so that a sign-out leaves nothing behind. */
export function recordDiag(core: { store: { isOpen(): boolean }; diag: DiagnosticsLog }, entry: DiagEntry) {
  let open = true;
  try {
    open = core.store.isOpen();
  } catch {
    // Unknown: then rather a line too many.
  }
  if (open) core.diag.record(entry);
}

/** Tells on the console that something failed: in fixed words and by the error's name, never by its message. */
export const reportOnConsole = (what: string, error: unknown, ...where: string[]) =>
  console.error(`[Lessora] ${what}:`, ...where, error instanceof Error ? nameOf(error) : "Error");
