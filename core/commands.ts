/**
 * Everything that the interface may ask of the main process. Both sides check each input and each output against this
 * table; handlers get the checked input, with its texts trimmed.
 */
import type { z } from "zod";
import { BASE_COMMANDS } from "./app/commands.ts";
import { DISPLAY_REPORT_COMMANDS } from "./app/display-report.ts";
import { UPDATE_COMMANDS } from "./app/update.ts";
import { CONVERSATION_COMMANDS } from "./assistant/commands.ts";
import { PROJECT_SPACE_COMMANDS } from "./assistant/project-space.ts";
import { RESEARCH_COMMANDS } from "./assistant/research.ts";
import type { CommandEntry } from "./base/command.ts";
import { DOCUMENT_COMMANDS } from "./documents/commands.ts";
import { PAGE_IMAGE_COMMANDS } from "./documents/page-image.ts";
import { RETRIEVAL_COMMANDS } from "./documents/retrieval-commands.ts";
import { EXAM_COMMANDS, EXAM_EXPORT_COMMANDS, EXAM_JOB_COMMANDS } from "./exam/commands.ts";
import { BUNDLE_COMMANDS, TEACH_COMMANDS, TEACH_EXPORT_COMMANDS, TEACH_JOB_COMMANDS } from "./teach/commands.ts";
import { DECK_COMMANDS, DECK_EDIT_COMMANDS, DECK_JOB_COMMANDS, DECK_TEMPLATE_COMMANDS } from "./teach/deck-commands.ts";

export const COMMANDS = {
  ...BASE_COMMANDS,
  ...CONVERSATION_COMMANDS,
  ...EXAM_COMMANDS,
  ...EXAM_JOB_COMMANDS,
  ...EXAM_EXPORT_COMMANDS,
  ...TEACH_COMMANDS,
  ...TEACH_JOB_COMMANDS,
  ...DECK_COMMANDS,
  ...DECK_TEMPLATE_COMMANDS,
  ...DECK_JOB_COMMANDS,
  ...DECK_EDIT_COMMANDS,
  ...TEACH_EXPORT_COMMANDS,
  ...BUNDLE_COMMANDS,
  ...DOCUMENT_COMMANDS,
  ...RESEARCH_COMMANDS,
  ...PROJECT_SPACE_COMMANDS,
  ...RETRIEVAL_COMMANDS,
  ...PAGE_IMAGE_COMMANDS,
  ...UPDATE_COMMANDS,
  ...DISPLAY_REPORT_COMMANDS,
};

export type CommandName = keyof typeof COMMANDS;

/** What a caller may pass. */
export type CommandInput<Name extends CommandName> = z.input<(typeof COMMANDS)[Name]["input"]>;
export type CommandOutput<Name extends CommandName> = z.output<(typeof COMMANDS)[Name]["output"]>;

/** The entry of a name that came from outside, if there is one. */
export const findCommand = (name: string): CommandEntry | undefined =>
  Object.hasOwn(COMMANDS, name) ? COMMANDS[name as CommandName] : undefined;
