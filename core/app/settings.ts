/** The user's settings, read and saved by the interface, kept by the main process. */
import { z } from "zod";
import { AiSource } from "../ai/source.ts";
import { Uuid } from "../base/values.ts";

export const SettingsView = z.strictObject({
  assistantPanelOpen: z.boolean(),
  /** Each message to the assistant carries what the open screen shows. */
  assistantAutoContext: z.boolean(),
  /** Null: conversations are kept without limit. */
  chatRetentionDays: z.literal([30, 90]).nullable(),
  aiSource: AiSource,
  /** The uploaded deck template chosen last; none: the AI makes a new look for a deck. */
  deckTemplateLast: Uuid.nullish(),
});
export type SettingsView = z.infer<typeof SettingsView>;
