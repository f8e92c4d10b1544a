/*
 * Runs the deck skills by id through two helpers: turnOf renders the turn for an input, and
 * judgeAnswer takes a model's answer and gives back the output and the problems found in it. The
 * fixtures below are small valid inputs which each test spreads and then changes. Turns are
 * compared as whole texts from the end of the lesson part on, so a changed word, line or order
 * fails a test. Answers are written with deliberate slips, to show which are repaired and which
 * are reported or thrown.
 */
import { expect, test } from "vitest";
import type { Kieu2OutlineOutput } from "#core/teach/deck-skills.ts";
import { judgeAnswer, KIT_LOOK, LESSON, outlineSlide as slide, turnOf } from "../../../testing/skills.ts";
import { DeckLayoutTemplates, layoutPlaceholders } from "./layouts.ts";

/**
 * The CRLF is deliberate: the edit turn is expected to show the two rules separated by a plain
 * line feed.
 */
const FREE_LOOK = { css: "a{}\r\nb{}", phong: { tieuDe: "Lexend", than: "Lora" } };
/**
 * It has no nen field, so a turn on it gets no background line unless a test adds one.
 */
const TEMPLATE = {
  mau: ["#0c3547", "#e1eef4"],
  phong: { tieuDe: "Georgia", than: "Arial" },
  coLogo: true,
  coNen: false,
};
/**
 * With no quiz questions asked for, the kit outlines below can be judged without quiz slides.
 */
const OUTLINE = { ...LESSON, soSlide: { min: 1, max: 2 }, quiz: [0, 0, 0, 0], giaoAn: null, mau: null };
const SLIDE = {
  ...LESSON,
  giaoDien: KIT_LOOK,
  coChu: "lon",
  mau: null,
  viTri: 1,
  yeuCau: null,
  truoc: null,
  loi: null,
};
const CODE = { html: "<p>x</p>", js: "", ghiChu: "" };
/**
 * The line break in the request must come out as a space, "Chèn vào", within one line of the turn.
 */
const EDIT = { ...LESSON, viTri: 1, slide: CODE, yeuCau: "Chèn\nvào", lichSu: [] };

/**
 * Cuts off the lesson lines, which end with the teacher's empty note. If that marker is missing
 * the result is undefined and the comparison fails.
 */
const afterLesson = (turn: string) => turn.split("Ghi chú của giáo viên: (không có)\n")[1];

test("the turn that asks for a kit outline on a template, a second time", () => {
  // coNen stays false while nen is set, so both background lines must appear, the second with a
  // dark ground but no colour.
  const mau = { ...TEMPLATE, nen: { mau: null, toi: true } };
  // The zeros in quiz are levels without questions: the turn names only the 3 and the 2, and adds
  // them up to 5. A filled loi is what makes this a second attempt.
  const input = { ...OUTLINE, lop: 5, quiz: [3, 0, 2, 0], mau, giaoAn: "I.\nII.", loi: ["Nhạt"] };
  // Taken from the layout table itself, so rewording a layout's description doesn't break this
  // test, but a changed line format does.
  const layouts = Object.entries(DeckLayoutTemplates).map(([layout, { dung }]) => `- ${layout}: ${dung}`);
  expect(
    afterLesson(turnOf("k12.deck2.outline", input)),
  ).toBe(`Số slide kiến thức và ví dụ (kien_thuc, vi_du) cộng lại: từ 1 đến 2; cả bộ tối đa 10 slide.
Câu trắc nghiệm: Nhận biết 3, Vận dụng 2 (5 câu).
Giao diện: theo mẫu PowerPoint của giáo viên.
Màu của mẫu (app đặt sẵn thành biến CSS): --lx-mau-1: #0c3547, --lx-mau-2: #e1eef4.
Phông của mẫu: tiêu đề "Georgia", thân "Arial".
Mẫu có logo: app đặt logo ở góc trên bên phải của mọi slide.
Mẫu không có ảnh nền hay màu nền riêng.
Nền của mẫu: không có màu nền riêng, nền tối: chữ và nét vẽ phải sáng.
Cỡ chữ của bộ: thang lớn
CÁC MẪU BỐ CỤC:
${layouts.join("\n")}
LỖI APP ĐO ĐƯỢC Ở BẢN TRƯỚC (sửa hết):
- Nhạt
GIÁO ÁN ĐÃ DUYỆT CỦA BÀI:
I.
II.
HẾT GIÁO ÁN.
KHUNG (JSON): {"soSlide":{"min":1,"max":2},"toiDa":10,"quiz":[3,0,2,0]}`);
});

