/** How hard a tool on this machine is asked to think: enough for the work, and no longer than the teacher will wait. */
import type { CatalogueSkillId } from "#core/ai/skills.ts";
import { ASSISTANT_SKILL_ID } from "#core/assistant/input.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import { SkillGuides } from "../skills/assistant/guides.ts";

export type Effort = "low" | "medium" | "high";

/** What stands in neither table takes "medium". */
const SKILL_EFFORTS = new Map<string, Effort>([
  ["k12.exam.items", "low"],
  ["k12.lesson.body", "low"],
  ["k12.deck.outline", "low"],
  ["k12.deck.slide", "low"],
  ["k12.deck.edit", "low"],
  ["k12.deck2.outline", "low"],
  ["k12.deck2.slide", "low"],
  ["k12.deck2.edit", "low"],
  ["k12.slide.theme", "low"],
  ["k12.teach.brief", "low"],
  ["k12.slide.knowledge", "high"],
  ["k12.slide.practice", "high"],
] satisfies [CatalogueSkillId, Effort][]);

/** A kind of answer that has a guide has its effort there. */
const MODE_EFFORTS: Partial<Record<AssistantMode, Effort>> = { tro_chuyen: "low", nghien_cuu: "high" };

export const effortFor = (skillId: string, mode: AssistantMode = "tro_chuyen"): Effort =>
  (skillId === ASSISTANT_SKILL_ID ? (SkillGuides[mode]?.effort ?? MODE_EFFORTS[mode]) : SKILL_EFFORTS.get(skillId)) ??
  "medium";
