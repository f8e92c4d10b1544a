/** Updates of the application: the main process finds, downloads and installs them when the interface asks for it. */
import { z } from "zod";
import { type CommandEntry, EmptyRecord } from "../base/command.ts";
import { Utf16Text } from "../base/utf16-text.ts";

export const UPDATE_STATUSES = [
  "idle",
  "checking",
  "current",
  "available",
  "downloading",
  "downloaded",
  "error",
] as const;
export const UpdateStatus = z.enum(UPDATE_STATUSES);
export type UpdateStatus = z.infer<typeof UpdateStatus>;

/** "start": the release was installed but could not start, and the version before it runs. */
export const UPDATE_FAILURES = ["check", "download", "install", "start"] as const;
export const UpdateFailure = z.enum(UPDATE_FAILURES);
export type UpdateFailure = z.infer<typeof UpdateFailure>;

export const UPDATE_VERSION_PATTERN = /^\d{1,4}\.\d{1,4}\.\d{1,4}(?:-[0-9A-Za-z.]{1,20})?$/;

export const UpdateState = z.strictObject({
  appVersion: Utf16Text(1, 40),
  /** False where the application runs from its source: it has no updater then. */
  enabled: z.boolean(),
  status: UpdateStatus,
  /** The version offered, being downloaded or ready to install. */
  version: z.string().regex(UPDATE_VERSION_PATTERN).nullable(),
  /** Of the download. */
  percent: z.number().min(0).max(100).nullable(),
  /** What failed, with the status "error". */
  failure: UpdateFailure.nullable(),
});
export type UpdateState = z.infer<typeof UpdateState>;

/** The three actions answer at once; how they go on is told by the state. */
export const UPDATE_COMMANDS = {
  getUpdateState: { input: EmptyRecord, output: UpdateState },
  checkForUpdate: { input: EmptyRecord, output: EmptyRecord },
  downloadUpdate: { input: EmptyRecord, output: EmptyRecord },
  installUpdate: { input: EmptyRecord, output: EmptyRecord },
} satisfies Record<string, CommandEntry>;
