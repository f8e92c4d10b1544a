/** The settings of this machine: a JSON file beside the store, so that they survive a sign-out. */
import { mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";
import { z } from "zod";
import { SettingsView } from "#core/app/settings.ts";
import { Timestamp, Uuid } from "#core/base/values.ts";
import { writeFileAtomic } from "../base/disk.ts";
import { InvalidInputError } from "../base/errors.ts";
import { readJson } from "../base/json-column.ts";

/** The first six are kept for the releases that know them; nothing here depends on them. */
export const MachineSettings = z.strictObject({
  theme: z.enum(["light", "dark", "system"]),
  autoRunThreshold: z
    .string()
    .regex(/^\d{1,14}(\.\d{1,6})?$/)
    .nullable(),
  osNotifications: z.boolean(),
  lastBackupAt: Timestamp.nullable(),
  backupReminderHiddenUntil: Timestamp.nullable(),
  storeDir: z.string().min(1).nullable(),
  ...SettingsView.shape,
  deckTemplateLast: Uuid.nullable(),
});
export type MachineSettings = z.infer<typeof MachineSettings>;

const DEFAULTS: MachineSettings = {
  theme: "system",
  autoRunThreshold: null,
  osNotifications: true,
  lastBackupAt: null,
  backupReminderHiddenUntil: null,
  storeDir: null,
  assistantPanelOpen: true,
  assistantAutoContext: true,
  chatRetentionDays: 90,
  aiSource: "server",
  deckTemplateLast: null,
};

/** Never fails: what the file does not tell, or tells wrongly, has its default. */
export const readMachineSettings = (path: string) => load(path).settings;

/**
 * False when the file exists but does not tell how long the teacher wants chats kept, because it cannot be read or is
 * damaged there: then no chat may be deleted for its age.
 */
export const isChatRetentionKnown = (path: string) => load(path).chatRetentionKnown;

/** Changes the given settings and returns all of them. */
export function writeMachineSettings(path: string, patch: Partial<MachineSettings>) {
  const { settings, chatRetentionKnown } = load(path);
  const given = Object.entries(patch).filter(([, value]) => value !== undefined);
  const checked = MachineSettings.safeParse({
    ...settings,
    // The default would let the next start delete chats that the unreadable file may have kept.
    ...(!chatRetentionKnown && { chatRetentionDays: null }),
    ...Object.fromEntries(given),
  });
  if (!checked.success) throw new InvalidInputError(badKeys(checked.error));
  mkdirSync(dirname(path), { recursive: true });
  writeFileAtomic(path, `${JSON.stringify(checked.data, null, 2)}\n`);
  return checked.data;
}

function load(path: string) {
  const stored = readObject(path);
  const checked = MachineSettings.partial().safeParse(stored ?? {});
  const bad = checked.success ? [] : badKeys(checked.error);
  const valid = Object.entries(stored ?? {}).filter(([key]) => !bad.includes(key));
  return {
    settings: MachineSettings.parse({ ...DEFAULTS, ...Object.fromEntries(valid) }),
    chatRetentionKnown: stored !== null && !bad.includes("chatRetentionDays"),
  };
}

/** Null when the file exists but holds no readable settings. */
function readObject(path: string) {
  try {
    const json = readFileSync(path, "utf8").replace(/^\uFEFF/, "");
    return readJson(z.record(z.string(), z.unknown()), json, null);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? {} : null;
  }
}

const badKeys = (error: z.ZodError) => [
  ...new Set(
    error.issues.flatMap((issue) => (issue.code === "unrecognized_keys" ? issue.keys : String(issue.path[0]))),
  ),
];
