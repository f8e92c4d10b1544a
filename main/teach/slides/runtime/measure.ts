/** What the checker learns of a slide that stands in its final state. */
import type { SlideCheckReport } from "../check-report.ts";
import { errorsOf, MAX_ERRORS } from "./errors.ts";
import { FORBIDDEN_TAGS } from "./markup.ts";
import { all, fontsLoaded, OVERLAYS, STAGE } from "./page.ts";
import { QUESTION, RIGHT_OPTION, reveal } from "./quiz.ts";
import type { LiveSlide } from "./slide.ts";

const LEVELS = ["nb", "th", "vd", "vdc"];
const MAX_QUESTIONS = 10;
const MAX_OVERFLOW = 5000;
const MAX_MISSING_FONTS = 4;
/** Sizes are rounded to whole px, so a text that just fits may seem one too large. */
const CLIP_TOLERANCE = 1;

/** Each counts by its own box: what lies inside is its own business. */
const WHOLES = `svg, .katex, ${OVERLAYS}`;

function measureQuiz(section: Element) {
  const cau: SlideCheckReport["cau"] = [0, 0, 0, 0];
  const problems: string[] = [];
  for (const question of all(section, QUESTION)) {
    const level = LEVELS.indexOf(question.dataset.muc ?? "");
    if (level < 0) problems.push("Câu trắc nghiệm thiếu data-muc (nb, th, vd hoặc vdc)");
    else cau[level] = Math.min(MAX_QUESTIONS, cau[level]! + 1);
    if (!question.querySelector(RIGHT_OPTION)) problems.push("Câu trắc nghiệm chưa có lựa chọn đúng (data-dung)");
  }
  return { cau, problems };
}

type Box = Record<"left" | "top" | "right" | "bottom", number>;
const EVERYWHERE: Box = { left: -Infinity, top: -Infinity, right: Infinity, bottom: Infinity };

const cut = (box: Box, by: Box, { x, y } = { x: true, y: true }): Box => ({
  left: x ? Math.max(box.left, by.left) : box.left,
  right: x ? Math.min(box.right, by.right) : box.right,
  top: y ? Math.max(box.top, by.top) : box.top,
  bottom: y ? Math.min(box.bottom, by.bottom) : box.bottom,
});

function cutsItsText(element: Element, clips: { x: boolean; y: boolean }) {
  const isCut =
    (clips.x && element.scrollWidth - element.clientWidth > CLIP_TOLERANCE) ||
    (clips.y && element.scrollHeight - element.clientHeight > CLIP_TOLERANCE);
  return isCut && !element.matches("svg, canvas, img") && element.textContent.trim() !== "";
}

/** How far what can be seen reaches out of the slide, and how many boxes cut off their own text. */
function measureOverflow(section: Element) {
  const frame = section.getBoundingClientRect();
  let reach = 0;
  let chuTran = 0;

  /** `opening` is what the ancestors that clip leave to be seen. */
  function visit(element: Element, opening: Box) {
    if (element.matches(OVERLAYS)) return;
    const box = element.getBoundingClientRect();
    const { left, top, right, bottom } = cut(box, opening);
    if (right > left && bottom > top) {
      reach = Math.max(reach, frame.left - left, frame.top - top, right - frame.right, bottom - frame.bottom);
    }
    const { overflowX, overflowY } = getComputedStyle(element);
    const clips = { x: overflowX !== "visible", y: overflowY !== "visible" };
    if (cutsItsText(element, clips)) chuTran += 1;
    if (!element.matches(WHOLES)) for (const child of element.children) visit(child, cut(opening, box, clips));
  }
  for (const child of section.children) visit(child, EVERYWHERE);

  const scale = frame.width / STAGE.width || 1;
  return { tranPx: Math.min(MAX_OVERFLOW, Math.floor(reach / scale)), chuTran };
}

/** A quiz is seen twice: as it is asked, and with its explanations, as in class and on the answer page. */
async function measureAskedAndAnswered(section: Element) {
  const asked = measureOverflow(section);
  const questions = all(section, QUESTION);
  if (questions.length === 0) return asked;
  for (const question of questions) reveal(question);
  // An explanation may hold the slide's first formula.
  await fontsLoaded();
  const answered = measureOverflow(section);
  return { tranPx: Math.max(asked.tranPx, answered.tranPx), chuTran: Math.max(asked.chuTran, answered.chuTran) };
}

export const quotedFamily = (font: string) => `"${font.replace(/["\\]/g, "")}"`;

/** A font is missing when a text set in it is as wide as in whichever font stands behind it. */
function isFontMissing(font: string) {
  const probe = document.createElement("lx-probe");
  probe.style.cssText = "position:absolute;left:0;top:0;visibility:hidden;white-space:nowrap;font-size:48px";
  probe.textContent = "Ặ Ẫ Ễ Ỗ Ự đ mmmwwwiiilll 0123456789";
  document.body.append(probe);
  const widthIn = (families: string) => {
    probe.style.setProperty("font-family", families, "important");
    return probe.getBoundingClientRect().width;
  };
  const missing = ["monospace", "serif"].every(
    (other) => widthIn(`${quotedFamily(font)}, ${other}`) === widthIn(other),
  );
  probe.remove();
  return missing;
}

export async function measureSlide(slide: LiveSlide | undefined, fonts: string[]): Promise<SlideCheckReport> {
  if (!slide) {
    const loi = ["Trang không có slide nào"];
    return { loi, tranPx: 0, chuTran: 0, buoc: 0, cau: [0, 0, 0, 0], phongThieu: [], html: "" };
  }
  const { section } = slide;
  const tags = FORBIDDEN_TAGS.filter((tag) => section.querySelector(tag));
  const { cau, problems } = measureQuiz(section);
  const loi = new Set([
    ...errorsOf(slide.id),
    ...tags.map((tag) => `Slide có thẻ ${tag} không được dùng`),
    ...problems,
  ]);
  return {
    loi: [...loi].slice(0, MAX_ERRORS),
    ...(await measureAskedAndAnswered(section)),
    buoc: slide.maxStep,
    cau,
    phongThieu: fonts.filter(isFontMissing).slice(0, MAX_MISSING_FONTS),
    html: slide.editableHtml,
  };
}
