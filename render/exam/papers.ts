/**
 * The paper of one exam code, in the older layout and in the newer one with its boxed code. In both, a stem and an
 * option start with two nodes of label: the export checks read what follows them.
 */
import type { PrintBlock, PrintDocument, PrintInline } from "#core/artifact/print-document.ts";
import { range } from "#core/base/lists.ts";
import { dashToComma } from "#core/base/plain-text.ts";
import { MUC_DO_NAMES, subjectName } from "#core/base/subjects.ts";
import type { ExamModel } from "#core/exam/model.ts";
import { type ExamQuestion, essayQuestions } from "#core/exam/questions.ts";
import type { ExamCodeOptions } from "#core/exam/setup.ts";
import { OPTION_LETTERS, orderedChoiceQuestions, type PrintedChoice } from "#core/exam/shuffle.ts";
import { examPaperTitle } from "#core/exam/titles.ts";
import { figureBlocks } from "../figures.ts";
import { optionRoom, PAPER_PAGE } from "../fit.ts";
import { usableRoom } from "../fit-formula.ts";
import { br, cell, dots, em, paragraph, row, strong, table, textRun, textToInlines } from "../nodes.ts";
import { lineWidth } from "../widths.ts";
import { choiceSection, essaySection, note, pointsNote, section, shareText, stemInlines } from "./parts.ts";

/** `lastLines` close the right side. */
function paperHeader({ setup }: ExamModel, ...lastLines: PrintInline[]) {
  const { header } = setup;
  const [so, truong, to, namHoc] = [header.so, header.truong, header.to, header.namHoc].map((field) => field.trim());
  const school = [
    ...(so ? [strong(so), br] : []),
    truong ? strong(truong) : dots(30),
    ...(to ? [br, to] : []),
    br,
    em("(Đề gồm ", { t: "pages" }, " trang)"),
  ];
  const exam = [
    ...[strong(examPaperTitle(setup)), br],
    ...(namHoc ? [`NĂM HỌC ${namHoc}`, br] : ["NĂM HỌC ", dots(16), br]),
    ...["Môn: ", strong(subjectName(setup.mon, setup.lop)), " · Lớp ", strong(String(setup.lop)), br],
    // In one line it would not fit, and leave two words for the next.
    ...[`Thời gian làm bài: ${setup.thoiGian} phút,`, br, "không kể thời gian phát đề"],
    ...lastLines,
  ];
  return table(["header"], [45, 55], 0, [row([cell(school, ["center"]), cell(exam, ["center"])])]);
}

const examPaperHeader = (model: ExamModel, code: number) => paperHeader(model, br, strong(`Mã đề: ${code}`));
const boxedPaperHeader = (model: ExamModel) => paperHeader(model);

const codeLine = (code: number) =>
  table(["codeline"], [70, 30], 0, [row([cell([]), cell([strong(`Mã đề ${code}`)], ["codebox", "center"])])]);

const nameBoxTable = table(["namebox"], [56, 14, 30], 0, [
  row([
    cell(["Họ và tên: ", dots(40)]),
    cell([strong("Điểm")], ["center"]),
    cell([strong("Lời phê của giáo viên")], ["center"]),
  ]),
  row([cell(["Lớp: ", dots(12), " Số báo danh: ", dots(12)]), cell([]), cell([])]),
]);

const SHEET_WIDTHS = [12, 12, 12, 13, 12, 13, 13, 13];

function answerSheetBlocks(count: number) {
  const perRow = SHEET_WIDTHS.length;
  const box = (number: number) => cell(number <= count ? [`${number}. A B C D`] : []);
  const rows = range(Math.ceil(count / perRow)).map((line) =>
    row(range(perRow).map((at) => box(line * perRow + at + 1))),
  );
  return [
    paragraph(["small"], strong("PHẦN TRẢ LỜI TRẮC NGHIỆM"), " (tô đậm phương án chọn)"),
    table(["sheet"], SHEET_WIDTHS, 0, rows),
  ];
}

/** As many columns as leave every option in one line. */
export function optionColumns(texts: string[]) {
  const widest = Math.max(0, ...texts.map((text) => lineWidth(dashToComma(text), PAPER_PAGE.face)));
  return ([4, 2] as const).find((columns) => widest <= usableRoom(optionRoom(columns, PAPER_PAGE))) ?? 1;
}

