import { expect, test } from "vitest";
import { BackendErrorBody, CostEstimateRequest } from "../ai/backend.ts";
import { ErrorReply } from "./errors.ts";
import { FREE_YCCD_CODE_PATTERN, QUESTION_ID_PATTERN, ROW_KEY_PATTERN, YCCD_CODE_PATTERN } from "./subjects.ts";
import { BoundedText, ProjectName, RequiredText } from "./text.ts";
import { JobId, MoneyAmount, SkillId, Timestamp, toVietnamDate, Uuid } from "./values.ts";
import { joinWorkProfiles, splitWorkProfiles, WorkProfileList } from "./vocabularies.ts";

test.each([
  [Uuid, ["00000000-0000-0000-0000-000000000001"], ["00000000-0000-0000-0000-00000000001", "x"]],
  [
    Timestamp,
    ["2024-03-31T10:00:00Z", "2024-03-31T10:00:00.123Z", "2024-02-29T23:59:59Z"],
    ["2024-03-31T17:00:00+07:00", "2024-03-31T10:00Z", "2023-02-29T10:00:00Z", "2024-03-31T24:00:00Z"],
  ],
  [MoneyAmount, ["0.000000", "99999999999999.999999"], ["12.5", "-1.000000", "1,000000", "999999999999999.000000"]],
  [SkillId, ["k12.exam.items", "figure.visual-qa"], ["k12..exam", ".k12", "k12.", "K12.exam"]],
  [JobId, ["01234567", "00000000-0000-0000-0000-000000000001"], ["0123456", "a b c d e"]],
])("value types accept and refuse", (schema, good, bad) => {
  for (const value of good) expect(schema.safeParse(value).success, value).toBe(true);
  for (const value of bad) expect(schema.safeParse(value).success, value).toBe(false);
});

test.each([
  [
    YCCD_CODE_PATTERN,
    "toan.10.3.2.1 lichsu-dialy.6.1.2.3",
    "toan.13.1.1.1 toan.0.1.1.1 toan.10.3.2.100 toan.10.03.2.1",
  ],
  [FREE_YCCD_CODE_PATTERN, "tudo.f12.3", "tudo.c1t1.1 tudo.f1.0"],
  [ROW_KEY_PATTERN, "c1t1 c99t99 f1 f999", "c0t1 c100t1 c1t0 f0 f1000 C1T1 c01t1"],
  [QUESTION_ID_PATTERN, "q1 q999", "q0 q1000 Q1"],
])("%s", (pattern, good, bad) => {
  expect(good.split(" ").filter((code) => !pattern.test(code))).toEqual([]);
  expect(bad.split(" ").filter((code) => pattern.test(code))).toEqual([]);
});

const messages = (schema: typeof ProjectName, value: unknown) =>
  schema.safeParse(value).error?.issues.map((issue) => issue.message) ?? [];

test.each([
  ["  Lớp 10A  ", []],
  ["   ", ["độ dài từ 1 tới 200 ký tự"]],
  ["😀".repeat(200), []],
  [`${"a".repeat(200)}\ud83d`, ["độ dài từ 1 tới 200 ký tự", "chứa ký tự không lưu được"]],
  ["a\0", ["chứa ký tự không lưu được"]],
])("project name %j", (name, expected) => {
  expect(messages(ProjectName, name)).toEqual(expected);
});

test("text rules keep what was typed", () => {
  expect(BoundedText(1, 100).parse("   ")).toBe("   ");
  expect(messages(RequiredText(100), "   ")).toEqual(["không được để trống"]);
  expect(messages(BoundedText(8, 200), "1234567")).toEqual(["độ dài từ 8 tới 200 ký tự"]);
  expect(messages(BoundedText(1, 9), "a\0")).toEqual(["không được chứa ký tự NUL"]);
});

test("a list of work profiles is written in its fixed order", () => {
  expect(joinWorkProfiles(["BGH", "GVPT", "TBM"])).toBe("GVPT,TBM,BGH");
  expect(splitWorkProfiles("GVPT,??,BGH")).toEqual(["GVPT", "BGH"]);
  expect(WorkProfileList.safeParse(["GVPT", "GVPT"]).error?.issues).toMatchObject([
    { path: [], message: "hồ sơ bị lặp" },
  ]);
});

test("the Vietnam date turns at 17:00 UTC", () => {
  expect(toVietnamDate(new Date("2024-03-31T17:00:00.000Z"))).toBe("2024-04-01");
  expect(toVietnamDate(new Date("2024-03-31T16:59:59.999Z"))).toBe("2024-03-31");
});

test("error records are closed and tell a skill outside the catalogue", () => {
  expect(ErrorReply.safeParse({ ok: false, code: "NOT_FOUND", retryAfter: 0 }).success).toBe(false);
  expect(ErrorReply.safeParse({ ok: false, code: "JOB_RUNNING", params: { field: "a.b[3].c" } }).success).toBe(true);
  expect(BackendErrorBody.safeParse({ code: "AI_REFUSED", message: "x", amount: null }).success).toBe(true);
  const request = { steps: [{ skillId: "k12.poem", calls: 1, tier: "fast" }] };
  expect(CostEstimateRequest.safeParse(request).error?.issues).toMatchObject([
    { path: ["steps", 0, "skillId"], message: "skill không có trong danh mục" },
  ]);
});
