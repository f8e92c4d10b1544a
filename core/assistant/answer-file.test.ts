import { expect, test } from "vitest";
import { answerFileMarkdown } from "./answer-file.ts";

const text = (text: string) => ({ kind: "text", text }) as const;

test("the file is what follows its announcement, in one piece and without citation markers", () => {
  const blocks = [
    text("Đây là tệp."),
    { kind: "tep", loai: "docx", ten: "Kế hoạch" },
    text("# Kế ho"),
    text("ạch [b:0a1b2c3d-0000-"),
    text("4000-8000-000000000000:p1:b2] năm B: 0a1b: P12:B3. Lớp B: 10 [b:0a"),
    { kind: "nghe" },
    text("## Lịch"),
    { kind: "section", title: "Việc" },
    { kind: "step", text: "Một" },
  ] as const;
  expect(answerFileMarkdown(blocks.slice(0, 1))).toBeNull();
  expect(answerFileMarkdown(blocks)).toMatchObject({ loai: "docx", ten: "Kế hoạch" });
  expect(answerFileMarkdown(blocks)?.markdown).toBe("# Kế hoạch năm. Lớp B: 10\n\n## Lịch\n\n## Việc\n\n- Một");
});
