import { expect, test } from "vitest";
import type { Session } from "#core/app/session.ts";
import { asksForWholeDocument } from "#core/assistant/whole-documents.ts";
import { fakeScreen } from "../../testing/fake-chat.ts";
import { fakeSession } from "../../testing/fake-projects.ts";
import { fakeMonth } from "../../testing/fake-settings.ts";
import { homeStarters, projectStarters, reportStarters, screenStarters } from "../../texts/starters.ts";
import type { AssistantActions, ScreenContext } from "../store.ts";
import { composerLock } from "./lock.ts";
import { slideSeconds } from "./SuggestionChips.tsx";
import { filterSlashRows, slashRows } from "./skills.ts";
import { answerSuggestions, starterSuggestions } from "./suggestions.ts";

const inProject = (changes: Partial<ScreenContext["project"]>) =>
  fakeScreen(1, { screen: "project", project: { ...fakeScreen(1).project!, ...changes } });

test.each<[Partial<Session>, "warn" | "block", string | undefined, boolean | undefined]>([
  [{ online: false }, "block", "offline", true],
  [{ hasAccount: false, online: false }, "block", "no_source", true],
  [{}, "block", "budget_block", true],
  [{}, "warn", "budget_warn", false],
  [{ aiSource: "claude", online: false }, "block", undefined, undefined],
])("the lock with %j, over a budget that would %s", (session, enforcement, reason, locked) => {
  const month = { ...fakeMonth, level: "over", enforcement } as const;
  const usage = { usage: month, fetchedAt: null, stale: false, perMessage: null };
  const lock = composerLock({ session: { ...fakeSession, ...session }, usage });
  expect([lock?.reason, lock?.locked]).toEqual([reason, locked]);
});

test.each<[string, ScreenContext, boolean, string, string]>([
  ["a programme", inProject({ level: "program" }), false, "", "minhhoa giaibai brainstorming cauhoi rubric nghiencuu"],
  ["a title without its accents", inProject({}), false, " ĐỀ ", "slides kiemtra decuong chuyende"],
  ["a name with accents", inProject({}), false, "chấm", "chambai"],
  ["a locked composer", inProject({}), true, "", "giaoan slides kiemtra"],
  ["a locked composer in an archived project", inProject({ archived: true }), true, "", ""],
])("the skills that work for %s", (_, context, locked, query, names) => {
  const rows = filterSlashRows(
    slashRows(context, {} as AssistantActions, () => {}, locked),
    query,
  );
  expect(rows.flatMap(({ skill, disabled }) => (disabled ? [] : skill.name)).join(" ")).toBe(names);
});

test("an answer's suggestions fit the project, and give way to its questions", () => {
  const blocks = [
    { kind: "suggest", text: "Chấm", kieu: "cham_bai" },
    { kind: "suggest", text: "Nghe", kieu: "ban_nghe" },
    { kind: "suggest", text: "Tiếp" },
  ] as const;
  expect(answerSuggestions(blocks, "program")).toEqual([{ text: "Nghe", kieu: "tro_chuyen" }, { text: "Tiếp" }]);
  expect(answerSuggestions(blocks, undefined)[0]).toEqual({ text: "Chấm", kieu: "cham_bai" });
  expect(answerSuggestions([...blocks, { kind: "hoi", cau: "Lớp?", chon: ["10", "11"] }], "k12")).toEqual([]);
});

test.each<[string, ScreenContext, string | undefined]>([
  ["a project", inProject({}), "Tóm tắt dự án này"],
  ["a project with documents", inProject({ documents: true }), "Soạn đề cương ôn tập từ tài liệu của dự án"],
  ["a report", { ...inProject({}), report: true }, "Tóm báo cáo này thành 5 ý"],
  ["an archived project's exam", { ...inProject({ archived: true }), screen: "exam" }, undefined],
])("the first starter of %s", (_, context, text) => expect(starterSuggestions(context)[0]?.text).toBe(text));

test("the starters are complete", () => {
  const tables = [homeStarters, screenStarters, ...Object.values(projectStarters), { reportStarters }];
  expect(tables.flatMap(Object.values).flat()).toHaveLength(56);
});

test("every starter about a project's documents has them read whole", () => {
  const starters = Object.values(projectStarters).flatMap(({ withDocuments }) => withDocuments);
  expect(starters.filter(([text]) => text.includes("tài liệu") && !asksForWholeDocument(text))).toEqual([]);
});

test("chips slide from two pixels too many, a long line more slowly", () => {
  expect([301, 302, 1036, 2000].map((width) => slideSeconds(width, 300))).toEqual([null, 30, 45, 80]);
});
