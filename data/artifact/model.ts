/** What a version of an artifact holds, checked on its way into the store. */
import { z } from "zod";
import { type ArtifactKind, StandardsStamp } from "#core/artifact/record.ts";
import { hasControlChars } from "#core/base/plain-text.ts";
import { ExamModel } from "#core/exam/model.ts";
import { DeckModel } from "#core/teach/deck-model.ts";
import { LessonModel } from "#core/teach/lesson-model.ts";
import { checkFields, parseField } from "../base/input.ts";

export type ArtifactModels = { exam: ExamModel; lesson: LessonModel; deck: DeckModel };

const MODEL_SCHEMAS: Record<ArtifactKind, z.ZodType> = { exam: ExamModel, lesson: LessonModel, deck: DeckModel };

/** The curriculum packages that a version was made with. */
export const StandardsStamps = z.array(StandardsStamp).max(20);

/** The JSON of a model as its schema reads it: defaults filled in, older formats brought up to date. */
export function writeModel(kind: ArtifactKind, model: unknown) {
  const checked = parseField(MODEL_SCHEMAS[kind], model, "model");
  checkFields({ model: !hasControlChars(checked) });
  return JSON.stringify(checked);
}

export const writeStandards = (standards: unknown) =>
  JSON.stringify(parseField(StandardsStamps, standards, "standards"));
