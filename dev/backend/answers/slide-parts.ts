/** The knowledge part and the practice part of a deck, made of solved problems, and three looks that are always the same. */
import { range } from "#core/base/lists.ts";
import { MUC_DO_LEVELS } from "#core/base/subjects.ts";
import type {
  PracticeQuestion,
  SlideItem,
  SlideKnowledgeInput,
  SlideKnowledgeOutput,
  SlidePart,
  SlidePracticeInput,
  SlidePracticeOutput,
} from "#core/teach/slide-skills.ts";
import type { SlideThemeOutput, ThemeSuggestion } from "#core/teach/theme-skill.ts";
import { clip, DEMO_MARK, ProblemPoser, type Topic } from "./problems/pose.ts";
import type { Problem } from "./problems/problem.ts";

const ROLES = { viecGiaoVien: "Chiếu slide và nêu câu hỏi.", viecHocSinh: "Suy nghĩ, trả lời rồi ghi vào vở." };
const SLIDES_PER_GROUP_MAX = 6;

const item = (kieu: SlideItem["kieu"], text: string): SlideItem => ({ kieu, text });

/**
 * The mark goes into the title here, so callers pass a bare title.
 */
const slide = (title: string, items: SlideItem[]): SlidePart => ({
  tieuDe: `${DEMO_MARK} ${title}`,
  items,
  ...ROLES,
  yccd: [],
  hinh: null,
});

const solved = (title: string, { question, steps, right }: Problem) =>
  slide(title, [item("de_bai", question), ...steps.map((step) => item("buoc", step)), item("ket_qua", right)]);

/** These slides have no place for a problem's table, graph or drawing. */
function WordProblemPoser(topic: Topic) {
  // Made once for each poser: the count of problems already posed lives in it, and a new one would
  // begin again with the first problem.
  const pose = ProblemPoser();
  return function next(): Problem {
    const problem = pose(topic);
    // A skipped problem still uses up its turn. The recursion ends because each list of kinds has
    // at least one without a figure; a list with figures alone would never return.
    return problem.figure ? next() : problem;
  };
}

const aimsOf = ({ chuDe }: Topic) => [
  `Nêu được nội dung chính của ${clip(chuDe, 200)}.`,
  "Giải được bài tập đơn giản.",
];

export function slideKnowledge(input: SlideKnowledgeInput): SlideKnowledgeOutput {
  const pose = WordProblemPoser(input);
  // At least one slide a group and at most six. With 4 groups, a minimum of 10 stays 10, 2 becomes
  // 4 and 30 becomes 24. The division below then shares out the 10 as 2, 2, 3, 3: adding the
  // group's index before rounding down gives the remainder to the last groups and keeps the sum
  // exact.
  const slides = Math.min(Math.max(input.soSlide.min, input.soNhom), input.soNhom * SLIDES_PER_GROUP_MAX);
  return {
    mucTieu: { items: aimsOf(input), ...ROLES },
    khoiDong: slide("Khởi động", [item("lien_he", pose().question)]),
    nhom: range(input.soNhom).map((_, group) => ({
      ten: `Phần ${group + 1}`,
      slides: range(Math.floor((slides + group) / input.soNhom)).map(() => solved("Khám phá", pose())),
    })),
    viDu: [solved("Ví dụ", pose())],
  };
}

export function slidePractice(input: SlidePracticeInput): SlidePracticeOutput {
  const pose = WordProblemPoser(input);
  const exercises = (count: number) => range(count).map(() => item("de_bai", pose().question));
  // One entry for each question wanted: counts of [3, 4, 2, 1] give three entries of level 1, four
  // of level 2, and so on.
  const levels = MUC_DO_LEVELS.flatMap((mucDo) => range(input.quiz[mucDo - 1]!).map(() => mucDo));
  // The right option is put first, and `dapAn` counts from 1, so it is 1 throughout. The level is
  // a label alone and makes no problem harder.
  const quiz = levels.map((mucDo): PracticeQuestion => {
    const { question, right, wrong, steps } = pose();
    return { mucDo, deBai: question, phuongAn: [right, ...wrong], dapAn: 1, giaiThich: steps[0]!, yccd: null };
  });
  // Each row has two cells, to match the two columns of `cot`.
  const hang = aimsOf(input).map((aim, at) => [String(at + 1), aim]);
  return {
    quiz,
    luyenTap: slide("Luyện tập", [...exercises(2), item("goi_y", "Làm theo các bước của ví dụ.")]),
    btvn: slide("Bài tập về nhà", [...exercises(4), item("doc_truoc", "Đọc trước bài tiếp theo.")]),
    tomTat: [{ tieuDe: `${DEMO_MARK} Tóm tắt`, bang: { cot: ["Ý", "Em cần làm được"], hang }, ...ROLES }],
    tongKet: { tieuDe: `${DEMO_MARK} Tổng kết`, items: aimsOf(input), ...ROLES },
  };
}

type Look = Pick<ThemeSuggestion, "ten" | "coSo" | "nhan" | "nhanPhu" | "nen" | "boChu">;

const LOOKS: Look[] = [
  { ten: "Giấy kẻ", coSo: "giay_ke", nhan: "#1D4E89", nhanPhu: "#B4500F", nen: "#F7FAFC", boChu: "space_lexend" },
  { ten: "Trang sách", coSo: "bien_tap", nhan: "#7A1F2B", nhanPhu: "#2F5D50", nen: "#FBF7EF", boChu: "playfair_lora" },
  { ten: "Bảng đen", coSo: "bang_den", nhan: "#F5D76E", nhanPhu: "#8FD3C7", nen: "#14261F", boChu: "baloo_nunito" },
];

/**
 * The look is spread first, so that the marked name replaces its plain one.
 */
export const slideTheme = (): SlideThemeOutput => ({
  goiY: LOOKS.map((look) => ({
    ...look,
    ten: `${DEMO_MARK} ${look.ten}`,
    hoaTiet: "tron",
    thanhTieuDe: "gach_chan",
    kieuThe: "vien",
    matDo: "chuan",
    khung: null,
    chuyenDong: "hien_dan",
  })),
});
