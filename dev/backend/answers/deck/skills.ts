/** Whatever lesson is asked for, the deck is the demonstration's own under the teacher's title, and its cover says so. */
import { truncateText } from "#core/base/plain-text.ts";
import type { Kieu2Look } from "#core/teach/deck-look.ts";
import type {
  DeckEditInput,
  DeckEditOutput,
  DeckOutlineInput,
  DeckOutlineOutput,
  DeckSlideInput,
  Kieu2EditInput,
  Kieu2EditOutput,
  Kieu2OutlineOutput,
  Kieu2OutlineSlide,
  SlideCode,
} from "#core/teach/deck-skills.ts";
import type { TeachSkillBase } from "#core/teach/skill-base.ts";
import { escapeHtml } from "#main/export/html.ts";
import { DEMO_MARK } from "../problems/pose.ts";
import { FOUNTAIN } from "./figures.ts";
import { CLOSING, type DemoSlide, KNOWLEDGE, OPENING } from "./lesson.ts";
import { freeLook, onTemplate, PAPER, WATER, withoutKit } from "./looks.ts";
import { nameQuestion, type QuizQuestion, questionsNamedIn, quizHtml, quizQuestions } from "./quiz.ts";

const QUESTIONS_A_SLIDE = 2;
/** A longer name would not fit the cover in its large letters. */
const LONG_NAME = 50;

/**
 * Built from the lesson's data on each call, so the cover follows the teacher's title and never
 * the outline's line.
 */
function cover({ tenBai, monTen, lop }: TeachSkillBase): DemoSlide {
  const tieuDe = truncateText(tenBai, 120, "…");
  // The size is chosen by the shortened name, and escaping comes last, so that neither the count
  // nor the cut is disturbed by entities.
  const title = `<h1${tieuDe.length > LONG_NAME ? ' class="lx-co-2"' : ""}>${escapeHtml(tieuDe)}</h1>`;
  return {
    loai: "bia",
    boCuc: "bia",
    nen: "dam",
    tieuDe,
    ghiChu: "Giới thiệu tên bài. Đây là bộ slide mẫu của bản chạy thử, không do AI soạn.",
    body: `<div class="lx-hang"><div class="lx-cot" style="flex:3"><p class="lx-nhan">${escapeHtml(monTen)} · Lớp ${lop}</p>${title}<p class="lx-van">${DEMO_MARK} Từ tia nước của đài phun đến đường parabol.</p></div><div class="lx-khung-hinh" style="flex:2">${FOUNTAIN}</div></div>`,
  };
}

/**
 * Questions 1 and 2 give the title "Chọn đáp án đúng cho câu 1 và câu 2".
 */
const quizSlide = (questions: QuizQuestion[]): DemoSlide => ({
  loai: "quiz",
  boCuc: "trac_nghiem",
  nen: "sang",
  label: "Kiểm tra nhanh",
  tieuDe: `Chọn đáp án đúng cho câu ${questions.map(({ number }) => number).join(" và câu ")}`,
  ghiChu: "Cho cả lớp giơ thẻ, rồi bấm vào lựa chọn được nhiều em chọn nhất.",
  body: quizHtml(questions),
});

/**
 * `y` is the title unless the caller gives another text. Quiz slides pass the names of their
 * questions, which `slideAsked` needs later.
 */
const outlineLine = (
  { loai, boCuc, nen, tieuDe, ghiChu, js, noi = false }: DemoSlide,
  y = tieuDe,
): Kieu2OutlineSlide => ({
  ...{ loai, tieuDe, y, hinh: "", tuongTac: js !== undefined, ghiChu },
  ...{ boCuc, nen, noi },
});

export function deck2Outline(input: DeckOutlineInput): Kieu2OutlineOutput {
  const questions = quizQuestions(input.quiz);
  // Five questions fall into the groups 0, 0, 1, 1, 2: two full slides and one with a single
  // question. `Object.values` returns whole-number keys in rising order, so the questions stay in
  // sequence. No questions, no quiz slide.
  const quizzes = Object.values(Object.groupBy(questions, (_, at) => Math.floor(at / QUESTIONS_A_SLIDE)));
  // The arrow function is needed: passed to `map` directly, `outlineLine` would receive the index
  // as its `y`.
  const lines = (slides: DemoSlide[]) => slides.map((slide) => outlineLine(slide));
  return {
    giaoDien: onTemplate(input.mon === "nguvan" || input.mon === "lichsu" ? PAPER : WATER, input.mau),
    slides: [
      ...lines([cover(input), ...OPENING, ...KNOWLEDGE]),
      ...quizzes.map((pair = []) => outlineLine(quizSlide(pair), pair.map(nameQuestion).join("; "))),
      ...lines(CLOSING),
    ],
  };
}

/**
 * The same slides without the three layout fields. The look starts from WATER for every subject.
 */
export const deckOutline = (input: DeckOutlineInput): DeckOutlineOutput => ({
  giaoDien: freeLook(WATER, input.mau),
  slides: deck2Outline(input).slides.map(({ boCuc, nen, noi, ...line }) => line),
});

type SlideRequest = TeachSkillBase & Pick<DeckSlideInput, "danBai" | "viTri" | "yeuCau">;

/**
 * Works from the outline alone, so slides can be written one at a time and in any order. Cover and
 * quiz are recognised by `loai`, the rest by title.
 */
