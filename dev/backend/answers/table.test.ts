/*
 * Runs the made-up answers through the contracts and checks that a real model's answers must pass,
 * so that the development backend cannot drift from the skills. Each test builds an input and
 * hands it to `answerOf`, which parses it, writes the answer, checks it and renders its formulas
 * with KaTeX. The tests then look at what the contracts leave open, such as counts by level,
 * length and the scope of an edit. The deck test is a chain: the outline feeds the slides, and
 * both feed the edits.
 */
import katex from "katex";
import "katex/contrib/mhchem";
import { expect, test } from "vitest";
import { normalizeFigure } from "#core/artifact/figures/normalize.ts";
import { SUBJECT_NAMES, type Subject } from "#core/base/subjects.ts";
import { ExamItemsOutput } from "#core/exam/skills.ts";
import { DECK_KNOWLEDGE_SLIDES, type DeckOutlineOutput } from "#core/teach/deck-skills.ts";
import { SHORT_BODY_CHARS } from "#core/teach/lesson-model.ts";
import { lookupSkill, SkillRegistry } from "#main/ai/skills/registry.ts";
import type { Target } from "../twists.ts";
import { ANSWERS } from "./table.ts";

/**
 * Collects strings at any depth. Numbers, booleans and null have no entries to walk, so they add
 * nothing.
 */
const textsOf = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsOf);

/** The answer, once it has passed what the answer of a real model must pass. */
function answerOf(skillId: Target, given: unknown) {
  const { spec, outputContract, checkOutput } = lookupSkill(skillId)!;
  const input = spec.inputContract.parse(given);
  const output = outputContract.parse(ANSWERS[skillId]!.write(input));
  // An empty list means no complaint. A skill without `checkOutput` would give undefined and fail
  // here.
  expect(checkOutput?.(input, output)).toEqual([]);
  // Takes what stands between two dollar signs. An odd dollar sign in a text would shift the pairs
  // and send prose to KaTeX, which throws on what it cannot accept in strict mode.
  for (const [, formula] of textsOf(output).flatMap((text) => [...text.matchAll(/\$([^$]+)\$/g)])) {
    katex.renderToString(formula!, { strict: "error" });
  }
  return output;
}

test("every skill that a tool on this machine can answer has a made-up answer", () => {
  const unanswered = SkillRegistry.filter(({ skillId, stream }) => !stream && !ANSWERS[skillId]);
  expect(unanswered.map(({ skillId }) => skillId)).toEqual([]);
});

/**
 * Chosen to reach each branch of `fieldOf`: grade 4 gets arithmetic, the four topics of grade 10
 * get one field of mathematics each, then come the sciences, and history falls back to questions
 * about the topic itself.
 */
const TOPICS: [Subject, number, string][] = [
  ["toan", 4, "Phân số"],
  ["toan", 10, "Tập hợp"],
  ["toan", 10, "Hàm số bậc hai"],
  ["toan", 10, "Hệ thức lượng trong tam giác"],
  ["toan", 10, "Xác suất"],
  ["vatly", 10, "Chuyển động"],
  ["hoahoc", 10, "Phản ứng"],
  ["sinhhoc", 10, "Tế bào"],
  ["khtn", 9, "Năng lượng"],
  ["lichsu", 10, "Văn minh Đại Việt"],
];

test.each(TOPICS)("the questions for %s %i, %s fill the matrix", (mon, lop, chuDe) => {
  const yccd = [1, 2].map((n) => ({ ma: `toan.10.1.1.${n}`, text: `Nêu được ý thứ ${n}` }));
  const { questions } = ExamItemsOutput.parse(
    answerOf("k12.exam.items", {
      ...{ mon, monTen: SUBJECT_NAMES[mon], lop, chuong: [], hinhThuc: "tn", thangDiem: 10, doKhoTong: "cao" },
      phan: { so: 1, tren: 1 },
      rows: [{ id: "R2", chuDe, cau: [12, 10, 6, 2], yccd }],
      essays: [{ row: "R2", mucDo: 3, diem: 150 }],
      ghiChu: "",
    }),
  );
  // The essay has level 3 too and is counted among the 6 rather than added to them, so the total
  // stays 30.
  expect([1, 2, 3, 4].map((level) => questions.filter(({ mucDo }) => mucDo === level).length)).toEqual([12, 10, 6, 2]);
  // An array must match in length as well, so this also says that there is exactly one essay.
  expect(questions.filter(({ loai }) => loai === "tl")).toMatchObject([{ mucDo: 3 }]);
  for (const question of questions) {
    expect(question.deBai).toContain("Minh họa");
    if (question.hinh) expect(normalizeFigure(question.hinh)).not.toBeNull();
    // Equal options would shrink the set; this guards the filling up in `numeric`.
    if (question.loai === "tn") expect(new Set(question.phuongAn).size).toBe(4);
  }
});

