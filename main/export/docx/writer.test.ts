import { expect, test, vi } from "vitest";
import type { PrintBlock, PrintDocument } from "#core/artifact/print-document.ts";
import { range } from "#core/base/lists.ts";
import type { ChoiceQuestion } from "#core/exam/questions.ts";
import type { LessonModel } from "#core/teach/lesson-model.ts";
import { choice } from "#core/testing/exam.ts";
import { lessonBody, teachSetup } from "#core/testing/teach.ts";
import { examDocuments } from "#render/exam/print-set.ts";
import { fileDocument } from "#render/file/layout.ts";
import { lessonPlanDocument } from "#render/lesson-plan.ts";
import { NO_WATERMARK } from "#render/markup.ts";
import { cell, paragraph, row, table, textToInlines } from "#render/nodes.ts";
import { examModel, fullExam } from "#render/testing/exam.ts";
import { packageParts, packageProblems } from "../../testing/office-package.ts";
import { writeDocx, writeFileDocx, writeLessonDocx } from "../office-files.ts";

// Each file is written in a thread and judged by another program: seconds of work, and many more on a busy machine.
vi.setConfig({ testTimeout: 120_000 });

/** The elements of that name, which must not nest. */
const elements = (xml: string, name: string) => xml.match(new RegExp(`<${name}[ >].*?</${name}>`, "gs")) ?? [];
const textOf = (xml: string) => [...xml.matchAll(/<w:t(?: [^>]*)?>([^<]*)/g)].map((match) => match[1]).join("");
const partsNamed = (parts: Record<string, string>, name: RegExp) =>
  Object.keys(parts).flatMap((path) => (name.test(path) ? [parts[path]!] : []));

/** Also what makes Word offer a repair, and the validator lets pass. */
async function expectSound(bytes: Uint8Array) {
  expect(await packageProblems(bytes, "docx")).toEqual([]);
  const parts = packageParts(bytes);
  const body = partsNamed(parts, /^word\/(document|header|footer)\d*\.xml$/).join("");
  expect(elements(body, "w:tc").filter((cell) => !/(<\/w:p>|<w:p\/>)<\/w:tc>$/.test(cell))).toEqual([]);
  expect(body).not.toMatch(/<\/w:tbl><w:tbl>|"separate"\/>(?:(?!<w:t>).)*"end"|⟦/);
  expect([parts["word/theme/theme1.xml"], parts["word/comments.xml"]].map(Boolean)).toEqual([true, false]);
  return parts;
}

test("read back from the finished file, every key of 24 codes names the right option", async () => {
  const { codes, teacher } = examDocuments(fullExam(2));
  const bytes = await writeDocx({ documents: [...codes, teacher[0]!], watermark: NO_WATERMARK, title: "Đề" });
  const sections = packageParts(bytes)["word/document.xml"]!.split("</w:sectPr>").slice(0, -1);

  const keys = new Map<string, string[]>();
  for (const table of elements(sections.pop()!, "w:tbl")) {
    const [labels, ...rows] = elements(table, "w:tr").map((row) => elements(row, "w:tc").map(textOf));
    for (const [column, label] of labels!.entries())
      keys.set(
        label,
        rows.map((cells) => cells[column]!),
      );
  }

  const orders = sections.map((paper) => {
    const text = textOf(paper);
    const key = keys.get(/Mã đề (\d+)/.exec(text)![1]!)!;
    const questions = text.split(/Câu \d+\. /).slice(1, -1);
    expect([questions.length, key.length]).toEqual([40, 40]);
    return questions.map((question, at) => {
      const number = /\(số (\d+)\)/.exec(question)![1];
      expect(question).toContain(`${key[at]}. đúng ${number} `);
      return number;
    });
  });
  expect(orders.map((order) => new Set(order).size)).toEqual(Array(24).fill(40));
  expect(new Set(orders.map(String)).size).toBe(24);
});