function slideAsked(input: SlideRequest): Pick<DemoSlide, "label" | "tieuDe" | "body" | "js" | "ghiChu"> {
  const line = input.danBai[input.viTri - 1]!;
  if (line.loai === "bia") return cover(input);
  if (line.loai === "quiz") {
    // "Câu 1 (NB); Câu 2 (NB)" gives back the two questions with number and level, and these fix
    // the wording and the place of the right option. A line whose names are gone gets one question
    // of the first level.
    const named = questionsNamedIn(line.y);
    return quizSlide(named.length > 0 ? named : quizQuestions([1, 0, 0, 0]));
  }
  // The comparison is exact: a title changed in the outline by one letter leads to the fallback
  // below.
  const known = [...OPENING, ...KNOWLEDGE, ...CLOSING].find(({ tieuDe }) => tieuDe === line.tieuDe);
  // An outline that is not the demonstration's own gets its words back.
  return known ?? { ...line, label: DEMO_MARK, body: `<p class="lx-trich">${escapeHtml(line.y)}</p>` };
}

/** Nothing here understands a wish; it is written at the slide's foot, so that a change can be seen. */
const withWish = (html: string, wish: string) =>
  `${html.replace(/<p class="(?:lx-)?chan".*$/s, "")}<p class="lx-chan">${DEMO_MARK} ${escapeHtml(truncateText(wish, 80, "…"))}</p>`;

export function deck2Slide(input: SlideRequest): SlideCode {
  const { label, tieuDe, body, js = "", ghiChu } = slideAsked(input);
  const head = label ? `<div class="lx-dau"><p class="lx-nhan">${label}</p><h2>${escapeHtml(tieuDe)}</h2></div>` : "";
  // Centres a slide that has neither a title block nor a body with its own columns.
  const standsAlone = !label && !body.startsWith("<div");
  const html = `${head}<div class="lx-than${standsAlone ? " lx-than-giua" : ""}">${body}</div>`;
  // A null or empty wish leaves the slide as it is.
  return { html: input.yeuCau ? withWish(html, input.yeuCau) : html, js, ghiChu };
}

/**
 * The script goes through the same renaming as the HTML, so that selectors in it still meet their
 * classes. Running it twice does no harm, as the prefixes are already gone.
 */
const onFreeLook = ({ html, js, ghiChu }: SlideCode) => ({ html: withoutKit(html), js: withoutKit(js), ghiChu });

export const deckSlide = (input: SlideRequest) => onFreeLook(deck2Slide(input));

/** A question changes nothing, a wish about colours the deck's look, one about all slides each of them, any other the slide. */
function edit<Look>({ yeuCau, slide, danBai }: DeckEditInput | Kieu2EditInput, otherLook: Look) {
  const nothing = { slide: null, giaoDien: null, lamLai: null };
  // Starts with all three results null and lets `change` fill in one of them.
  const answer = <Change>(phamVi: DeckEditOutput["phamVi"], text: string, change?: Change) => ({
    ...nothing,
    traLoi: `${DEMO_MARK} ${text}`,
    phamVi,
    ...change,
  });
  // The order of the tests decides: a wish about colours that ends in a question mark is answered
  // as a question, and one that names both colours and all slides changes the look.
  if (yeuCau.trim().endsWith("?")) return answer("khong", "Thầy cô hãy nói rõ muốn sửa gì trên slide này.");
  if (/màu|giao diện|phông/i.test(yeuCau)) return answer("bo", "Đã đổi màu của cả bộ slide.", { giaoDien: otherLook });
  if (/cả bộ|mọi slide|tất cả/i.test(yeuCau)) {
    // Positions count from 1, as `viTri` does elsewhere. No slide is rewritten here; the answer
    // lists which ones are to be.
    const lamLai = { viTri: danBai.map((_, at) => at + 1), yeuCau: truncateText(yeuCau, 1000) };
    return answer("bo", "Sẽ viết lại mọi slide theo yêu cầu.", { lamLai });
  }
  // `withWish` cuts an earlier foot, with or without the prefix, before adding the new one, so
  // wishes don't pile up.
  return answer("slide", "Đã ghi yêu cầu xuống chân slide.", {
    slide: { ...slide, html: withWish(slide.html, yeuCau) },
  });
}

/**
 * Whatever is not recognised as PAPER counts as WATER and gets PAPER, so two edits in a row lead
 * back to the first look.
 */
const otherThan = (accent: (look: Kieu2Look) => boolean) => (accent(PAPER) ? WATER : PAPER);

export function deck2Edit(input: Kieu2EditInput): Kieu2EditOutput {
  const other = otherThan(({ kieu2 }) => kieu2.huong === input.giaoDien.kieu2.huong);
  return edit(input, onTemplate(other, input.mau));
}

export function deckEdit(input: DeckEditInput): DeckEditOutput {
  // A free look carries no `huong`, so its accent colour is sought in the stylesheet.
  const other = otherThan(({ kieu2 }) => input.giaoDien.css.includes(kieu2.mau.nhan));
  const answer = edit(input, freeLook(other, input.mau));
  // The foot is written with the kit's class, so the slide is renamed once more; a null slide
  // stays null.
  return { ...answer, slide: answer.slide && onFreeLook(answer.slide) };
}
