import { expect, test } from "vitest";
import type { ActivityRow } from "#core/app/project.ts";
import { ContextItem } from "#core/assistant/context.ts";
import { range } from "#core/base/lists.ts";
import { fakeExam } from "../testing/fake-exam.ts";
import { fakeProject } from "../testing/fake-projects.ts";
import { fakeMonth } from "../testing/fake-settings.ts";
import {
  homeScreenContext,
  projectScreenContext,
  projectsScreenContext,
  usageScreenContext,
} from "./screen-contexts.ts";
import type { ScreenContext } from "./store.ts";

const now = new Date("2025-03-01T00:00:00.000Z");

/** By their ids, once the contract has taken them. */
const factsOf = ({ items }: ScreenContext) =>
  Object.fromEntries(items.flatMap((item) => ContextItem.parse(item).facts.map(({ id, text }) => [id, text])));

test("stale projects are those past 30 days; five are named, and none whose AI is off", () => {
  const stale = { level: "k12", updatedAt: "2025-01-29T23:59:59.999Z" } as const;
  const rows = [
    fakeProject(1, { name: "Vừa đủ", updatedAt: "2025-01-30T00:00:00.000Z" }),
    fakeProject(2, { ...stale, name: "Kín", aiOff: true }),
    ...range(7).map((n) => fakeProject(3, { ...stale, name: `Cũ ${n}` })),
  ];
  const counts = { all: 9, k12: 9, course: 0, program: 0, archived: 2, aiOff: 1 };
  const facts = factsOf(projectsScreenContext({ list: { rows, searched: 9, counts }, now }));
  const names = range(5).map((n) => `Cũ ${n} (Phổ thông, sửa 30/01/2025)`);
  expect(facts["projects.stale"]).toBe(`Dự án đang làm quá 30 ngày chưa sửa: ${names.join("; ")}.`);
  expect(JSON.stringify(facts)).not.toContain("Kín");
});

test("a project tells of its log but not of its AI switch, and with its AI off of nothing", () => {
  const project = fakeProject(1, { name: `${"a".repeat(118)}😀${"b".repeat(10)}` });
  const activity: ActivityRow[] = [
    { id: 2, at: now.toISOString(), action: "project_ai_enable", result: "success" },
    { id: 1, at: now.toISOString(), action: "file_export", result: "failure" },
  ];
  const context = projectScreenContext({ project, activity });
  expect(context.items[0]?.label).toBe(`${"a".repeat(118)}…`);
  expect(factsOf(context)["project.activity"]).toBe(
    "Nhật ký gần nhất: Xuất tệp lúc 07:00 01/03/2025 (không thành công).",
  );
  expect(projectScreenContext({ project: { ...project, aiOff: true }, activity }).items).toEqual([]);
});

test.each([
  ["valid", "Môn soạn đề có trong gói gdpt2018 1: toan Toán (lớp 1 đến 12)."],
  ["broken", undefined],
] as const)("home offers setups only with a curriculum that is valid, here %s", (status, fact) => {
  const subjects = [{ code: "toan" as const, name: "Toán", grades: [1, 6, 12] }];
  const curriculum = { subjects, standards: { ...fakeExam().standards, status } };
  const context = homeScreenContext({ recent: [], usage: null, curriculum, now });
  expect(factsOf(context)["pack.subjects"]).toBe(fact);
  expect(context.commands.includes("prefill_setup")).toBe(status === "valid");
});

test("the usage is told in whole đồng, with its age when it could not be read again", () => {
  const totals = { ...fakeMonth.totals, calls: 1200, amount: "85500.5" };
  const month = { ...fakeMonth, totals, budget: "100000", ratio: "85.50", remaining: null, level: "near" as const };
  const usage = { usage: { ...month, enforcement: "warn" as const }, stale: true, perMessage: null };
  const facts = factsOf(usageScreenContext({ usage: { ...usage, fetchedAt: now.toISOString() } }));
  expect(facts["usage.month"]).toMatch(
    /^Tháng .* 85\.501 ₫ qua 1\.200 lượt .* lúc 07:00 01\/03\/2025, chưa làm mới được\.$/,
  );
  expect(facts["usage.budget"]).toBe("Ngân sách tháng 100.000 ₫, đã dùng 85,50%, mức Gần ngưỡng, chế độ cảnh báo.");
});
