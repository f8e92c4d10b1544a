/** A made-up answer for each kind that a teacher can choose, in the form that the prompts ask of a real one. */
import type { ChatInput } from "#core/assistant/input.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import { range } from "#core/base/lists.ts";
import { clip } from "../problems/pose.ts";
import { directive, markdownTable, opening, problemsFor, quotations, section, suggestions, topicOf } from "./lines.ts";

/**
 * Writes the sample answer for each assistant mode other than plain conversation, as a list of
 * lines that chatText joins. ANSWERS_BY_KIND at the end maps the mode to its writer, and each
 * writer takes its data from the chat input alone or ignores it. Solutions, quizzes, outlines and
 * worksheets pose problems through problemsFor, which reads subject and grade from the message.
 * The others are mostly fixed text, some with the topic or quoted passages worked in. Nothing is
 * kept between calls, since every call of problemsFor makes its own poser.
 */
const QUIZ_QUESTIONS = { usual: 5, most: 10 };

function solution(input: ChatInput) {
  // The first call makes the poser, the second poses a single problem with it.
  const { question, steps, right } = problemsFor(input)();
  return [
    opening(`Tôi giải một bài mẫu: ${question}`),
    ...steps.map((step) => directive("step", step)),
    `**Kết quả:** ${right}.`,
    ...suggestions("/cauhoi Ra 5 câu trắc nghiệm cùng dạng", "/minhhoa Vẽ hình cho bài này"),
  ];
}

function quiz(input: ChatInput) {
  // "7 câu" gives 7 and "30 câu" is cut to 10. Without a number the result is NaN, which like 0 is
  // falsy and falls back to 5.
  const count = Math.min(Number(/(\d+) câu/.exec(input.message)?.[1]) || QUIZ_QUESTIONS.usual, QUIZ_QUESTIONS.most);
  // One poser serves the whole quiz, so the questions follow one another from the same source. Ten
  // candidates are drawn for each question wanted, because those with a figure are dropped; if too
  // few remain, the quiz is shorter.
  const pose = problemsFor(input);
  // A question of a quiz has no room for a figure.
  const problems = range(QUIZ_QUESTIONS.most * count)
    .map(pose)
    .filter(({ figure }) => !figure);
  return [
    opening(`${count} câu trắc nghiệm mẫu, mức nhận biết và thông hiểu.`),
    ...problems.slice(0, count).map(({ question, right, wrong, steps }, index) => {
      // Spreads the right answer over the four places: questions 1 to 5 have it at index 1, 0, 3,
      // 2, 1. The index counts from zero.
      const dapAn = (3 * index + 1) % 4;
      // Inserts without removing anything and leaves the problem's own list unchanged. The right
      // answer lands at dapAn as long as there are at least that many wrong ones.
      const phuongAn = wrong.toSpliced(dapAn, 0, right);
      return directive("quiz", { cauHoi: question, phuongAn, dapAn, giaiThich: steps.join(" ") });
    }),
    ...suggestions("Thêm 3 câu mức vận dụng", "/phieuhoctap Làm phiếu học tập từ các câu này"),
  ];
}

/**
 * The numbers must agree with each other: at x = 1 the function gives 1 − 2 − 3 = −4, the vertex,
 * and it is zero at −1 and 3. The y range from −5 to 6 keeps all three marked points in view.
 */
const figure = () => [
  opening("Đồ thị mẫu của hàm số $y = x^2 - 2x - 3$."),
  directive("hinh", {
    kieu: "do_thi",
    ham: [{ f: "x^2 - 2*x - 3", nhan: "y = x² − 2x − 3" }],
    x: [-3, 5],
    y: [-5, 6],
    diem: [
      { x: 1, y: -4, nhan: "I" },
      { x: -1, y: 0, nhan: "A" },
      { x: 3, y: 0, nhan: "B" },
    ],
    moTa: "Parabol có đỉnh I(1; −4), cắt trục hoành tại A và B",
  }),
  "Parabol có đỉnh $I(1; -4)$ và cắt trục hoành tại $x = -1$, $x = 3$.",
];

/**
 * The bare marker comes before the opening, and is written out by hand because directive requires
 * an argument.
 */