test("the turn that asks to write a kit slide again", () => {
  const danBai = [slide({ boCuc: "hinh_lon", tuongTac: true, noi: true })];
  // The request is expected trimmed. An empty loi must add no error block, while the empty script
  // of the earlier version still gets its block.
  const input = { ...SLIDE, danBai, yeuCau: " To hơn ", truoc: { html: "<p>", js: "" }, loi: [] };
  expect(
    afterLesson(turnOf("k12.deck2.slide", input)),
  ).toBe(`Giao diện: AI tự làm giao diện theo môn, lớp và chủ đề (giáo viên không dùng mẫu).
Hướng thiết kế của bộ: Vòi phun nước.
Màu theo vai: nền sáng var(--lx-nen) #f0f7fa; nền sáng thứ hai var(--lx-nen2) #e1eef4; màu đậm var(--lx-dam) #0c3547; chữ var(--lx-chu) #111111; chữ phụ var(--lx-chu-phu) #555555; màu nhấn var(--lx-nhan) #0a6c96; nét kẻ var(--lx-vien) #cccccc; chữ trên nền đậm var(--lx-tren-dam); chữ trên nền nhấn var(--lx-tren-nhan).
Kiểu thẻ: viền mảnh, không bóng; bo góc 8 px.
Cỡ chữ năm bậc lx-co-1 đến lx-co-5 (thang lớn, px): 96, 56, 38, 30, 22; con số lớn .lx-so-lon: 168 px.
Phông của bộ: tiêu đề "Oswald", thân "Lora".
CSS RIÊNG CỦA BỘ: không có.
DÀN BÀI CỦA BỘ (1 slide):
1. [kien_thuc] Đỉnh (tương tác): Điểm thấp nhất. (mẫu bố cục hinh_lon, nền sang, biến hình từ slide trước)
SLIDE CẦN VIẾT: slide 1, loại kien_thuc, mẫu bố cục hinh_lon, nền sang, tương tác: có, biến hình từ slide trước.
Tiêu đề: Đỉnh
Ý chính: Điểm thấp nhất.
Hình hoặc tương tác dự định: (không ghi)
Ghi chú cho giáo viên trong dàn bài: (không có)
KHUNG HTML CỦA MẪU BỐ CỤC NÀY (giữ cấu trúc và các lớp lx-, thay chữ trong ngoặc vuông):
${DeckLayoutTemplates.hinh_lon.khung}
HẾT KHUNG.
Yêu cầu của giáo viên cho slide này: "To hơn"
BẢN TRƯỚC CỦA SLIDE NÀY (viết lại cả slide, sửa đúng chỗ):
HTML TRƯỚC:
<p>
HẾT HTML TRƯỚC.
JS TRƯỚC:

HẾT JS TRƯỚC.
KHUNG (JSON): {"viTri":1,"loai":"kien_thuc","tuongTac":true,"sua":true}`);
  // The outline has one slide, so position 2 is refused before a turn is rendered.
  expect(() => turnOf("k12.deck2.slide", { ...input, viTri: 2 })).toThrow("viTri ngoài dàn bài");
});

