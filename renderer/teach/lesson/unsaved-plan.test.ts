// @vitest-environment jsdom
import { expect, test } from "vitest";
import type { LessonBody } from "#core/teach/lesson-model.ts";
import { lessonBody } from "#core/testing/teach.ts";
import { fakeDeck } from "../../testing/fake-teach.ts";
import { setLessonListField } from "./plan-fields.ts";
import { planCopier, unsavedPlan } from "./unsaved-plan.ts";

const { artifact, version } = fakeDeck();
const view = { artifact, version };
/**
 * The rest arguments become the list "so", so two bodies can differ in one text and in the lines
 * of one list.
 */
const bodyOf = (noiDung: string, ...lines: string[]) => setLessonListField(lessonBody({ noiDung }), "so", lines);

// The last keys take one change of the save in flight back, and make a new one.
const baseline = bodyOf("gốc", "a", "b");
/**
 * The blank last line is dropped when planCopier trims what was sent, which is why the second case
 * has only "b" stored.
 */
const sent = bodyOf("đã gửi", "b", "");
/**
 * Its first text equals the baseline's but not the sent one, so the copy has to hold it in full.
 */
const typed = bodyOf("gốc", "b", "", "c");

test.each<[string, LessonBody, LessonBody | undefined]>([
  ["the save was lost", baseline, typed],
  ["the save was stored", bodyOf("đã gửi", "b"), typed],
  ["the plan has become another", bodyOf("khác"), undefined],
])("a window closes during a save, and %s", (_, stored, given) => {
  planCopier({ baseline, sent })(view, typed);
  expect(unsavedPlan(view, stored)).toEqual(given);
});
