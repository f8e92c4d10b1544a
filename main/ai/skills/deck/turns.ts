/** The user turns of the deck skills: for the outline, for one slide, and for an edit of the open slide. */

import type { Figure, GraphFigure } from "#core/artifact/figure.ts";
import { sum } from "#core/base/lists.ts";
import { sizeClassForGrade } from "#core/teach/deck-look.ts";
import {
  DECK_EDIT_HEADER,
  DECK_OTHER_SLIDES,
  DECK_OUTLINE_HEADER,
  DECK_SLIDE_HEADER,
  type DeckEditFrame,
  type DeckEditInput,
  type DeckOutlineFrame,
  type DeckOutlineInput,
  type DeckSlideFrame,
  type DeckSlideInput,
  type Kieu2EditInput,
  type Kieu2OutlineInput,
  type Kieu2OutlineSlide,
  type Kieu2SlideInput,
  type OutlineSlide,
} from "#core/teach/deck-skills.ts";
import { SLIDE_LAYOUTS } from "#core/teach/slide.ts";
import {
  lessonHeaderLines,
  levelCounts,
  lineOr,
  machineLine,
  oneLine,
  quoted,
  textBlock,
  turnText,
} from "../turn-lines.ts";
import { DeckLayoutTemplates } from "./layouts.ts";
import { deck2LookLines, deckLookLines, SCALE_NAMES, templateLines } from "./look-lines.ts";

/**
 * The helpers that take either form can read just the fields that both share. What differs between
 * the two forms, such as layouts and backgrounds, stays in the two render functions.
 */
type SlideRequest = DeckSlideInput | Kieu2SlideInput;
type EditRequest = DeckEditInput | Kieu2EditInput;

const MORPH_NOTE = "biến hình từ slide trước";

/**
 * Null and an empty list both give no lines, so the heading never stands without an error under
 * it.
 */
const measuredErrorLines = (errors: string[] | null) =>
  errors?.length ? ["LỖI APP ĐO ĐƯỢC Ở BẢN TRƯỚC (sửa hết):", ...errors.map((error) => `- ${oneLine(error)}`)] : [];

/**
 * Shared by both outline turns. `extraLines` go after the template and before the lesson plan, so
 * the plan, which can be long, stays the last block ahead of the machine line.
 */
function deckOutlineLines(input: DeckOutlineInput, extraLines: string[]) {
  const { quiz, mau, giaoAn } = input;
  const { min, max } = input.soSlide;
  // `min` and `max` count just the knowledge and example slides; the limit for the whole deck adds
  // `DECK_OTHER_SLIDES`. With 3 and 5 the line says "từ 3 đến 5" and a total of 5 plus that
  // constant.
  const range = `từ ${min} đến ${max}; cả bộ tối đa ${max + DECK_OTHER_SLIDES} slide`;
  return [
    DECK_OUTLINE_HEADER,
    ...lessonHeaderLines(input),
    `Số slide kiến thức và ví dụ (kien_thuc, vi_du) cộng lại: ${range}.`,
    sum(quiz) === 0 ? "Câu trắc nghiệm: không có." : `Câu trắc nghiệm: ${levelCounts(quiz)} (${sum(quiz)} câu).`,
    ...templateLines(mau),
    ...extraLines,
    ...(giaoAn === null
      ? ["Giáo án: không có; soạn theo yêu cầu cần đạt và kiến thức sách giáo khoa."]
      : textBlock("GIÁO ÁN ĐÃ DUYỆT CỦA BÀI:", giaoAn, "HẾT GIÁO ÁN.")),
  ];
}

/**
 * Gives as JSON the limits that `deckOutlineLines` states in prose. `toiDa` is the same sum as the
 * total there, so the two have to change together or the turn contradicts itself.
 */
const deckOutlineMachineLine = ({ soSlide: { min, max }, quiz }: DeckOutlineInput) =>
  machineLine<DeckOutlineFrame>({ soSlide: { min, max }, toiDa: max + DECK_OTHER_SLIDES, quiz });

