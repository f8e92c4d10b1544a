/**
 * What the development backend answers, by skill. An answer is made from its input alone, so it is the same each time,
 * and it says that it is a demonstration. A skill that has no row here is refused.
 */
import type { z } from "zod";
import { ExamItemsInput, ExamVerifyInput } from "#core/exam/skills.ts";
import { TeachBriefInput } from "#core/teach/brief-skill.ts";
import {
  DeckEditInput,
  DeckOutlineInput,
  DeckSlideInput,
  Kieu2EditInput,
  Kieu2OutlineInput,
  Kieu2SlideInput,
} from "#core/teach/deck-skills.ts";
import { LessonBodyInput, LessonReviewInput } from "#core/teach/lesson-skills.ts";
import { SlideKnowledgeInput, SlidePracticeInput } from "#core/teach/slide-skills.ts";
import { SlideThemeInput } from "#core/teach/theme-skill.ts";
import { createReplyReader } from "#main/ai/skills/assistant/reply-reader.ts";
import type { Target } from "../twists.ts";
import { chatText } from "./assistant/answer.ts";
import { teachBrief } from "./brief.ts";
import { deck2Edit, deck2Outline, deck2Slide, deckEdit, deckOutline, deckSlide } from "./deck/skills.ts";
import { examItems, examVerify } from "./exam.ts";
import { lessonBody, lessonReview } from "./lesson.ts";
import { slideKnowledge, slidePractice, slideTheme } from "./slide-parts.ts";

type Answer<Input = unknown> = { input: z.ZodType<Input>; write(input: Input): unknown };

const answer = <Input>(input: z.ZodType<Input>, write: (input: Input) => unknown): Answer<Input> => ({ input, write });

export const ANSWERS: Partial<Record<Target, Answer>> = {
  "k12.exam.items": answer(ExamItemsInput, examItems),
  "k12.exam.verify": answer(ExamVerifyInput, examVerify),
  "k12.lesson.body": answer(LessonBodyInput, lessonBody),
  "k12.lesson.review": answer(LessonReviewInput, lessonReview),
  "k12.slide.knowledge": answer(SlideKnowledgeInput, slideKnowledge),
  "k12.slide.practice": answer(SlidePracticeInput, slidePractice),
  "k12.slide.theme": answer(SlideThemeInput, slideTheme),
  "k12.deck.outline": answer(DeckOutlineInput, deckOutline),
  "k12.deck.slide": answer(DeckSlideInput, deckSlide),
  "k12.deck.edit": answer(DeckEditInput, deckEdit),
  "k12.deck2.outline": answer(Kieu2OutlineInput, deck2Outline),
  "k12.deck2.slide": answer(Kieu2SlideInput, deck2Slide),
  "k12.deck2.edit": answer(Kieu2EditInput, deck2Edit),
  "k12.teach.brief": answer(TeachBriefInput, teachBrief),
};

/** The assistant's answer is a text, as a model would write it; the reader makes the events of the stream from it. */
export const CHAT_ANSWER = { write: chatText, reader: createReplyReader };
