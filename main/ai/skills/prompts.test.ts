/** Prompts are prose, which no compiler holds to the contracts and the slide page. These tests do. */
import { REVISION } from "three";
import { expect, test } from "vitest";
import { SUBJECTS } from "#core/base/subjects.ts";
import { EXAM_TYPES } from "#core/exam/setup.ts";
import { TeachBrief } from "#core/teach/brief-skill.ts";
import { FONT_FAMILIES, SLIDE_FONT_FAMILIES } from "#core/teach/fonts.ts";
import { SLIDE_BACKGROUNDS, SLIDE_KINDS, SLIDE_LAYOUTS } from "#core/teach/slide.ts";
import { SLIDE_ITEM_KINDS } from "#core/teach/slide-skills.ts";
import { ThemeSuggestion } from "#core/teach/theme-skill.ts";
import { PROMPT_FILES, promptText } from "./prompts.ts";
import { SkillRegistry } from "./registry.ts";

/**
 * Streaming skills are left out. An edition is tested beside its spec because it has a prompt and
 * contract of its own; a file that two editions share is tested once against each contract.
 */
const editionsWithJson = SkillRegistry.filter(({ stream }) => !stream).flatMap((spec) => [
  spec,
  ...(spec.editions ?? []),
]);

test.each(editionsWithJson)("the skeleton in $promptFile has its contract's keys", ({ promptFile, outputContract }) => {
  // Takes the first JSON block of the prompt; the `s` flag lets it span lines. A prompt without
  // one makes `exec` return null, and the test fails on reading it.
  const skeleton = JSON.parse(/```json\n(.*?)```/s.exec(promptText(promptFile))![1]!);
  // A skeleton shortens lists, and has placeholders for colours and fonts.
  const faults = outputContract
    .safeParse(skeleton)
    .error?.issues.filter(({ code }) => code === "unrecognized_keys" || code === "invalid_type");
  expect(faults ?? []).toEqual([]);
});

const { coSo, boChu, hoaTiet, thanhTieuDe, kieuThe, matDo, khung, chuyenDong } = ThemeSuggestion.shape;
/**
 * `options` exists on the enum itself, so the optional fields are unwrapped first, `khung` twice
 * because it has two wrappers.
 */
const themeWords = [coSo, boChu, hoaTiet, thanhTieuDe, kieuThe, matDo, khung.unwrap().unwrap(), chuyenDong.unwrap()];

test.each([
  ["assistant.chat.md", EXAM_TYPES],
  ["k12.teach.brief.md", SUBJECTS],
  ["k12.slide.knowledge.md", SLIDE_ITEM_KINDS],
  ["k12.slide.practice.md", SLIDE_ITEM_KINDS],
  ["k12.slide.theme.md", themeWords.flatMap(({ options }) => options)],
  ["k12.deck.outline.md", [...SLIDE_KINDS, ...SLIDE_FONT_FAMILIES]],
  ["k12.deck.edit.md", SLIDE_FONT_FAMILIES],
  ["k12.deck2.outline.md", [...SLIDE_KINDS, ...SLIDE_LAYOUTS, ...SLIDE_BACKGROUNDS, ...FONT_FAMILIES]],
  ["k12.deck2.edit.md", FONT_FAMILIES],
])("%s offers every word of its closed lists", (file, words) => {
  // Searches for each word in its quotes, so a mention in plain prose or inside a longer word does
  // not count. Comparing the missing words with an empty list makes a failure name them.
  expect(words.filter((word) => !promptText(file).includes(`"${word}"`))).toEqual([]);
});

test("the worked examples of the brief are valid answers", () => {
  // The lookbehind picks the line after each "Lời giáo viên:" line, which holds the JSON answer.
  // `parse` throws on an invalid one, and the fixed count catches a pattern that finds too few, so
  // it changes with the number of examples.
  const examples = promptText("k12.teach.brief.md").match(/(?<=Lời giáo viên: .*\n).*/g) ?? [];
  expect(examples.map((line) => TeachBrief.parse(JSON.parse(line)))).toHaveLength(6);
});

test("the prompts that offer 3D name the release that the slide page loads", () => {
  // Comparing sets demands exactly one release across the prompts: it fails when one names an old
  // release and also when none names any. An upgrade of three.js thus means editing the prompts
  // too.
  const releases = [...PROMPT_FILES.values()].flatMap((text) => text.match(/(?<=three\.js bản r)\d+/g) ?? []);
  expect(new Set(releases)).toEqual(new Set([REVISION]));
});

test("no prompt has a carriage return, which would give it another version on another system", () => {
  expect([...PROMPT_FILES].filter(([, text]) => text.includes("\r"))).toEqual([]);
});
