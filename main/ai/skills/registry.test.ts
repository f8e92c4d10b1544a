/*
 * Checks the registered skills from the outside: which edition a generation gets, the exact text
 * of the user turns, and how answers are repaired and judged. Small fixtures are shared, and each
 * test overrides just the fields it is about. `turnOf` gives the text of a turn, and `judgeAnswer`
 * gives the repaired output with its problem codes. An answer that breaks its contract throws,
 * whereas one that fails a later check comes back with codes, so the tests expect either an
 * exception or a list.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { SKILL_CATALOGUE } from "#core/ai/skills.ts";
import type { TeachBrief } from "#core/teach/brief-skill.ts";
import type { SlideThemeOutput } from "#core/teach/theme-skill.ts";
import { lessonBody } from "#core/testing/teach.ts";
import { judgeAnswer, LESSON, turnOf } from "../../testing/skills.ts";
import { promptText } from "./prompts.ts";
import { localPromptVersion, lookupSkill } from "./registry.ts";
import { textGuard } from "./text-guard.ts";

// Names the single school skill of the catalogue that has no local version, so adding one to the
// catalogue without registering it fails here. "constructor" is a key that plain objects inherit;
// the lookup must not take it for a skill.
test("every school skill but one runs locally", () => {
  const missing = SKILL_CATALOGUE.filter(({ level, skillId }) => level === "k12" && !lookupSkill(skillId));
  expect(missing.map(({ skillId }) => skillId)).toEqual(["k12.slide.complete"]);
  expect(localPromptVersion("constructor")).toBeUndefined();
});

// One generation earlier must still get the g1 prompt. The cached version is asked for without a
// generation, so it must be the hash of the present file.
test.each([
  ["k12.exam.items", 4],
  ["k12.lesson.body", 6],
  ["k12.slide.knowledge", 3],
  ["k12.slide.practice", 3],
])("%s has its present prompt from generation %i on", (skillId, generation) => {
  const present = promptText(`${skillId}.md`);
  expect(lookupSkill(skillId, generation - 1)?.prompt).toBe(promptText(`${skillId}.g1.md`));
  expect(lookupSkill(skillId, generation)?.prompt).toBe(present);
  expect(localPromptVersion(skillId)).toBe(createHash("sha256").update(present).digest("hex"));
});

// A line feed is a fault only inside a single-dollar formula; display formulas, lone dollars and
// escaped dollars allow it. The last case shows that nested lists and objects are searched, and
// that the tab and the carriage return together give one code.
test.each([
  ["a line feed between formulas", "$a$\n$b$", []],
  ["a line feed in a display formula", "$$a\nb$$", []],
  ["a line feed after a lone dollar", "5$\nhết", []],
  ["a line feed between escaped dollars", "A\\$1\n\\$B2", []],
  ["a line feed in a formula, and a tab", ["$a\nb$", { b: "\t" }, "\r"], ["text.math", "text.control"]],
])("text guard: %s", (_, value, codes) => expect(textGuard({ value })).toEqual(codes));

const EXAM = { mon: "toan", monTen: "Toán", lop: 10 };
/**
 * Chosen to reach the fallbacks: no chapters, a row without questions or outcomes, and a note with
 * a line break and blanks around it. The 250 of the essay stands for 2,5 points.
 */
const ITEMS = {
  ...EXAM,
  chuong: [],
  hinhThuc: "tn_tl",
  thangDiem: 10,
  doKhoTong: "cao",
  phan: { so: 1, tren: 2 },
  rows: [
    { id: "R1", chuDe: "Parabol", cau: [2, 0, 1, 0], yccd: [{ ma: "toan.10.3.2.1", text: "Vẽ được." }] },
    { id: "R2", chuDe: "Vectơ", cau: [0, 0, 0, 0], yccd: [] },
  ],
  essays: [{ row: "R1", mucDo: 3, diem: 250 }],
  ghiChu: " Dễ\r\nthôi ",
};
/**
 * `dapAn` is a position counted from 1, so 2 picks the second option, which here also reads "2".
 */
const CHOICE = { loai: "tn", row: "R1", mucDo: 1, deBai: "1 + 1?", phuongAn: ["1", "2", "3", "4"], dapAn: 2 };
/**
 * Has one question of each kind. The choice question carries a figure, and the essay has a line
 * break in its text, which the turn has to keep.
 */
const VERIFY = {
  ...EXAM,
  rows: [{ id: "R1", chuDe: "Số" }],
  questions: [
    { i: 1, ...CHOICE, hinh: { kieu: "bang", dong: [["x"]], moTa: "" } },
    { i: 2, loai: "tl", row: "R1", mucDo: 4, deBai: "Tính\nx.", huongDanCham: "x = 1", diem: 1000 },
  ],
};

