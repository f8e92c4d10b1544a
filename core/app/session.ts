/** What the main process tells the interface about this machine's session, its teacher, the AI usage and the store. */
import { z } from "zod";
import { MonthlyUsage } from "../ai/backend.ts";
import { AiSource } from "../ai/source.ts";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count, MoneyAmount, Timestamp } from "../base/values.ts";

export const PLATFORMS = ["darwin", "win32", "linux"] as const;
export const Platform = z.enum(PLATFORMS);
export type Platform = z.infer<typeof Platform>;

/** How the teacher wishes to be addressed: as a male or as a female teacher. */
export const HONORIFICS = ["thay", "co"] as const;
export const Honorific = z.enum(HONORIFICS);
export type Honorific = z.infer<typeof Honorific>;

export const PROFILE_NAME_MAX = 80;

export const AvatarDataUrl = Utf16Text(0, 400_000).regex(/^data:image\/(jpeg|png);base64,[A-Za-z0-9+/]+=*$/);
export type AvatarDataUrl = z.infer<typeof AvatarDataUrl>;

export const Profile = z.strictObject({
  /** Null: the name of the account is shown. */
  name: Utf16Text(1, PROFILE_NAME_MAX).nullable(),
  honorific: Honorific.nullable(),
  avatar: AvatarDataUrl.nullable(),
});
export type Profile = z.infer<typeof Profile>;

export const Session = z.strictObject({
  aiSource: AiSource,
  /** The backend service can be asked. Without an account, and with it as the source, no AI source is set up. */
  hasAccount: z.boolean(),
  /** This start was given an account, and could not keep it. */
  accountNotKept: z.literal(true).optional(),
  /** The school or organisation of the account. */
  unitName: z.string().min(1).nullable(),
  accountName: z.string().min(1).nullable(),
  accountEmail: z.string().min(1).nullable(),
  /** AI work can reach its source now; always so while a tool on this machine answers. */
  online: z.boolean(),
  offlineSince: Timestamp.nullable(),
  platform: Platform,
  appVersion: z.string().min(1),
  /** The window has the translucent background of its system. */
  glass: z.boolean(),
  fullScreen: z.boolean(),
  profile: Profile.optional(),
});
export type Session = z.infer<typeof Session>;

export const MessageCostRange = z.strictObject({ lower: MoneyAmount.nullable(), upper: MoneyAmount.nullable() });
export type MessageCostRange = z.infer<typeof MessageCostRange>;

export const UsageView = z.strictObject({
  /** The last figures read from the backend; null until some were. */
  usage: MonthlyUsage.nullable(),
  fetchedAt: Timestamp.nullable(),
  /** The last attempt to read newer figures failed. */
  stale: z.boolean(),
  /** What one message to the assistant is likely to cost. */
  perMessage: MessageCostRange.nullable(),
});
export type UsageView = z.infer<typeof UsageView>;

/** What signing out would wipe. */
export const StoreSummary = z.strictObject({
  projects: Count,
  artifacts: Count,
  /** The store keeps none: 0. */
  packages: Count,
  /** Files that differ in content. */
  exportFiles: Count,
  conversations: Count,
  aiOffProjects: Count,
});
export type StoreSummary = z.infer<typeof StoreSummary>;
