/** What the gates of lesson plans and decks found, in words. */
import { CURRICULUM_PACKAGE_CODE, MUC_DO_LEVELS, MUC_DO_NAMES } from "#core/base/subjects.ts";
import type { TeachGateViolation, TeachViolationKind } from "#core/teach/gates.ts";
import { STEP_NAMES } from "#core/teach/lesson-body.ts";
import type { DeckView, LessonView } from "#core/teach/view.ts";
import { artifactTexts } from "./artifact-texts.ts";
import { teachCheckTexts } from "./teach-check-texts.ts";
import { teachTexts } from "./teach-texts.ts";

export const lessonUnitLabels: Record<string, string> = {
  "muc_tieu.kien_thuc": "I.1 Về kiến thức",
  "muc_tieu.nang_luc_chung": "I.2 Năng lực chung",
  "muc_tieu.nang_luc_dac_thu": "I.2 Năng lực đặc thù",
  "muc_tieu.nang_luc_so": "I.2 Năng lực số",
  "muc_tieu.pham_chat": "I.3 Về phẩm chất",
  "thiet_bi.giao_vien": "II.1 Giáo viên",
  "thiet_bi.hoc_sinh": "II.2 Học sinh",
  muc_tieu: "a) Mục tiêu",
  noi_dung: "b) Nội dung",
  san_pham: "c) Sản phẩm",
};

/** Steps are counted from 0. */
export const stepLabel = (step: number) => `Bước ${step + 1}: ${STEP_NAMES[step]}`;

function editedFieldLabel(unit: string | null) {
  const [, activity, field = unit ?? "", step] = unit?.match(/^hd(\d)\.(buoc(\d)|.+)$/) ?? [];
  const label = step ? `d) ${stepLabel(Number(step) - 1)}` : (lessonUnitLabels[field] ?? field);
  return activity ? `Hoạt động ${activity}, ${label}` : label;
}

const isUnwrittenSlide = (view: LessonView | DeckView, { slide }: TeachGateViolation) =>
  view.kind === "deck" && slide !== null && view.model.slides[slide - 1]?.kiemTra.trangThai === "chua_viet";

export function teachViolationText(view: LessonView | DeckView, violation: TeachGateViolation) {
  const { activity, slide, have, need } = violation;
  switch (violation.kind) {
    case "lesson_unit":
      return `${editedFieldLabel(violation.unit)}: còn trống`;
    case "minutes_total":
      return teachCheckTexts.minutes(have ?? 0, need ?? 0);
    case "minutes_zero":
      return `Hoạt động ${activity ?? 0}: số phút bằng 0`;
    case "deck_count":
      return teachCheckTexts.deckEmpty;
    case "deck_level": {
      const level = MUC_DO_LEVELS.find((level) => violation.key.endsWith(`l${level}`))!;
      return `Mức ${MUC_DO_NAMES[level]}: thiết lập cần ${need ?? 0} câu, deck có ${have ?? 0} câu`;
    }
    case "slide_check":
      return teachCheckTexts[isUnwrittenSlide(view, violation) ? "slideUnwritten" : "slideCheck"](slide ?? 0);
    case "anchor_missing":
      return `Hoạt động ${activity ?? 0}: chưa neo YCCĐ`;
    case "unapproved":
      return "Phiên bản chưa được duyệt";
    case "stamp_missing":
    case "stamp_mismatch":
      return artifactTexts.stampMissing(CURRICULUM_PACKAGE_CODE);
  }
}

/** One line for each group of violations that are still open. */
export function teachViolationSummary(view: LessonView | DeckView) {
  const open = (kind: TeachViolationKind) => view.gates.violations.filter((each) => each.kind === kind && !each.acked);
  const list = (slides: TeachGateViolation[]) => slides.map(({ slide }) => `slide ${slide ?? 0}`).join(", ");
  const units = open("lesson_unit").map(({ unit }) => editedFieldLabel(unit));
  const written = open("slide_check").filter((check) => !isUnwrittenSlide(view, check));
  const unwritten = open("slide_check").filter((check) => isUnwrittenSlide(view, check));
  const anchors = open("anchor_missing");
  return [
    units.length > 0 && teachCheckTexts.lessonUnits(units.length, units.join("; ")),
    written.length > 0 && teachCheckTexts.slideChecks(written.length, list(written)),
    unwritten.length > 0 && teachCheckTexts.slidesUnwritten(unwritten.length, list(unwritten)),
    anchors.length > 0 && teachCheckTexts.anchors(anchors.length, "hoạt động"),
  ].filter((line) => line !== false);
}

/** The checker words these problems for the AI that mends them; the teacher is told what to do. */
const slideProblemAdvice = [
  ["Lỗi JS", teachTexts.slideJsError],
  ["Slide có thẻ ", teachTexts.slideBadTag],
  ["Câu trắc nghiệm", teachTexts.slideQuizIncomplete],
] as const;

export function slideCheckSummary(problems: string[]) {
  const told = problems.map((text) => slideProblemAdvice.find(([start]) => text.startsWith(start))?.[1] ?? text);
  return [...new Set(told)].join("; ");
}
