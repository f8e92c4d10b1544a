/**
 * What the interface may ask of the main process about slide decks: `DECK_COMMANDS` edit, show and approve them,
 * `DECK_TEMPLATE_COMMANDS` keep PowerPoint templates for them, `DECK_JOB_COMMANDS` generate them, and
 * `DECK_EDIT_COMMANDS` have the assistant change them.
 */
import { z } from "zod";
import { editFields, versionFields } from "../artifact/commands.ts";
import { Figure } from "../artifact/figure.ts";
import { type CommandEntry, EmptyRecord } from "../base/command.ts";
import { ScreenRoute } from "../base/screen-route.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Count, Hex8, JobId, PositiveInt, Uuid } from "../base/values.ts";
import { DeckLook } from "./deck-look.ts";
import { MAX_SLIDES, SlidePosition } from "./deck-model.ts";
import { DeckTemplateRow } from "./deck-template.ts";
import { DECK_ACK_KEY } from "./gates.ts";
import { DeckSetup } from "./setup.ts";
import { Slide } from "./slide.ts";
import { DeckView } from "./view.ts";

/** The slide, counted from 0, whose script a page leaves out because it ran away; or all of them. */
const StillSlides = Count.or(z.literal("all"));
export type StillSlides = z.infer<typeof StillSlides>;

/** An edit of an approved version is stored as a new draft, which the answer then shows. */
export const DECK_COMMANDS = {
  /** Without `versionId`, the newest version. */
  getDeck: {
    input: z.strictObject({ artifactId: Uuid, versionId: Uuid.optional() }),
    output: DeckView,
  },
  saveDeckSetup: {
    input: z.strictObject({ ...editFields, setup: DeckSetup }),
    output: DeckView,
  },
  saveDeckSlide: {
    input: z.strictObject({ ...editFields, index: SlidePosition, slide: Slide }),
    output: DeckView,
  },
  /** Replaces the look and all slides at once. */
  saveDeckBody: {
    input: z.strictObject({ ...editFields, giaoDien: DeckLook.nullable(), slides: z.array(Slide).max(MAX_SLIDES) }),
    output: DeckView,
  },
  /** Counts while what was judged keeps the fingerprint. */
  ackDeckWarning: {
    input: z.strictObject({ ...versionFields, key: z.string().regex(DECK_ACK_KEY), fingerprint: Hex8 }),
    output: DeckView,
  },
  approveDeck: {
    input: z.strictObject(editFields),
    output: DeckView,
  },
  /** The address at which the main process serves the deck's page. */
  deckFrameUrl: {
    input: z.strictObject({
      ...versionFields,
      /** For editing, or for showing. */
      mode: z.enum(["sua", "chieu"]),
      /** The slide to open on, counted from 0. */
      start: z
        .int()
        .min(0)
        .max(MAX_SLIDES - 1),
      /** Show the waiting proposal instead of the version's own look and slides. */
      deXuat: z.boolean(),
      still: StillSlides.optional(),
    }),
    output: z.strictObject({ url: Utf16Text(1, 200) }),
  },
} satisfies Record<string, CommandEntry>;

export const DECK_TEMPLATE_COMMANDS = {
  /** `last` is the template chosen last, while it is listed. */
  listDeckTemplates: {
    input: EmptyRecord,
    output: z.strictObject({ items: z.array(DeckTemplateRow).max(200), last: Uuid.nullable() }),
  },
  /** `id` is null when the teacher closed the file dialog. */
  uploadDeckTemplate: {
    input: EmptyRecord,
    output: z.strictObject({ id: Uuid.nullable() }),
  },
  removeDeckTemplate: {
    input: z.strictObject({ id: Uuid }),
    output: z.strictObject({ removed: z.boolean() }),
  },
} satisfies Record<string, CommandEntry>;

export const DECK_JOB_COMMANDS = {
  startDeckJob: {
    input: z.strictObject({
      ...editFields,
      /** Write the deck anew, into a new version. */
      regenerate: z.boolean(),
      /** Go on from what the last job received. */
      retry: z.boolean().optional(),
    }),
    output: z.strictObject({ jobId: JobId }),
  },
} satisfies Record<string, CommandEntry>;

/** The slide that is open on the screen when the teacher asks for a change. */
export const DeckEditTarget = z.strictObject({ ...editFields, viTri: SlidePosition });
export type DeckEditTarget = z.infer<typeof DeckEditTarget>;

export const DECK_EDIT_TEXT_MAX = 2000;

export const DECK_EDIT_COMMANDS = {
  /** Answers at once; the assistant's reply and its proposal follow as the stream events of `callId`. */
  editDeck: {
    input: z.strictObject({
      /** Null: a new conversation. */
      conversationId: PositiveInt.nullable(),
      projectId: Uuid,
      text: TrimmedText(DECK_EDIT_TEXT_MAX),
      deck: DeckEditTarget,
      /** A figure from an answer of the assistant, to place in the slide. */
      hinh: Figure.optional(),
      /** Where the conversation is opened again. */
      route: ScreenRoute.optional(),
    }),
    output: z.strictObject({ conversationId: PositiveInt, callId: JobId }),
  },
  /** Writes the waiting proposal `deXuat` into its deck, or drops it. */
  applyDeckEdit: {
    input: z.strictObject({ deXuat: Uuid, giu: z.boolean() }),
    output: DeckView,
  },
} satisfies Record<string, CommandEntry>;