test("the turn that asks for exam questions", () => {
  // The whole turn is compared, so a change in wording, order or spacing fails. The lines of the
  // template literal must start at the margin, since indentation would become part of the expected
  // text.
  expect(turnOf("k12.exam.items", ITEMS)).toBe(`YÊU CẦU: SINH NGÂN HÀNG CÂU HỎI
Môn: Toán. Lớp 10. Chương: không ghi.
Hình thức: Kết hợp trắc nghiệm và tự luận. Thang điểm 10.
Phần 1 trên 2 của đề.
Ma trận phần này (3 câu):
[R1] Parabol: Nhận biết 2, Vận dụng 1 (3 câu)
Yêu cầu cần đạt của [R1]:
- toan.10.3.2.1: Vẽ được.
[R2] Vectơ: không có câu (0 câu)
Yêu cầu cần đạt của [R2]: không có trong khung.
Tự luận: Bài 1 thuộc [R1] mức Vận dụng, 2,5 điểm.
Ghi chú của giáo viên: Dễ thôi
KẾ HOẠCH (JSON): {"rows":[{"id":"R1","cau":[2,0,1,0],"yccd":["toan.10.3.2.1"]},{"id":"R2","cau":[0,0,0,0],"yccd":[]}],"essays":[{"row":"R1","mucDo":3,"diem":250}]}`);
  expect(turnOf("k12.exam.items", { ...ITEMS, essays: [] })).toContain("\nTự luận: không có.\n");
});

test("the turn that asks to verify them", () => {
  // The essay counts in `n` but is absent from `tn` and `dapAn`, which list choice questions only.
  expect(turnOf("k12.exam.verify", VERIFY)).toBe(`YÊU CẦU: KIỂM CHỨNG ĐÁP ÁN
Môn: Toán. Lớp 10. Số câu: 2.
Chủ đề: [R1] Số
Câu 1 [R1, Nhận biết, trắc nghiệm]: 1 + 1?
Hình kèm câu 1: {"kieu":"bang","dong":[["x"]],"moTa":""}
1) 1
2) 2
3) 3
4) 4
Đáp án đang ghi: 2
Câu 2 [R1, Vận dụng cao, tự luận, 10,0 điểm]: Tính
x.
Hướng dẫn chấm: x = 1
CẤU TRÚC (JSON): {"n":2,"tn":[1],"dapAn":[2]}`);
});

const BODY = { ...LESSON, soTiet: 1, phut: 45 };

test("the turn that asks for a lesson plan", () => {
  // The outcomes are emptied to show both fallbacks at once: the remark in the prose and the empty
  // list in the JSON.
  expect(turnOf("k12.lesson.body", { ...BODY, yccd: [] })).toBe(`YÊU CẦU: SOẠN THÂN GIÁO ÁN
Môn: Toán. Lớp 10.
Chương: Hàm số
Chủ đề: Hàm số bậc hai
Tên bài dạy (trọng tâm): Parabol
Yêu cầu cần đạt của chủ đề: không có trong khung.
Ghi chú của giáo viên: (không có)
Thời lượng: 1 tiết, 45 phút; tổng số phút của bốn hoạt động bằng 45.
KHUNG (JSON): {"yccd":[],"phut":45}`);
});

test.each([
  ["a tab in its figure", { hinh: { moTa: "\t" } }, []],
  ["a row that was not asked for, and a tab", { row: "R9", deBai: "a\tb" }, ["questions.row", "text.control"]],
])("an exam question with %s", (_, change, problems) => {
  // `change` is spread last, so it overrides the valid question. A tab is accepted in the figure
  // but reported in the question text.
  const questions = [{ ...CHOICE, yccdMa: null, ...change }];
  expect(judgeAnswer("k12.exam.items", ITEMS, { questions }).problems).toEqual(problems);
});

test("a verification loses the changes that change nothing, but not those that are malformed", () => {
  // The first change has just a number and a reason and is dropped; the real one survives because
  // it has `dapAn`. With the unknown key `dap` the change is kept, so the contract throws.
  const judge = (...changes: object[]) => judgeAnswer("k12.exam.verify", VERIFY, { checked: 2, changes }).output;
  const real = { i: 2, lyDo: "Sai.", dapAn: 1 };
  expect(judge({ i: 1, lyDo: "Đúng." }, real)).toEqual({ checked: 2, changes: [real] });
  expect(() => judge({ i: 1, lyDo: "Sai.", dap: 1 })).toThrow();
});

test("a lesson plan is unnested, must fill its period, and may have long products from generation 7 on", () => {
  const { mucTieu, thietBi, hoatDong } = lessonBody();
  const judge = (change: object, generation?: number) => {
    const activities = hoatDong.map((activity) => ({ ...activity, yccd: [], ...change }));
    // Nests the equipment in the objectives and the activities in the equipment, so two moves are
    // needed before the contract can accept the plan.
    const nested = { mucTieu: { ...mucTieu, thietBi: { ...thietBi, hoatDong: activities } } };
    return judgeAnswer("k12.lesson.body", BODY, nested, generation).problems;
  };
  expect(judge({ phut: 11 })).toEqual(["hoatDong.phut"]);
  // Products of 3000 characters pass the contract of generation 7, while that of generation 6
  // throws, so the limit belongs to the contract and not to the later check.
  const long = { toChuc: Array(4).fill({ gvHs: "x", sanPham: "x".repeat(3000) }) };
  expect(judge(long, 7)).toEqual([]);
  expect(() => judge(long, 6)).toThrow();
});

