/** Picks problems for a topic. They come from its field at best: it takes an AI to write about the topic itself. */
import type { Subject } from "#core/base/subjects.ts";
import { ARITHMETIC, FUNCTIONS, GEOMETRY, SETS, STATISTICS } from "./mathematics.ts";
import { numeric, type Problem, type ProblemKind, table } from "./problem.ts";
import { BIOLOGY, CHEMISTRY, PHYSICS } from "./sciences.ts";

export type Topic = { mon: Subject; lop: number; chuDe: string; yccd: { text: string }[] };

/** Stands before whatever a teacher might otherwise take for the work of an AI. */
export const DEMO_MARK = "(Minh họa)";

const FIRST_GRADE_WITH_FUNCTIONS = 8;

const MATHEMATICS: [words: RegExp, kinds: ProblemKind[]][] = [
  [/mệnh đề|tập hợp/i, SETS],
  [/thống kê|số liệu|dữ liệu|xác suất|biến cố|tổ hợp/i, STATISTICS],
  [/hàm|phương trình|tam thức/i, FUNCTIONS],
  [/giác|vectơ|hình|đường|góc|tọa độ|toạ độ/i, GEOMETRY],
];

const SCIENCES: Partial<Record<Subject, ProblemKind[]>> = {
  vatly: PHYSICS,
  hoahoc: CHEMISTRY,
  sinhhoc: BIOLOGY,
  khtn: [...PHYSICS, ...CHEMISTRY, ...BIOLOGY],
};

export const clip = (text: string, length: number) =>
  (text.length > length ? `${text.slice(0, length - 1).toWellFormed()}…` : text).replace(/\s+/g, " ");

/** For the subjects without formulas: questions about the topic's own learning outcomes, and about a table. */
const aboutTopic = ({ chuDe, yccd }: Topic): ProblemKind[] => [
  (k) => {
    const outcome = clip(yccd[(k - 1) % yccd.length]?.text ?? `Trình bày được nội dung chính của ${chuDe}`, 300);
    return {
      question: `Sau khi học chủ đề “${chuDe}”, học sinh cần làm được điều gì?`,
      right: outcome,
      wrong: [
        "Chép lại nguyên văn phần ghi nhớ trong sách giáo khoa",
        "Kể tên các bài đã học theo đúng thứ tự của mục lục",
        "Ghi nhớ số trang và số hình minh họa của bài học",
      ],
      steps: [`Nêu đúng yêu cầu: ${outcome}.`, "Lấy được một ví dụ phù hợp và giải thích bằng lời của mình."],
    };
  },
  (k) => ({
    question: `Bảng sau ghi số tư liệu về “${chuDe}” mà một lớp sưu tầm được. Tranh ảnh nhiều hơn bài viết bao nhiêu tư liệu?`,
    ...numeric(k + 4, [3 * k + 14, k + 5, 2 * k + 6]),
    steps: [
      `Đọc bảng: có $${2 * k + 9}$ tranh ảnh và $${k + 5}$ bài viết.`,
      `Tranh ảnh nhiều hơn $${2 * k + 9} - ${k + 5} = ${k + 4}$ tư liệu.`,
    ],
    figure: table(
      "Số tư liệu theo loại",
      ["Loại tư liệu", "Tranh ảnh", "Bài viết", "Đoạn phim"],
      ["Số lượng", 2 * k + 9, k + 5, 3],
    ),
  }),
  () => ({
    question: `Khi gặp hai tư liệu nói khác nhau về “${chuDe}”, em nên làm gì?`,
    right: "Xem xuất xứ của từng tư liệu rồi đối chiếu với nguồn đáng tin cậy",
    wrong: [
      "Chọn tư liệu được nhiều người chia sẻ hơn trên mạng",
      "Chọn tư liệu ngắn hơn vì dễ ghi nhớ hơn",
      "Bỏ cả hai tư liệu và viết theo suy đoán của mình",
    ],
    steps: [
      "Xác định tác giả, thời điểm và mục đích của từng tư liệu.",
      "Đối chiếu với sách giáo khoa rồi mới kết luận.",
    ],
  }),
];

function fieldOf(topic: Topic) {
  if (topic.mon !== "toan") return SCIENCES[topic.mon];
  if (topic.lop < FIRST_GRADE_WITH_FUNCTIONS) return ARITHMETIC;
  return MATHEMATICS.find(([words]) => words.test(topic.chuDe))?.[1] ?? FUNCTIONS;
}

/** Answers a function that poses one problem after the other, the kinds in turn; `round` is where their figures begin. */
export function ProblemPoser(round = 1) {
  // Counted by field: two topics of one field must not get the same problem.
  const posed = new Map<ProblemKind[] | undefined, number>();
  return (topic: Topic): Problem => {
    const field = fieldOf(topic);
    const kinds = field ?? aboutTopic(topic);
    const count = posed.get(field) ?? 0;
    posed.set(field, count + 1);
    return kinds[count % kinds.length]!(round + Math.floor(count / kinds.length));
  };
}