export const renderDeckOutlineTurn = (input: DeckOutlineInput) =>
  turnText(...deckOutlineLines(input, []), deckOutlineMachineLine(input));

/**
 * Adds the type size, the choice of layouts and the measured errors to the shared outline lines.
 * The size is derived here from the grade, whereas the slide and edit turns of this form take it
 * from `coChu`.
 */
export function renderDeck2OutlineTurn(input: Kieu2OutlineInput) {
  const kitLines = [
    `Cỡ chữ của bộ: ${SCALE_NAMES[sizeClassForGrade(input.lop)]}`,
    "CÁC MẪU BỐ CỤC:",
    ...SLIDE_LAYOUTS.map((layout) => `- ${layout}: ${DeckLayoutTemplates[layout].dung}`),
    ...measuredErrorLines(input.loi),
  ];
  return turnText(...deckOutlineLines(input, kitLines), deckOutlineMachineLine(input));
}

/** The outline of an edit names only kind and title. */
type OutlineLine = Pick<OutlineSlide, "loai" | "tieuDe"> & Partial<OutlineSlide>;

/**
 * Serves the slide turns, which have full outline slides, and the edit turns, whose entries may
 * have no more than kind and title. `suffix` lets a caller add notes of its own to each line;
 * without one, nothing is added.
 */
const outlineListLines = <Slide extends OutlineLine>(slides: Slide[], suffix: (slide: Slide) => string = () => "") => [
  `DÀN BÀI CỦA BỘ (${slides.length} slide):`,
  ...slides.map((slide, index) => {
    // An entry without `tuongTac` is printed like one where it is false.
    const title = `${oneLine(slide.tieuDe)}${slide.tuongTac ? " (tương tác)" : ""}`;
    const idea = slide.y === undefined ? "" : `: ${oneLine(slide.y)}`;
    // Numbers start at 1, as `viTri` does, so the model can match the slide it is asked for with
    // its line here. An interactive second slide reads "2. [vi_du] title (tương tác): idea",
    // followed by the suffix.
    return `${index + 1}. [${slide.loai}] ${title}${idea}${suffix(slide)}`;
  }),
];

/**
 * Asks for just the two fields it prints, so it accepts the shorter outline entries of an edit as
 * well as full slides.
 */
const layoutNote = ({ boCuc, nen }: Pick<Kieu2OutlineSlide, "boCuc" | "nen">) => `mẫu bố cục ${boCuc}, nền ${nen}`;
/**
 * Brings its own leading comma, so callers append it directly and a slide without the transition
 * leaves no stray separator.
 */
const morphNote = ({ noi }: Kieu2OutlineSlide) => (noi ? `, ${MORPH_NOTE}` : "");
const interactionNote = ({ tuongTac }: OutlineSlide) => `tương tác: ${tuongTac ? "có" : "không"}`;

/**
 * `viTri` counts from 1, so 1 reads `danBai[0]`. Position 0 or one past the end finds nothing and
 * throws, because a slide cannot be written without its plan; `builder` tells which turn failed.
 */
function slideToWrite<Slide>({ danBai, viTri }: { danBai: Slide[]; viTri: number }, builder: string) {
  const slide = danBai[viTri - 1];
  if (!slide) throw new Error(`${builder}: slide ${viTri} không có trong dàn bài`);
  return slide;
}

const slidePlanLines = ({ tieuDe, y, hinh, ghiChu }: OutlineSlide) => [
  `Tiêu đề: ${oneLine(tieuDe)}`,
  `Ý chính: ${oneLine(y)}`,
  `Hình hoặc tương tác dự định: ${lineOr(hinh, "(không ghi)")}`,
  `Ghi chú cho giáo viên trong dàn bài: ${lineOr(ghiChu, "(không có)")}`,
];

/**
 * The three parts are independent: the teacher's wish, the previous version and its measured
 * errors. A blank wish counts as none, and a first writing with neither version nor errors adds no
 * lines.
 */
