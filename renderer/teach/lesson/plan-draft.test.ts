/*
 * Checks what happens to the draft of a plan when typing, saves and newly read versions arrive in
 * different orders. Each row of the table plays its events through the reducer from one opened
 * draft, then compares the text, whether it counts as unsaved, and the version it is based on. Two
 * further tests cover a view that arrives before a save is answered, and the trimming of lists.
 */
import { expect, test } from "vitest";
import { lessonBody } from "#core/testing/teach.ts";
import { isDirty, isUnread, openPlanDraft, type PlanEvent, planDraftReducer } from "./plan-draft.ts";
import { readLessonList, setLessonListField, trimLessonLists } from "./plan-fields.ts";

const bodyOf = (text: string) => lessonBody({ noiDung: text });
/**
 * Carries only the id and the revision. The row about a version made by hand also needs `current`
 * and `source`, so it writes its event out in full.
 */
const stored = (type: "saved" | "read", id: string, revision: number, text: string): PlanEvent => ({
  type,
  version: { id, revision },
  body: bodyOf(text),
});
/**
 * The change ignores the body it is given, so each typed event replaces the text and does not add
 * to it.
 */
const type = (text: string): PlanEvent => ({ type: "typed", change: () => bodyOf(text) });
const send: PlanEvent = { type: "sent" };
/**
 * Shared by all rows and by the test of `isUnread`, so the reducer must return new drafts and
 * leave this one as it is.
 */
const opened = openPlanDraft({ version: { id: "v1", revision: 1 }, body: bodyOf("gốc") });

// To read a row, take the second: "a" is sent, "ab" is typed, and the answer stores "a" as
// revision 2. The text stays "ab", still unsaved, but now based on "v1 2".
test.each<[string, PlanEvent[], [text: string, dirty: boolean, base: string]]>([
  ["a save gives back what was stored", [type("a "), send, stored("saved", "v1", 2, "a")], ["a", false, "v1 2"]],
  [
    "words typed during a save stay",
    [type("a"), send, type("ab"), stored("saved", "v1", 2, "a"), stored("read", "v1", 2, "a")],
    ["ab", true, "v1 2"],
  ],
  [
    "also when the save made a new version",
    [type("a"), send, type("ab"), stored("saved", "v2", 1, "a"), stored("read", "v2", 1, "a")],
    ["ab", true, "v2 1"],
  ],
  [
    "a view from between two saves takes nothing back",
    [type("a"), send, stored("saved", "v1", 3, "a"), stored("read", "v1", 2, "cũ")],
    ["a", false, "v1 3"],
  ],
  [
    "a new revision leaves edits, and is what they replace",
    [type("a"), stored("read", "v1", 2, "x")],
    ["a", true, "v1 2"],
  ],
  [
    "what a screen that has closed was saving is no edit",
    [type("a"), stored("read", "v1", 2, "a")],
    ["a", false, "v1 2"],
  ],
  ["a new revision is shown where nothing is edited", [stored("read", "v1", 2, "x")], ["x", false, "v1 2"]],
  ["another version is shown as it is", [type("a"), stored("read", "v2", 1, "x")], ["x", false, "v2 1"]],
  [
    "but one that another step has made by hand takes the edits along",
    [
      type("a"),
      { type: "read", version: { id: "v2", revision: 1, current: true, source: "edited" }, body: bodyOf("x") },
    ],
    ["a", true, "v2 1"],
  ],
  ["what is being saved is not unsaved", [type("a"), send], ["a", false, "v1 1"]],
  ["a refusal keeps the edits", [type("a"), send, { type: "refused", stale: false }], ["a", true, "v1 1"]],
  [
    "a stale save yields to the stored text",
    [type("a"), send, { type: "refused", stale: true }, stored("read", "v1", 2, "x")],
    ["x", false, "v1 2"],
  ],
])("%s", (_, events, expected) => {
  const draft = events.reduce(planDraftReducer, opened);
  expect([draft.body.hoatDong[0].noiDung, isDirty(draft), `${draft.base.id} ${draft.base.revision}`]).toEqual(expected);
});

test("a view that overtakes the answer of a save waits for it", () => {
  const forked = { id: "v2", revision: 1 };
  // The same version "v2" counts as unread for the idle draft, but not while a save is under way.
  expect([opened, planDraftReducer(opened, send)].map((draft) => isUnread(draft, forked))).toEqual([true, false]);
});

test("a list is stored without blank lines, and never cut", () => {
  // Seven lines, of which one is empty and one holds only spaces. The typed list keeps all seven;
  // trimming leaves five, and " a  " loses its trailing spaces but not the leading one.
  const typed = setLessonListField(lessonBody(), "so", [" a  ", "  ", "b", "", "c", "d", "e"]);
  expect(trimLessonLists(typed)).toEqual(setLessonListField(lessonBody(), "so", [" a", "b", "c", "d", "e"]));
  expect(readLessonList(typed, "so")).toHaveLength(7);
});