test.each(TOPICS)("the lesson plan for %s %i, %s is long enough to be kept", (mon, lop, chuDe) => {
  const topic = { mon, monTen: SUBJECT_NAMES[mon], lop, chuong: "Một", chuDe, tenBai: chuDe, yccd: [], ghiChu: "" };
  const body = answerOf("k12.lesson.body", { ...topic, soTiet: 1, phut: 45 });
  // Returning undefined from the replacer drops the key, so the long markup of a drawing cannot
  // make a short plan pass.
  const withoutFigures = JSON.parse(JSON.stringify(body, (key, value) => (key === "hinh" ? undefined : value)));
  expect(textsOf(withoutFigures).join("").length).toBeGreaterThan(SHORT_BODY_CHARS);
});

test.each(TOPICS)("the slide parts for %s %i, %s pass their checks", (mon, lop, chuDe) => {
  const topic = { mon, monTen: SUBJECT_NAMES[mon], lop, chuong: "Một", chuDe, tenBai: chuDe, yccd: [], ghiChu: "" };
  answerOf("k12.slide.knowledge", { ...topic, soNhom: 4, soSlide: DECK_KNOWLEDGE_SLIDES });
  answerOf("k12.slide.practice", { ...topic, quiz: [3, 4, 2, 1] });
  answerOf("k12.slide.theme", { moTa: chuDe });
});

test.each([
  ["soạn giáo án hóa học 11 bài cân bằng hoá, nhiều thí nghiệm", { mon: "hoahoc", lop: 11, thieu: [] }],
  ["Định lí Pythagore cho lớp 8A1", { mon: "toan", lop: 8, chuDe: "Định lí Pythagore", thieu: ["mon"] }],
  ["làm slide thật đẹp", { vietLai: "", chuDe: "", thieu: ["mon", "lop", "noi_dung"] }],
])("the brief of: %s", (cau, brief) => {
  expect(answerOf("k12.teach.brief", { loai: "lesson", cau })).toMatchObject(brief);
});

const TEMPLATE = { mau: ["#c00000", "#101820"], phong: { tieuDe: "Arial", than: "Arial" }, coLogo: true, coNen: false };

test.each([
  ["k12.deck", null],
  ["k12.deck2", null],
  ["k12.deck2", TEMPLATE],
] as const)("the deck of %s is planned, written and edited, with the template %o", (family, mau) => {
  // The `<` in the lesson's name tries out how the answers put a name into markup.
  const lesson = {
    mon: "toan",
    monTen: "Toán",
    lop: 10,
    chuong: "Một",
    chuDe: "Hai",
    tenBai: "A < B",
    yccd: [],
    ghiChu: "",
  };
  const onKit = family === "k12.deck2";
  // Spreading `false` adds no key, so `loi` is sent for the second family alone.
  const wish = { soSlide: DECK_KNOWLEDGE_SLIDES, quiz: [3, 4, 2, 1], giaoAn: null, ...(onKit && { loi: null }) };
  const { giaoDien, slides } = answerOf(`${family}.outline`, { ...lesson, ...wish, mau }) as DeckOutlineOutput;
  const deck = { ...lesson, giaoDien, mau, ...(onKit && { coChu: "thuong" }) };
  const written = slides.map((_, at) =>
    answerOf(`${family}.slide`, { ...deck, danBai: slides, viTri: at + 1, yeuCau: null, truoc: null, loi: null }),
  );
  // One mark for each quiz question over the whole deck: 3 + 4 + 2 + 1 = 10.
  expect(
    textsOf(written)
      .join("")
      .match(/data-lx-cau/g),
  ).toHaveLength(10);

  // The edit skills get a shorter outline than the slide skills. Setting `noi` to undefined
  // removes it, as the JSON round trip on the next line drops such keys.
  const danBai = slides.map(({ y, hinh, tuongTac, ghiChu, ...line }) => (onKit ? { ...line, noi: undefined } : line));
  // `viTri` counts from 1, so position 2 goes with `written[1]`; the two must change together.
  const open = { ...deck, danBai: JSON.parse(JSON.stringify(danBai)), viTri: 2, slide: written[1], lichSu: [] };
  const edits = ["Sao thế?", "Thêm ví dụ", "Đổi màu", "Viết lại cả bộ"].map((yeuCau) =>
    answerOf(`${family}.edit`, { ...open, yeuCau }),
  );
  // In the order of the wishes: a question changes nothing, an added example touches one slide,
  // and new colours or a rewrite concern the whole deck.
  expect(edits).toMatchObject([{ phamVi: "khong" }, { phamVi: "slide" }, { phamVi: "bo" }, { phamVi: "bo" }]);
});
