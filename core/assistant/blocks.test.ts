import { expect, test } from "vitest";
import { AssistantBlock } from "./blocks.ts";

const problems = (block: object) =>
  (AssistantBlock.safeParse(block).error?.issues ?? []).map(({ code, path, message }) =>
    code === "custom" ? `${path.join(".")}: ${message}` : path.join("."),
  );

test.each([
  [{ kind: "suggest", text: ` ${"😀".repeat(119)}` }, []],
  [
    { kind: "suggest", text: `${"😀".repeat(120)}\t` },
    ["text: gợi ý quá 120 ký tự", "text: gợi ý có ký tự điều khiển"],
  ],
  [{ kind: "suggest", text: "a\u200bb" }, ["text: gợi ý có ký tự điều khiển"]],
  [{ kind: "hoi", cau: "Lớp mấy?", chon: ["10", "11\n"] }, ["chon.1: lựa chọn có ký tự điều khiển"]],
  [{ kind: "hoi", cau: "a".repeat(161), chon: ["10"] }, ["cau: câu hỏi quá 160 ký tự", "chon"]],
  [{ kind: "tep", loai: "docx", ten: ` ${"a".repeat(120)}\n` }, []],
  [{ kind: "tep", loai: "docx", ten: "😀".repeat(61) }, ["ten"]],
  [{ kind: "tep", loai: "docx", ten: "a\u202eb" }, ["ten: tên tệp có ký tự điều khiển"]],
  [{ kind: "nghe", text: "a" }, [""]],
])("a block of an answer: %j", (block, expected) => {
  expect(problems(block)).toEqual(expected);
});

const projectId = "0a1b2c3d-0000-0000-0000-00000000000f";
const open = { command: "open_screen", label: "Mở" };
const prefill = { mon: "toan", lop: 10 };
const setup = { command: "prefill_setup", label: "Soạn", prefill };
const scope = { chuong: 1, chuDe: 2 };
const needsProject = "card.projectId: projectId đi cùng target project";
const needsArtifact = "card.target: màn này cần mã hiện vật";
const needsNames = "card.names: names đi cùng scope";

test.each([
  [{ ...open, target: "project", projectId }, []],
  [{ ...open, target: "project" }, [needsProject]],
  [{ ...open, target: "usage", projectId }, [needsProject]],
  [{ ...open, target: "exam", projectId }, [needsProject, needsArtifact]],
  [{ ...setup, kind: "exam", chapters: ["Hàm số"] }, []],
  [{ ...setup, kind: "exam", scope }, ["card"]],
  [{ ...setup, kind: "bundle" }, []],
  [{ ...setup, kind: "lesson", scope }, [needsNames]],
  [{ ...setup, kind: "lesson", names: { chuong: "Hàm số", chuDe: "Đồ thị" } }, [needsNames]],
])("an action card: %j", (card, expected) => {
  expect(problems({ kind: "card", card })).toEqual(expected);
});