test("the turn that asks to insert a graph, from a caller that says nothing of a template", () => {
  const graph = { ham: [{ f: "x^2", nhan: "P" }], x: [-1.5, 2], y: [0, 4], diem: [{ x: 1, y: 1, nhan: "A" }] };
  // The input has no mau key at all, rather than a null one, and the turn must then be silent
  // about the look's origin. The empty moTa is told as a missing description.
  const input = {
    ...EDIT,
    giaoDien: FREE_LOOK,
    danBai: [{ loai: "vi_du", tieuDe: "Đỉnh" }],
    lichSu: [{ vai: "gv", text: "Chào" }],
    hinh: { kieu: "do_thi", ...graph, trucY: "s", moTa: "" },
  };
  expect(afterLesson(turnOf("k12.deck.edit", input))).toBe(`Phông của bộ: tiêu đề "Lexend", thân "Lora".
CSS CỦA BỘ (app đã nạp trên mọi slide):
a{}
b{}
HẾT CSS.
DÀN BÀI CỦA BỘ (1 slide):
1. [vi_du] Đỉnh
SLIDE ĐANG MỞ: slide 1, loại vi_du.
HTML:
<p>x</p>
HẾT HTML.
JS:

HẾT JS.
Ghi chú cho giáo viên của slide: (không có)
TRAO ĐỔI GẦN ĐÂY:
Giáo viên: Chào
HÌNH CẦN CHÈN (hình vẽ SVG): (không có mô tả)
ĐỒ THỊ (vẽ bằng SVG trong slide):
- y = x^2, nhãn "P"
Trục x từ -1.5 đến 2; trục y từ 0 đến 4, tên "s".
Điểm: A (1; 1).
LỜI GIÁO VIÊN: "Chèn vào"
KHUNG (JSON): {"viTri":1,"soSlide":1}`);
});

/** The slides between a cover and a closing slide that break every rule about them. */
function judgeKitOutline(middle: object[], giaoDien: object = KIT_LOOK) {
  // Used for both the first and the last slide, where neither interaction nor an accent background
  // may stay.
  const edge = slide({ tuongTac: true, nen: "nhan" });
  const slides = [{ ...edge, noi: true }, ...middle.map((change) => ({ ...slide(), ...change })), edge];
  return judgeAnswer<Kieu2OutlineOutput>("k12.deck2.outline", { ...OUTLINE, loi: null }, { giaoDien, slides });
}

test("a kit outline is brought within the rules of the kit", () => {
  // " True" checks that a boolean written as text, with a space and a capital, is still read.
  const marked = { tuongTac: " True", nen: "nhan", noi: true };
  const { output, problems } = judgeKitOutline([
    { ...marked, loai: "quiz" },
    { ...marked, boCuc: "trac_nghiem" },
    { ...marked, boCuc: "bang" },
    { ...marked, boCuc: "lạ", loai: "lạ", y: null, thua: 1 },
    { ...marked, boCuc: "bia" },
  ]);
  expect(problems).toEqual([]);
  expect(output.slides.map(({ boCuc, nen, tuongTac, noi }) => [boCuc, nen, tuongTac, noi])).toEqual([
    ["bia", "dam", false, false],
    ["trac_nghiem", "nhan", true, true],
    ["chu_hinh", "sang", true, true],
    ["hinh_lon", "sang", true, false],
    ["chu_hinh", "sang", true, false],
    ["phat_bieu", "sang", false, false],
    ["cam_on", "dam", false, false],
  ]);
});

test("only slides that plan a picture are made interactive, the roomiest first", () => {
  const pictured = ["chu_hinh", "cac_buoc", "bang", "hinh_lon"].map((boCuc) => ({ boCuc, hinh: "Parabol" }));
  const interactive = judgeKitOutline(pictured).output.slides.filter(({ tuongTac }) => tuongTac);
  // Two are missing, and hinh_lon is picked before cac_buoc. The list shows deck order, not the
  // order of picking; bang can't be picked at all.
  expect(interactive.map(({ boCuc }) => boCuc)).toEqual(["cac_buoc", "hinh_lon"]);
  // A picture plan of one space counts as none, so only one slide can be made interactive and the
  // minimum of two is reported.
  expect(judgeKitOutline([{ hinh: "Parabol" }, { hinh: " " }]).problems).toEqual([
    "Dàn bài có 1 slide tương tác, cần từ 2 đến 4",
  ]);
});