test("an exam with both marks is a sound package whose documents each count their own pages", async () => {
  const { codes, teacher } = examDocuments(fullExam(1), { soMaDe: 2, xaoCau: true, xaoDapAn: true });
  const watermark = { draft: true, school: 'THPT "A" & <B>' };
  const parts = await expectSound(await writeDocx({ documents: [...codes, ...teacher], watermark, title: "A — B" }));
  const headers = partsNamed(parts, /^word\/header\d+\.xml$/);
  expect(headers.map((header) => header.match(/<v:shape(type)? /g)?.join(""))).toEqual(
    Array(3).fill("<v:shapetype <v:shape <v:shape "),
  );
  expect(new Set(headers.join().match(/LessoraWatermark\d+/g)).size).toBe(6);
  expect(
    partsNamed(parts, /^word\/footer\d+\.xml$/)
      .map(textOf)
      .sort(),
  ).toEqual(["Mã đề 101 · Trang 1/..", "Mã đề 102 · Trang 1/..", "Phụ lục · Trang 1/.."]);
  expect(parts["word/document.xml"]!.match(/<w:pgNumType w:start="1"\/>/g)).toHaveLength(3);
  const sections = parts["word/document.xml"]!.split("</w:sectPr>").slice(0, -1);
  const ends = sections.map((xml) => xml.match(/(?<=bookmarkStart [^>]*w:name=")\w+/g)?.join());
  const referredTo = (xml: string) => /PAGEREF (\w+)/.exec(xml)?.[1];
  expect(sections.map(referredTo)).toEqual([ends[0], ends[1], undefined]);
  expect(partsNamed(parts, /^word\/footer\d+\.xml$/).map(referredTo)).toEqual([...new Set(ends)]);
  expect(parts["word/fontTable.xml"]).toContain('<w:altName w:val="Times New Roman"/>');
  expect(parts["docProps/core.xml"]).toContain(">A, B<");
});

test("an administrative file is a sound package, with no number on its first page and no footer", async () => {
  const text =
    "@Cơ quan: Sở | Trường\n# Kế hoạch\n|a|b|\n|-|-|\n|1||\n@Ký: GV | Lan\n@Cắt\n@Trang mới\n> $x^2$\n@Trang mới";
  const parts = await expectSound(await writeFileDocx({ document: fileDocument("Tệp", text), title: "Tệp" }));
  expect(parts["word/document.xml"]!.match(/<w:(?:titlePg|pageBreakBefore)\/>/g)).toHaveLength(2);
  expect(
    partsNamed(parts, /^word\/(header|footer)\d+\.xml$/)
      .map(textOf)
      .sort(),
  ).toEqual(["", "1"]);
});

test("formulas stay formulas where they can, and hostile text stays text", async () => {
  const text = "Cho $x$ và\n$$\\int_0^1 y$$ với $\\boxed{z}$";
  const blocks: PrintBlock[] = [paragraph([], ...textToInlines(text)), paragraph([], "⟦x1:M1⟧ $& \u0001\ud800<a>")];
  const document: PrintDocument = { kind: "lesson", code: null, footer: "Bài", blocks };
  const bytes = await writeLessonDocx({ document, watermark: NO_WATERMARK, title: "Bài" });
  expect(await packageProblems(bytes, "docx")).toEqual([]);
  const paragraphs = elements(packageParts(bytes)["word/document.xml"]!, "w:p");
  expect(paragraphs.map((xml) => [textOf(xml), /<m:(oMath\w*)/.exec(xml)?.[1]])).toEqual([
    ["Cho  và", "oMath"],
    ["", "oMathPara"],
    [String.raw`với \boxed{z}`, undefined],
    ["⟦x1:M1⟧ $&amp; &lt;a&gt;", undefined],
  ]);
});

test("underlined letters are text, and a paper's last options stay with its closing lines", async () => {
  const phuongAn = ["a", "b", "c", String.raw`clean$\underline{\text{ed}}$.`] as ChoiceQuestion["phuongAn"];
  const options = { soMaDe: 1, xaoCau: false, xaoDapAn: false };
  const { codes } = examDocuments(examModel([choice("q1", { phuongAn })], 2), options);
  const parts = await expectSound(await writeDocx({ documents: codes, watermark: NO_WATERMARK, title: "Đề" }));
  const ending = elements(parts["word/document.xml"]!, "w:p").filter(textOf).slice(-3);
  expect(ending.map((xml) => [textOf(xml).slice(0, 11), xml.includes("<w:keepNext/>")])).toEqual([
    ["D. cleaned.", true],
    ["------ HẾT ", true],
    ["Cán bộ coi ", false],
  ]);
  const underlined = elements(ending[0]!, "w:r").filter((run) => run.includes("<w:u "));
  expect(underlined.map(textOf)).toEqual(["ed"]);
});

test("a plan's last step, and no other, stays with its signatures", async () => {
  const document = lessonPlanDocument({ setup: teachSetup(), body: lessonBody() } as LessonModel);
  const parts = packageParts(await writeLessonDocx({ document, watermark: NO_WATERMARK, title: "Giáo án" }));
  const steps = elements(parts["word/document.xml"]!, "w:tr").filter((xml) => textOf(xml).startsWith("Bước"));
  expect(steps.filter((xml) => xml.includes("<w:keepNext/>"))).toEqual([steps.at(-1)]);
});

test("a row stays on one page, unless it may be higher than that", async () => {
  const rows = ["Một câu. ".repeat(20), "Một câu. ".repeat(400), "a\n".repeat(40)].map((text) =>
    row([cell(["Bước"]), cell(textToInlines(text))]),
  );
  const blocks = [table(["steps"], [65, 35], 0, rows)];
  const document: PrintDocument = { kind: "lesson", code: null, footer: "Bài", blocks };
  const parts = packageParts(await writeLessonDocx({ document, watermark: NO_WATERMARK, title: "Bài" }));
  const written = elements(parts["word/document.xml"]!, "w:tr");
  expect(written.map((xml) => xml.includes("<w:cantSplit/>"))).toEqual([true, false, false]);
});

test("in a table that is set smaller, numbers and intervals are text", async () => {
  const formulas = ["[150{,}5; 155{,}5)", "1\\,250\\,000", "x<5"];
  const rows = formulas.map((tex) => row(range(10).map(() => cell(textToInlines(`$${tex}$`)))));
  const blocks = [table(["figure"], Array(10).fill(10), 0, rows)];
  const document: PrintDocument = { kind: "lesson", code: null, footer: "Bài", blocks };
  const parts = await expectSound(await writeLessonDocx({ document, watermark: NO_WATERMARK, title: "Bài" }));
  const cells = elements(parts["word/document.xml"]!, "w:tr").map((xml) => elements(xml, "w:tc")[0]!);
  expect(cells.map((xml) => !xml.includes("<m:oMath") && textOf(xml))).toEqual([
    "[150,5;155,5)",
    "1\u00a0250\u00a0000",
    false,
  ]);
});

test("a formula wider than the page becomes lines or smaller type, and holds its full stop", async () => {
  const sum = range(30)
    .map((n) => `x_{${n}}`)
    .join(" + ");
  const blocks = [paragraph([], ...textToInlines(`$$${sum} = 1$$ $$\\overline{${sum}}$$ Vậy $x$. Hết`))];
  const document: PrintDocument = { kind: "lesson", code: null, footer: "Bài", blocks };
  const parts = await expectSound(await writeLessonDocx({ document, watermark: NO_WATERMARK, title: "Bài" }));
  const paragraphs = elements(parts["word/document.xml"]!, "w:p");
  const isSmaller = (xml: string) => Number(/<w:sz w:val="(\d+)"/.exec(xml)?.[1]) < 26;
  expect(paragraphs.map(isSmaller)).toEqual([false, false, false, true, false]);
  expect(
    paragraphs
      .at(-1)!
      .replace(/<\/m:oMath>/, "|")
      .replace(/<[^>]*>/g, ""),
  ).toBe("Vậy x.| Hết");
});