function setQuestion(q: ExamQuestion) {
  const options = q.loai === "tn" ? q.phuongAn : [];
  return {
    stem: stemInlines(q.deBai),
    figure: figureBlocks(q.hinh),
    options: options.map(textToInlines),
    columns: optionColumns(options),
  } as const;
}

const setQuestions = new WeakMap<ExamQuestion, ReturnType<typeof setQuestion>>();

/** A question reads the same on every paper: its formulas are found and its figure is drawn once, not once a code. */
function nodesOf(q: ExamQuestion) {
  if (!setQuestions.has(q)) setQuestions.set(q, setQuestion(q));
  return setQuestions.get(q)!;
}

function optionsBlock({ q, options: order }: PrintedChoice, cols?: 1 | 2 | 4): PrintBlock {
  const item = (at: number) => [strong(`${OPTION_LETTERS[at]}.`), textRun(" "), ...nodesOf(q).options[order[at]!]!];
  return { t: "options", items: [item(0), item(1), item(2), item(3)], ...(cols && { cols }) };
}

const kindClass = ({ loai }: ExamQuestion) => (loai === "tn" ? "question" : "essay");

/** The older layout tells the candidate each question's level. */
const stemWithLevel = (label: string, q: ExamQuestion) => [
  paragraph([kindClass(q)], strong(label), ` (${MUC_DO_NAMES[q.mucDo]}) `, ...nodesOf(q).stem),
  ...nodesOf(q).figure,
];

const stemOnOnePage = (label: string, q: ExamQuestion) => [
  paragraph([kindClass(q), "keep"], strong(label), " ", ...nodesOf(q).stem),
  ...nodesOf(q).figure,
];

const paper = (code: number, blocks: PrintBlock[]): PrintDocument => ({
  kind: "code",
  code,
  footer: `Mã đề ${code}`,
  blocks: [...blocks, paragraph(["small", "center", "muted"], "Cán bộ coi thi không giải thích gì thêm.")],
});

export function examCodeDocument(model: ExamModel, code: number, options: ExamCodeOptions) {
  const choices = orderedChoiceQuestions(model.questions, code, options);
  const essays = essayQuestions(model.questions);
  const blocks: PrintBlock[] = [examPaperHeader(model, code), nameBoxTable];
  if (choices.length > 0) {
    blocks.push(
      ...answerSheetBlocks(choices.length),
      section(`PHẦN I. TRẮC NGHIỆM ${pointsNote(model.setup.diemTN)}`),
      note(`Gồm ${choices.length} câu, mỗi câu ${shareText(model)} điểm.`),
      ...choices.flatMap((choice, at) => [...stemWithLevel(`Câu ${at + 1}.`, choice.q), optionsBlock(choice)]),
    );
  }
  if (essays.length > 0) {
    blocks.push(
      essaySection(model, "II"),
      ...essays.flatMap((essay, at) => stemWithLevel(`Bài ${at + 1}. ${pointsNote(essay.diem)}`, essay)),
    );
  }
  return paper(code, [...blocks, { t: "rule" }, paragraph(["end"], "HẾT")]);
}

export function boxedCodeDocument(model: ExamModel, code: number, options: ExamCodeOptions) {
  const choices = orderedChoiceQuestions(model.questions, code, options);
  const essays = essayQuestions(model.questions);
  const blocks: PrintBlock[] = [boxedPaperHeader(model), codeLine(code), nameBoxTable];
  if (choices.length > 0) {
    const asked =
      choices.length === 1 ? "Thí sinh trả lời câu 1." : `Thí sinh trả lời từ câu 1 đến câu ${choices.length}.`;
    blocks.push(
      ...answerSheetBlocks(choices.length),
      choiceSection(model),
      note(`${asked} Mỗi câu hỏi thí sinh chỉ chọn một phương án. Mỗi câu đúng được ${shareText(model)} điểm.`),
      ...choices.flatMap((choice, at) => [
        ...stemOnOnePage(`Câu ${at + 1}.`, choice.q),
        optionsBlock(choice, nodesOf(choice.q).columns),
      ]),
    );
  }
  if (essays.length > 0) {
    blocks.push(
      essaySection(model),
      ...essays.flatMap((essay, at) => stemOnOnePage(`Câu ${at + 1}. ${pointsNote(essay.diem)}`, essay)),
    );
  }
  return paper(code, [...blocks, paragraph(["end"], "------ HẾT ------")]);
}
