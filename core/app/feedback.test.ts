/*
 * Checks the limits of the two schemas through which reports pass: first the content of a display
 * report by its messages, then whole feedback reports by the paths of their issues. Both parts
 * start from a small valid object and change one thing or two per row.
 */
import { expect, test } from "vitest";
import { DisplayReportContent } from "./display-report.ts";
import { FeedbackReport } from "./feedback.ts";

const content = {
  text: "",
  blocks: [],
  kieu: null,
  aiSource: "server",
  surface: "panel",
  answeredAt: "2024-03-31T10:00:00Z",
  trimmed: false,
};
/**
 * Bytes left for `text`. Each "a" adds exactly one byte to the JSON, so `room` of them reach 56000
 * and one more exceeds it. The indentation of 1 counts too.
 */
const room = 56_000 - new TextEncoder().encode(JSON.stringify(content, null, 1)).length;

// The last row breaks two refinements at once; both are reported, in the order of their
// declaration.
test.each([
  [{ text: "a".repeat(room) }, []],
  [{ text: "a".repeat(room + 1) }, ["nội dung dài tối đa 56000 byte"]],
  [{ blocks: [{ kind: "hinh", hinh: { o: [["/home/an/x"]] } }] }, ["không được chứa đường dẫn"]],
  [{ text: "\ud83d", blocks: ["C:\\Users\\an"] }, ["không được chứa đường dẫn", "chứa ký tự UTF-16 lẻ"]],
])("the content of a display report: %#", (change, messages) => {
  const issues = DisplayReportContent.safeParse({ ...content, ...change }).error?.issues ?? [];
  expect(issues.map((issue) => issue.message)).toEqual(messages);
});

const sender = {
  appVersion: "0.1.0",
  platform: "Linux",
  machineId: "0123456789abcdef",
  deviceName: "Lessora",
  screen: null,
  storeSize: null,
};
const diagnostic = {
  stage: "ai_task",
  errorName: "TypeError",
  errorCode: null,
  serverReference: null,
  stack: [],
  log: [],
};
/**
 * Incomplete without `diagnostic`, which the rows add.
 */
const taskError = { kind: "task_error", body: null, ...sender };

// A body of 1001 characters suits a bug but not a display note. The formula is refused because
// `f:\` reads like a drive. Fifty lines of 200 "ệ" keep the line limits, yet take 30000 bytes at
// three each.
test.each([
  [{ kind: "bug", body: "a".repeat(1001), ...sender }, []],
  [{ kind: "display", body: "a".repeat(1001), content, ...sender }, ["body"]],
  [{ ...taskError, diagnostic }, []],
  [{ ...taskError, diagnostic: { ...diagnostic, log: ["$f:\\alpha$"] } }, ["diagnostic.log.0"]],
  [{ ...taskError, diagnostic: { ...diagnostic, log: Array(50).fill("ệ".repeat(200)) } }, ["diagnostic"]],
])("a feedback report: %#", (report, paths) => {
  const issues = FeedbackReport.safeParse(report).error?.issues ?? [];
  expect(issues.map((issue) => issue.path.join("."))).toEqual(paths);
});
