/** The AI skills that the desktop and the backend service both know by id. */
import { z } from "zod";
import type { Level } from "../base/vocabularies.ts";

/** The class of model a call runs at. */
export const ModelTier = z.enum(["fast", "standard", "strong"]);
export type ModelTier = z.infer<typeof ModelTier>;

/**
 * All three are required here, so a finished entry answers each of them; `skillEntry` takes them
 * as optional and fills the gaps with false.
 */
type SkillFlags = { essential: boolean; readsImage: boolean; expensive: boolean };

/**
 * Without a type argument the id is any string, which is what `findSkill` returns; the entries of
 * the catalogue each carry their own literal id.
 */
export type SkillCatalogueEntry<Id extends string = string> = SkillFlags & {
  skillId: Id;
  /** The kind of project that the skill serves. */
  level: Level | "common";
  /**
   * A step of `CostEstimateRequest` must name its tier itself; that schema does not fall back to
   * this value.
   */
  defaultTier: ModelTier;
  /** Null: no cap. */
  maxOutputTokens: number | null;
};

/**
 * The flags are spread last, so a given one replaces its default: `{ readsImage: true }` leaves
 * `essential` and `expensive` false. `Id` keeps the literal type of the id in the result.
 */
export const skillEntry = <const Id extends string>(
  skillId: Id,
  level: Level | "common",
  defaultTier: ModelTier,
  maxOutputTokens: number | null,
  flags: Partial<SkillFlags> = {},
): SkillCatalogueEntry<Id> => ({
  skillId,
  level,
  defaultTier,
  maxOutputTokens,
  essential: false,
  readsImage: false,
  expensive: false,
  ...flags,
});

/**
 * Left without a type annotation on purpose of typing: `SkillCatalogueEntry[]` would widen the ids
 * to string and `CatalogueSkillId` with them. Ids must stay unique, since `findSkill` stops at the
 * first match. The course and program skills have no cap on output tokens.
 */
export const SKILL_CATALOGUE = [
  skillEntry("doc.ocr", "common", "fast", 4096, { essential: true, readsImage: true }),
  skillEntry("doc.analyze", "common", "standard", 2000),
  skillEntry("latex.fix", "common", "standard", 16000, { essential: true }),
  skillEntry("figure.repair", "common", "strong", 2200),
  skillEntry("figure.visual-qa", "common", "standard", 1500, { readsImage: true }),
  skillEntry("k12.exam.items", "k12", "standard", 12000),
  skillEntry("k12.exam.verify", "k12", "standard", 12000),
  skillEntry("k12.lesson.body", "k12", "standard", 12000),
  skillEntry("k12.lesson.review", "k12", "standard", 1500),
  skillEntry("k12.slide.knowledge", "k12", "strong", 24000, { expensive: true }),
  skillEntry("k12.slide.practice", "k12", "strong", 18000, { expensive: true }),
  skillEntry("k12.slide.complete", "k12", "standard", 14000),
  skillEntry("k12.slide.theme", "k12", "fast", 1200),
  skillEntry("k12.deck.outline", "k12", "strong", 8000),
  skillEntry("k12.deck.slide", "k12", "strong", 16000),
  skillEntry("k12.deck.edit", "k12", "strong", 16000),
  skillEntry("k12.deck2.outline", "k12", "strong", 10000),
  skillEntry("k12.deck2.slide", "k12", "strong", 16000),
  skillEntry("k12.deck2.edit", "k12", "strong", 16000),
  skillEntry("k12.teach.brief", "k12", "standard", 1500),
  skillEntry("uni.clo", "course", "standard", null),
  skillEntry("uni.weeks", "course", "standard", null),
  skillEntry("uni.lesson", "course", "standard", null),
  skillEntry("uni.slide-spec", "course", "standard", null),
  skillEntry("uni.syllabus-section", "course", "standard", null),
  skillEntry("uni.exam", "course", "standard", null),
  skillEntry("uni.brief", "course", "standard", null),
  skillEntry("program.suggest", "program", "standard", null),
  skillEntry("assistant.chat", "common", "standard", 8000),
];

/**
 * The union of the literal ids above; a new entry extends it by itself.
 */
export type CatalogueSkillId = (typeof SKILL_CATALOGUE)[number]["skillId"];

/**
 * In catalogue order. `CostEstimateRequest` refuses a step whose id is not in this list.
 */
export const SKILL_IDS = SKILL_CATALOGUE.map((entry) => entry.skillId);

/**
 * Takes any string and compares it exactly; an unknown id gives undefined, which the caller must
 * handle.
 */
export const findSkill = (skillId: string): SkillCatalogueEntry | undefined =>
  SKILL_CATALOGUE.find((entry) => entry.skillId === skillId);