const redoLines = ({ yeuCau, truoc, loi }: SlideRequest) => [
  ...(yeuCau?.trim() ? [`Yêu cầu của giáo viên cho slide này: ${quoted(yeuCau.trim())}`] : []),
  ...(truoc
    ? [
        "BẢN TRƯỚC CỦA SLIDE NÀY (viết lại cả slide, sửa đúng chỗ):",
        ...textBlock("HTML TRƯỚC:", truoc.html, "HẾT HTML TRƯỚC."),
        ...textBlock("JS TRƯỚC:", truoc.js, "HẾT JS TRƯỚC."),
      ]
    : []),
  ...measuredErrorLines(loi),
];

/**
 * `sua` tells a rewrite from a first writing. Either a previous version or an error list sets it,
 * while the teacher's wish alone does not. The test is against null, so a first writing must pass
 * null for both and not leave them undefined.
 */
const slideMachineLine = ({ viTri, truoc, loi }: SlideRequest, { loai, tuongTac }: OutlineSlide) =>
  machineLine<DeckSlideFrame>({ viTri, loai, tuongTac, sua: truoc !== null || loi !== null });

/**
 * Looks up the slide first, so a wrong position throws before any text is built. The whole outline
 * comes before the one slide to write, which lets the model see what its neighbours cover.
 */
export function renderDeckSlideTurn(input: DeckSlideInput) {
  const slide = slideToWrite(input, "renderDeckSlideTurn");
  return turnText(
    DECK_SLIDE_HEADER,
    ...lessonHeaderLines(input),
    ...templateLines(input.mau),
    ...deckLookLines(input.giaoDien),
    ...outlineListLines(input.danBai),
    `SLIDE CẦN VIẾT: slide ${input.viTri}, loại ${slide.loai}, ${interactionNote(slide)}.`,
    ...slidePlanLines(slide),
    ...redoLines(input),
    slideMachineLine(input, slide),
  );
}

/**
 * Follows the order of `renderDeckSlideTurn`, but also shows the layout and background of each
 * outline slide, and gives the HTML frame of the layout that the outline chose for this one.
 */
export function renderDeck2SlideTurn(input: Kieu2SlideInput) {
  const slide = slideToWrite(input, "renderDeck2SlideTurn");
  // The morph note goes last because it may be empty. A full result reads "mẫu bố cục …, nền …,
  // tương tác: có, biến hình từ slide trước".
  const traits = `${layoutNote(slide)}, ${interactionNote(slide)}${morphNote(slide)}`;
  return turnText(
    DECK_SLIDE_HEADER,
    ...lessonHeaderLines(input),
    ...templateLines(input.mau),
    ...deck2LookLines(input.giaoDien, input.coChu),
    ...outlineListLines(input.danBai, (line) => ` (${layoutNote(line)}${morphNote(line)})`),
    `SLIDE CẦN VIẾT: slide ${input.viTri}, loại ${slide.loai}, ${traits}.`,
    ...slidePlanLines(slide),
    ...textBlock(
      "KHUNG HTML CỦA MẪU BỐ CỤC NÀY (giữ cấu trúc và các lớp lx-, thay chữ trong ngoặc vuông):",
      DeckLayoutTemplates[slide.boCuc].khung,
      "HẾT KHUNG.",
    ),
    ...redoLines(input),
    slideMachineLine(input, slide),
  );
}

function graphLines({ ham, x, y, trucX, trucY, diem }: GraphFigure) {
  // A range of -2 to 3 gives "từ -2 đến 3"; the name follows only when the axis has one.
  const axis = ([from, to]: GraphFigure["x"], name?: string) =>
    `từ ${from} đến ${to}${name ? `, tên ${quoted(name)}` : ""}`;
  // No points give an empty string, which leaves out the line below instead of printing a bare
  // label.
  const points = diem.map((point) => `${oneLine(point.nhan)} (${point.x}; ${point.y})`).join(", ");
  return [
    "ĐỒ THỊ (vẽ bằng SVG trong slide):",
    ...ham.map(({ f, nhan }) => `- y = ${oneLine(f)}, nhãn ${quoted(nhan)}`),
    `Trục x ${axis(x, trucX)}; trục y ${axis(y, trucY)}.`,
    ...(points ? [`Điểm: ${points}.`] : []),
  ];
}

