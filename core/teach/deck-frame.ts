/** What a running deck page posts to the window that embeds it. The window ignores anything that fails the record. */
import { z } from "zod";
import { Utf16Text } from "../base/utf16-text.ts";
import { Count } from "../base/values.ts";
import { SlideId } from "./slide.ts";

/** The longest markup of a text that is edited in place. */
export const INLINE_TEXT_MAX = 4000;

const SlideText = { id: SlideId, t: Count, html: Utf16Text(0, INLINE_TEXT_MAX) };

/** Slides and the text elements of a slide are counted from 0. */
export const DeckFrameMessage = z.discriminatedUnion("lx", [
  /** Slide `n` is shown now. */
  z.strictObject({ lx: z.literal("slide"), n: Count }),
  /** The teacher changed the text element `t` of a slide in place. */
  z.strictObject({ lx: z.literal("text"), ...SlideText }),
  /** The text element `t` reads so now, while it is still being edited. */
  z.strictObject({ lx: z.literal("dang-go"), ...SlideText }),
  /** The presenter asked to leave the show at slide `n`. */
  z.strictObject({ lx: z.literal("exit"), n: Count }),
  /** A script failed, on the slide `id` or on none that can be named. */
  z.strictObject({ lx: z.literal("error"), id: SlideId.or(z.literal("*")), message: Utf16Text(0, 200) }),
  /** Editing a text in place began or ended. */
  z.strictObject({ lx: z.literal("dang-sua"), on: z.boolean() }),
  /** Answers the host's question: the page is painted, and has taken every message before that one. */
  z.strictObject({ lx: z.literal("san-sang") }),
  /** A changed text was longer than `INLINE_TEXT_MAX` and was taken back. */
  z.strictObject({ lx: z.literal("qua-dai"), id: SlideId }),
]);
export type DeckFrameMessage = z.infer<typeof DeckFrameMessage>;
