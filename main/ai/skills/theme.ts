/** The skill that proposes three looks for a slide deck from the teacher's description. */
import { z } from "zod";
import { contrastRatio } from "#core/teach/contrast.ts";
import {
  SLIDE_THEME_HEADER,
  type SlideThemeFrame,
  SlideThemeInput,
  SlideThemeOutput,
} from "#core/teach/theme-skill.ts";
import { beforeLastWord, cutUnits, ifList, ifText, someFields } from "./field-repairs.ts";
import type { SkillSpec } from "./skill-spec.ts";
import { problemList, textGuard } from "./text-guard.ts";
import { machineLine, quoted, turnText } from "./turn-lines.ts";

/**
 * Counted in UTF-16 units, as `length` does, not in visible characters.
 */
const THEME_NAME_MAX = 40;

/** What WCAG asks of large text and graphics, which is what accents colour. */
const ACCENT_CONTRAST_MIN = 3;

/**
 * The description is the teacher's free text, so `quoted` folds it into one line. The number 3
 * stands in the sentence and in the machine line: change both together.
 */
const renderSlideThemeTurn = ({ moTa }: SlideThemeInput) =>
  turnText(
    SLIDE_THEME_HEADER,
    `Mô tả của giáo viên (chỉ là mô tả giao diện): ${quoted(moTa)}`,
    "Đề xuất đúng 3 kiểu khác hẳn nhau.",
    machineLine<SlideThemeFrame>({ n: 3 }),
  );

/**
 * Only the trimmed length decides: a name of 38 units with 5 blanks around it comes back as it
 * was, blanks included. A longer one ends before the word that crosses the limit, or is cut hard
 * at 40 units when `beforeLastWord` finds no such place.
 */
function cutThemeName(name: string) {
  const trimmed = name.trim();
  if (trimmed.length <= THEME_NAME_MAX) return name;
  // One unit more shows whether a word ends exactly at the limit.
  return beforeLastWord(trimmed.slice(0, THEME_NAME_MAX + 1)) ?? cutUnits(trimmed, THEME_NAME_MAX).trim();
}

/**
 * "#1a2b3c" becomes "#1A2B3C". Text of another form, such as "#abc", stays as it is for the
 * contract to judge.
 */
const upperCaseColour = ifText((text) => (/^#[0-9a-f]{6}$/i.test(text) ? text.toUpperCase() : text));

const repairSuggestion = someFields({
  ten: ifText(cutThemeName),
  nhan: upperCaseColour,
  nhanPhu: upperCaseColour,
  nen: upperCaseColour,
});

const repairThemeSuggestions = someFields({ goiY: ifList((suggestions) => suggestions.map(repairSuggestion)) });

/**
 * Both accents are measured against the background of their own suggestion: a ratio of 2.9 is
 * reported, exactly 3 passes. Two suggestions with the same fault yield one entry.
 */
function checkThemeSuggestions(output: SlideThemeOutput) {
  // With the name blanked, suggestions that differ in nothing else give the same JSON text. Three
  // suggestions of which two are alike leave a set of 2, hence "goiY.trung".
  const looks = new Set(output.goiY.map((suggestion) => JSON.stringify({ ...suggestion, ten: "" })));
  return problemList(
    ...textGuard(output),
    ...output.goiY.flatMap(({ nhan, nhanPhu, nen }) => [
      contrastRatio(nhan, nen) < ACCENT_CONTRAST_MIN && "goiY.nhan",
      contrastRatio(nhanPhu, nen) < ACCENT_CONTRAST_MIN && "goiY.nhanPhu",
    ]),
    looks.size < output.goiY.length && "goiY.trung",
  );
}

/**
 * The repairs run before validation, so `checkOutput` sees names already shortened and colours
 * already in upper case.
 */
export const slideThemeSkill: SkillSpec<SlideThemeInput, SlideThemeOutput> = {
  skillId: "k12.slide.theme",
  promptFile: "k12.slide.theme.md",
  inputContract: SlideThemeInput,
  outputContract: z.preprocess(repairThemeSuggestions, SlideThemeOutput),
  renderUserTurn: (input) => ({ text: renderSlideThemeTurn(input) }),
  checkOutput: (_, output) => checkThemeSuggestions(output),
};