const speech = (input: ChatInput) => [
  "::nghe",
  opening(`Chào thầy cô. Đây là bản nghe mẫu về ${topicOf(input)}.`),
  "",
  "Trước hết, ta nhắc lại điều học sinh đã biết. Sau đó, ta đi vào ý chính của bài, mỗi ý kèm một ví dụ gần gũi.",
  "",
  "Cuối cùng, thầy cô mời một học sinh nói lại bài bằng lời của mình. Cảm ơn thầy cô đã lắng nghe.",
];

/**
 * Quotes the passages if documents were sent; otherwise a single fallback line fills the section.
 */
const sourcesOr = (input: ChatInput, otherwise: string) => (input.documents?.length ? quotations(input) : [otherwise]);

const research = (input: ChatInput) => [
  opening(`Báo cáo mẫu về “${topicOf(input)}”.`),
  ...section("Dàn ý", "- Vấn đề là gì?", "- Tài liệu nói gì?", "- Nên làm gì trong lớp học?"),
  ...section("Đặt vấn đề", "Theo hiểu biết chung, học sinh nhớ lâu hơn khi được tự làm và được phản hồi ngay."),
  ...section("Điều tài liệu cho biết", ...sourcesOr(input, "Câu hỏi này không kèm đoạn tài liệu nào của dự án.")),
  ...section("Đề xuất", "Dành $5$ phút cuối tiết cho một câu hỏi ngắn, rồi mở đầu tiết sau bằng lỗi hay gặp nhất."),
];

/** Numbered tasks, and their solutions under the same numbers. */
function exercises(input: ChatInput, count: number) {
  // Four candidates for each task, so 16 for an outline of 4, leave room for dropping those with a
  // figure, which a plain numbered line can't show.
  const problems = range(4 * count)
    .map(problemsFor(input))
    .filter(({ figure }) => !figure)
    .slice(0, count);
  // Both lists come from the same problems in the same order, so task 2 and solution 2 always
  // belong together.
  return {
    tasks: problems.map(({ question }, index) => `${index + 1}. ${question}`),
    solutions: problems.map(({ steps }, index) => `${index + 1}. ${steps.join(" ")}`),
  };
}

function outline(input: ChatInput) {
  const { tasks, solutions } = exercises(input, 4);
  return [
    opening("Đề cương ôn tập mẫu."),
    ...section("Phạm vi và mục tiêu", `- ${topicOf(input)}: nắm khái niệm, giải được bài tập cơ bản.`),
    ...section("Kiến thức trọng tâm", ...sourcesOr(input, "- Định nghĩa, tính chất và công thức của từng bài.")),
    ...section("Các dạng bài thường gặp", "- Nhận biết khái niệm.", "- Vận dụng công thức vào tình huống thực tế."),
    ...section("Câu hỏi luyện tập", ...tasks),
    ...section("Đáp án gợi ý", ...solutions, "", "Thầy cô bấm “Lưu vào dự án” để giữ đề cương này."),
  ];
}

function worksheet(input: ChatInput) {
  const { tasks, solutions } = exercises(input, 3);
  // The writing line for the pupil. Below each task it is indented by three spaces, which in
  // Markdown keeps it inside the numbered item.
  const dots = ".".repeat(40);
  return [
    opening("Phiếu học tập mẫu."),
    ...section(
      "Phiếu học tập",
      "**PHIẾU HỌC TẬP SỐ 1: Luyện tập**",
      "",
      `Họ và tên: ${dots} Lớp: ..........`,
      "",
      "Thời gian: 10 phút. Hình thức: cá nhân.",
      "",
      ...tasks.flatMap((task) => [task, `   ${dots}`]),
    ),
    ...section("Đáp án gợi ý", ...solutions),
  ];
}

/**
 * The minutes of the table add up to 5 + 20 + 15 + 5 = 45; keep the sum when changing a row.
 */
const dossier = (input: ChatInput) => [
  opening("Chuyên đề dạy học mẫu."),
  ...section("Tên chuyên đề và mục tiêu", `**${topicOf(input)}**, dạy trong 3 tiết.`),
  ...section("Mạch nội dung", "1. Khái niệm.", "2. Tính chất.", "3. Ứng dụng."),
  ...section(
    "Tiến trình dạy học",
    ...markdownTable(
      ["Hoạt động", "Phút", "Sản phẩm của học sinh"],
      ["Mở đầu", 5, "Dự đoán ban đầu"],
      ["Hình thành kiến thức", 20, "Sơ đồ tóm tắt"],
      ["Luyện tập", 15, "Bài giải trên phiếu"],
      ["Vận dụng", 5, "Một ví dụ thực tế"],
    ),
  ),
  ...section("Kiểm tra, đánh giá", "Ba câu hỏi ngắn cuối chuyên đề."),
  ...section("Học liệu", ...sourcesOr(input, "Sách giáo khoa và phiếu học tập.")),
];

