/**
 * The skills that run on a local AI tool, and the edition of each that a contract generation gets. The backend service
 * has its own prompts: on that route the registry is not asked.
 */
import { createHash } from "node:crypto";
import { contractGeneration, firstContractGeneration } from "#core/ai/backend.ts";
import { assistantChatSkill } from "./assistant/skill.ts";
import { teachBriefSkill } from "./brief.ts";
import {
  deck2EditSkill,
  deck2OutlineSkill,
  deck2SlideSkill,
  deckEditSkill,
  deckOutlineSkill,
  deckSlideSkill,
} from "./deck/skills.ts";
import { examItemsSkill, examVerifySkill } from "./exam.ts";
import { lessonBodySkill, lessonReviewSkill } from "./lesson.ts";
import { promptText } from "./prompts.ts";
import type { SkillEdition, SkillSpec } from "./skill-spec.ts";
import { slideKnowledgeSkill, slidePracticeSkill } from "./slide-parts.ts";
import { slideThemeSkill } from "./theme.ts";

export const SkillRegistry: readonly SkillSpec[] = [
  assistantChatSkill,
  examItemsSkill,
  examVerifySkill,
  lessonBodySkill,
  lessonReviewSkill,
  slideKnowledgeSkill,
  slidePracticeSkill,
  slideThemeSkill,
  deckOutlineSkill,
  deckSlideSkill,
  deckEditSkill,
  teachBriefSkill,
  deck2OutlineSkill,
  deck2SlideSkill,
  deck2EditSkill,
];

/** The latest edition that is not later than `generation`; of two equally late ones, the first listed. */
function chooseEdition(spec: SkillSpec, generation: number): SkillEdition {
  let latest: SkillEdition | undefined;
  for (const edition of spec.editions ?? []) {
    if (edition.fromGeneration <= generation && edition.fromGeneration > (latest?.fromGeneration ?? 0))
      latest = edition;
  }
  const { promptFile, outputContract, checkOutput = spec.checkOutput } = latest ?? spec;
  return { fromGeneration: latest?.fromGeneration ?? firstContractGeneration, promptFile, outputContract, checkOutput };
}

/** Everything that one local call needs; nothing for a skill that cannot run locally. */
export function lookupSkill(skillId: string, generation: number = contractGeneration) {
  const spec = SkillRegistry.find((skill) => skill.skillId === skillId);
  if (!spec) return undefined;
  const { promptFile, outputContract, checkOutput } = chooseEdition(spec, generation);
  const prompt = promptText(promptFile);
  const promptVersion = createHash("sha256").update(prompt).digest("hex");
  return { spec, prompt, promptVersion, outputContract, checkOutput };
}
export type SkillLookup = NonNullable<ReturnType<typeof lookupSkill>>;

/** The version under which the answers of a local tool are cached. */
export const localPromptVersion = (skillId: string) => lookupSkill(skillId)?.promptVersion;