test("the slips of a kit look are repaired, a missing colour is not", () => {
  const { kieu2 } = KIT_LOOK;
  // Each call changes only palette colours; the other slips are the same every time. The radius
  // "12" must come out as the kit's 8, and the unknown field must vanish.
  const judge = (mau: object) =>
    judgeKitOutline([{}], {
      css: "p{font-size:9px}",
      phong: { tieuDe: "oswald", than: "Georgia" },
      kieu2: { ...kieu2, mau: { ...kieu2.mau, ...mau }, the: "lạ", bo: "12", vao: undefined, thua: 1 },
    }).output.giaoDien;
  // " CCC" becomes the kit's six-digit #cccccc and an empty nhan2 becomes null. Georgia as the
  // body font is replaced by Noto Serif.
  expect(judge({ vien: " CCC", nhan2: "" })).toEqual({ ...KIT_LOOK, phong: { tieuDe: "Oswald", than: "Noto Serif" } });
  expect(() => judge({ vien: undefined })).toThrow();
});

test("a free outline is not repaired", () => {
  // Takes off the fields that only a kit outline has.
  const { boCuc, nen, noi, ...line } = slide({ loai: "vi_du", tuongTac: true });
  // The slides sit inside the look on purpose: they must be moved out before the contract can
  // accept the answer.
  const answer = { giaoDien: { ...FREE_LOOK, css: "a{b:URL(x)}", slides: Array(11).fill(line) } };
  // All eleven interactive slides are reported and none is switched off, unlike in a kit outline.
  // The capitals in URL( don't hide it.
  expect(judgeAnswer("k12.deck.outline", { ...OUTLINE, quiz: [3, 0, 0, 0] }, answer).problems).toEqual([
    "Dàn bài có 11 slide, quá 10 slide",
    "Dàn bài chưa có slide kiến thức",
    "Dàn bài có 11 slide tương tác, cần từ 2 đến 4",
    "Dàn bài chưa có slide trắc nghiệm",
    "CSS có url(, không được dùng",
  ]);
});

test("a kit slide may keep no placeholder of its own skeleton", () => {
  const judge = (boCuc: "bia" | "bang") =>
    judgeAnswer(
      "k12.deck2.slide",
      { ...SLIDE, danBai: [slide({ boCuc })] },
      { ...CODE, html: "<h1>[Tên bài học, tối đa 50 ký tự]</h1>" },
    ).problems;
  // The same heading is a placeholder of the cover's skeleton but not of the table's, so only the
  // first is refused.
  expect([judge("bia"), judge("bang")]).toEqual([["Slide còn chữ giữ chỗ trong ngoặc vuông của khung"], []]);
  expect(layoutPlaceholders("bang")).toHaveLength(18);
});

test("an edit of the whole deck keeps to the kit, the template and the outline", () => {
  const danBai = [{ loai: "bia", tieuDe: "Parabol", boCuc: "bia", nen: "dam" }];
  const input = { ...EDIT, giaoDien: KIT_LOOK, coChu: "thuong", danBai, mau: TEMPLATE };
  // #44626F is neither one of the template's two colours nor neutral.
  const kieu2 = { ...KIT_LOOK.kieu2, mau: { ...KIT_LOOK.kieu2.mau, chuPhu: "#44626F" } };
  // lamLai is put one level deeper than the look, within kieu2, and must still be found. It names
  // slide 2 of a one-slide outline.
  const giaoDien = { ...KIT_LOOK, css: "p{font-size:9px}", kieu2: { ...kieu2, lamLai: { viTri: [2], yeuCau: "" } } };
  // The font size is reported here, where the outline repair would have removed it. The kit's own
  // accent colour fails too, since the template doesn't contain it.
  expect(judgeAnswer("k12.deck2.edit", input, { traLoi: "", phamVi: "bo", slide: null, giaoDien }).problems).toEqual([
    "CSS của bộ đặt cỡ chữ, không được dùng",
    "Màu chuPhu phải là màu của mẫu hoặc một màu trung tính",
    "Màu nhan phải là một màu của mẫu",
    "lamLai có slide không có trong dàn bài",
  ]);
});