const ideas = () => [
  opening("Ba hướng mẫu:"),
  "",
  "1. **Trạm học tập.** Các nhóm đi qua ba trạm, mỗi trạm một nhiệm vụ. Lưu ý: cần hiệu lệnh chuyển trạm rõ ràng.",
  "2. **Tìm lỗi sai.** Từng cặp sửa một lời giải có lỗi. Lưu ý: chọn lỗi mà lớp hay mắc.",
  "3. **Tranh biện nhanh.** Hai dãy bảo vệ hai ý kiến. Lưu ý: giới hạn mỗi lượt một phút.",
  "",
  "Thầy cô muốn chọn hướng nào, hay kết hợp hai hướng?",
  ...suggestions("Làm chi tiết hướng Trạm học tập", "/phieuhoctap Phiếu cho hoạt động Tìm lỗi sai"),
];

/**
 * Takes the start of each line up to a colon, comma or bar, so "An: chăm phát biểu" gives "An".
 * Excluding the bar also keeps a name from splitting its table row. If no line yields a name, only
 * the heading is left.
 */
const comments = ({ message }: ChatInput) => [
  opening("Nhận xét mẫu, mỗi dòng thầy cô gửi một nhận xét:"),
  ...markdownTable(
    ["Học sinh", "Nhận xét"],
    ...(message.match(/^[^:,|\n]+/gm) ?? []).map((name) => [
      clip(name, 40),
      "Em có tiến bộ trong học kì. Em cần luyện thêm cách trình bày bài làm.",
    ]),
  ),
  "Thầy cô có thể chép vào sổ. Họ tên học sinh là dữ liệu cá nhân, thầy cô có thể dùng số thứ tự thay tên.",
];

/**
 * The highest marks of the three criteria, 5 + 3 + 2, make the 10 points that the opening
 * promises.
 */
const rubric = () => [
  opening("Rubric mẫu cho bài thuyết trình, thang 10 điểm."),
  ...markdownTable(
    ["Tiêu chí", "Tốt", "Khá", "Đạt", "Chưa đạt"],
    ["Nội dung (5)", "Đủ ý, chính xác (5)", "Thiếu một ý (4)", "Thiếu hai ý (2,5)", "Sai ý chính (1)"],
    ["Trình bày (3)", "Nói rõ, không đọc (3)", "Đôi lúc đọc (2,25)", "Đọc là chính (1,5)", "Khó nghe (0,5)"],
    ["Trả lời (2)", "Đúng mọi câu (2)", "Sai một câu (1,5)", "Cần gợi ý (1)", "Không trả lời (0)"],
  ),
  "- Phát rubric cho học sinh trước khi giao việc.",
];

/**
 * The marks are the same for any input: 5 + 3.25 gives the 8.25 of the total, out of 6 + 4. "3,25"
 * is a string to keep its decimal comma.
 */
const grading = (input: ChatInput) => [
  opening("Bảng chấm mẫu theo thang 10; bài làm chưa được đọc."),
  ...markdownTable(
    ["Ý", "Điểm tối đa", "Điểm", "Căn cứ và lỗi"],
    ["Nội dung", 6, 5, "Đủ ý chính, thiếu một ví dụ"],
    ["Trình bày", 4, "3,25", "Rõ ràng, còn lỗi chính tả"],
  ),
  "**Tổng: 8,25/10**",
  "",
  ...quotations(input),
  "",
  "Điểm trên là đề xuất, thầy cô quyết định điểm cuối cùng.",
];

/**
 * The Record type demands an entry for every mode but tro_chuyen, so a newly added mode without a
 * writer fails the type check.
 */
export const ANSWERS_BY_KIND: Record<Exclude<AssistantMode, "tro_chuyen">, (input: ChatInput) => string[]> = {
  giai_bai: solution,
  cau_hoi: quiz,
  minh_hoa: figure,
  ban_nghe: speech,
  nghien_cuu: research,
  de_cuong: outline,
  phieu_hoc_tap: worksheet,
  chuyen_de: dossier,
  y_tuong: ideas,
  nhan_xet: comments,
  rubric,
  cham_bai: grading,
};