/**
 * Each kind returns its own lines and there is no default. `openSlideLines` spreads the result, so
 * a new kind of figure needs a case here.
 */
function figureLines(figure: Figure) {
  const form = figure.kieu === "bang" ? "bảng" : "hình vẽ SVG";
  const head = `HÌNH CẦN CHÈN (${form}): ${lineOr(figure.moTa, "(không có mô tả)")}`;
  switch (figure.kieu) {
    case "bang": {
      // The cells are joined before `oneLine`, so the whole row is made one line: cells "x" and
      // "1" become "x | 1".
      const rows = figure.dong.map((cells) => oneLine(cells.join(" | ")));
      return [head, ...textBlock("BẢNG:", rows.join("\n"), "HẾT BẢNG.")];
    }
    case "svg":
      return [head, ...textBlock("SVG:", figure.svg, "HẾT SVG.")];
    case "do_thi":
      return [head, ...graphLines(figure)];
  }
}

const SPEAKERS = { gv: "Giáo viên", ai: "Trợ lý" };

/**
 * The teacher's words come after the slide, the recent exchange and the figure to insert, so the
 * model reads the request knowing what it refers to. The heading of the exchange is left out when
 * there is none.
 */
const openSlideLines = ({ slide, lichSu, hinh, yeuCau }: EditRequest) => [
  ...textBlock("HTML:", slide.html, "HẾT HTML."),
  ...textBlock("JS:", slide.js, "HẾT JS."),
  `Ghi chú cho giáo viên của slide: ${lineOr(slide.ghiChu, "(không có)")}`,
  ...(lichSu.length > 0 ? ["TRAO ĐỔI GẦN ĐÂY:"] : []),
  ...lichSu.map(({ vai, text }) => `${SPEAKERS[vai]}: ${oneLine(text)}`),
  ...(hinh ? figureLines(hinh) : []),
  `LỜI GIÁO VIÊN: ${quoted(yeuCau)}`,
];

/** A caller that says nothing of a template is not taken to have none. */
const editOpeningLines = (input: EditRequest) => [
  DECK_EDIT_HEADER,
  ...lessonHeaderLines(input),
  ...(input.mau === undefined ? [] : templateLines(input.mau)),
];

/**
 * `soSlide` is the number of slides in the outline here, not the range of that name in the outline
 * turn.
 */
const editMachineLine = ({ viTri, danBai }: EditRequest) =>
  machineLine<DeckEditFrame>({ viTri, soSlide: danBai.length });

export function renderDeckEditTurn(input: DeckEditInput) {
  // Unlike `slideToWrite`, a position outside the outline does not throw: the slide's content
  // comes from `input.slide`, so only its kind is left out below.
  const open = input.danBai[input.viTri - 1];
  return turnText(
    ...editOpeningLines(input),
    ...deckLookLines(input.giaoDien),
    ...outlineListLines(input.danBai),
    `SLIDE ĐANG MỞ: slide ${input.viTri}${open ? `, loại ${open.loai}` : ""}.`,
    ...openSlideLines(input),
    editMachineLine(input),
  );
}

export function renderDeck2EditTurn(input: Kieu2EditInput) {
  const open = input.danBai[input.viTri - 1];
  // Just these two parts of the look are given as JSON. The model is told to copy back what the
  // teacher did not ask to change, so it needs their present values exactly.
  const { phong, kieu2 } = input.giaoDien;
  return turnText(
    ...editOpeningLines(input),
    ...deck2LookLines(input.giaoDien, input.coChu),
    "GIAO DIỆN HIỆN CÓ (JSON, chép lại nguyên phần thầy cô không bảo đổi):",
    JSON.stringify({ phong, kieu2 }),
    ...outlineListLines(input.danBai, (line) => ` (${layoutNote(line)})`),
    `SLIDE ĐANG MỞ: slide ${input.viTri}${open ? `, loại ${open.loai}, ${layoutNote(open)}` : ""}.`,
    ...openSlideLines(input),
    editMachineLine(input),
  );
}