test("the parts of a deck must have the groups, levels and cells that were asked for", () => {
  const roles = { viecGiaoVien: "x", viecHocSinh: "x" };
  const part = { tieuDe: "x", items: [{ kieu: "y", text: "x" }], ...roles, yccd: [] };
  const points = { items: ["x", "x"], ...roles };
  const nhom = Array(3).fill({ ten: "x", slides: [part] });
  // The answer has three groups whatever is asked, so asking for four reports "nhom".
  const knowledge = (soNhom: number) =>
    judgeAnswer(
      "k12.slide.knowledge",
      { ...LESSON, soNhom, soSlide: { min: 3, max: 5 } },
      { mucTieu: points, khoiDong: part, nhom, viDu: [part] },
    ).problems;
  expect([knowledge(3), knowledge(4)]).toEqual([[], ["nhom"]]);

  // Takes off `loai` and `row`, which belong to exam questions, and adds the fields that a
  // practice question has instead.
  const { loai, row, ...question } = { ...CHOICE, giaiThich: "x", yccd: null };
  const practice = (quiz: number[], cot: string[]) =>
    judgeAnswer(
      "k12.slide.practice",
      { ...LESSON, quiz },
      {
        quiz: [question, question, { ...question, mucDo: 3 }],
        luyenTap: part,
        btvn: part,
        tomTat: [{ tieuDe: "x", bang: { cot, hang: [["1", "2"]] }, ...roles }],
        tongKet: { tieuDe: "x", ...points },
      },
    ).problems;
  expect(practice([2, 0, 1, 0], ["a", "b"])).toEqual([]);
  // The answer has two questions of level 1 and one of level 3. The request also totals three but
  // wants [2, 1, 0, 0], so the levels are compared one by one. Three column headings over rows of
  // two cells give the second code.
  expect(practice([2, 1, 0, 0], ["a", "b", "c"])).toEqual(["quiz.mucDo", "tomTat.bang"]);
});

test("suggested looks get short names and upper-case colours, and must be legible and different", () => {
  const look = {
    ten: "x".repeat(45),
    coSo: "giay_ke",
    nhan: "#0a6c96",
    nhanPhu: "#b4500f",
    nen: "#ffffff",
    boChu: "noto",
    hoaTiet: "tron",
    thanhTieuDe: "dai",
    kieuThe: "vien",
    matDo: "gon",
  };
  // 20 letters, a blank and 19 letters make exactly 40, the limit for a name. Cutting off " cuối"
  // must keep the word that ends right at the limit, while the 45 letters without a blank are cut
  // inside the word.
  const fitting = `${"a".repeat(20)} ${"b".repeat(19)}`;
  // The second look differs from the first in its name alone, which counts as a duplicate. The
  // third has a yellow second accent on white, which is not legible.
  const goiY = [look, { ...look, ten: `${fitting} cuối` }, { ...look, ten: "Vàng", nhanPhu: "#ffee00" }];
  const { output, problems } = judgeAnswer<SlideThemeOutput>("k12.slide.theme", { moTa: "xanh" }, { goiY });
  expect(output.goiY.map(({ ten }) => ten)).toEqual(["x".repeat(40), fitting, "Vàng"]);
  expect(problems).toEqual(["goiY.nhanPhu", "goiY.trung"]);
});

// An unknown subject falls back to "gdcd", and the list loses duplicates and unknown words but
// keeps its order. A long name is cut after its sentence when that keeps enough, otherwise after a
// whole word: the full stop after "Ngắn" comes too early. In the last case "a" and 29 emojis make
// 59 units, and one unit more would be half an emoji.
test.each([
  ["lop", " 7 ", 7],
  ["mon", "Mĩ thuật", "gdcd"],
  ["thieu", ["lop", "gì", "lop", "mon"], ["lop", "mon"]],
  ["monTen", `${"a".repeat(30)}. ${"b ".repeat(30)}`, `${"a".repeat(30)}.`],
  ["monTen", `Ngắn. ${"a".repeat(40)} ${"b".repeat(30)}`, `Ngắn. ${"a".repeat(40)}`],
  ["monTen", `a${"😀".repeat(40)}`, `a${"😀".repeat(29)}`],
] as const)("a brief's %s is repaired: %j", (field, written, repaired) => {
  // A valid brief in which each case replaces one field, so the result shows the repair of that
  // field alone.
  const brief = { vietLai: "", mon: "toan", monTen: "Toán", lop: 10, chuDe: "", tenBai: "", thieu: [] };
  const input = { loai: "deck", cau: "bài parabol" };
  const { output } = judgeAnswer<TeachBrief>("k12.teach.brief", input, { ...brief, [field]: written });
  expect(output[field]).toEqual(repaired);
});
