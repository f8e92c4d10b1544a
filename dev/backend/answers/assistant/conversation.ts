/** Made-up answers in plain conversation, chosen by the words of the message. */
import type { ChatInput } from "#core/assistant/input.ts";
import { readSubjectAndGrade } from "../brief.ts";
import { directive, markdownTable, opening, quotations, suggestions, topicOf } from "./lines.ts";

/** Nothing: the message is not for this answer. */
type Answer = (input: ChatInput) => string[] | undefined;

/**
 * NFC first: a letter typed with separate combining marks would not match the precomposed letters
 * of the patterns.
 */
const says = ({ message }: ChatInput, words: RegExp) => words.test(message.normalize("NFC"));

/**
 * The first matching row wins, so the row that needs both words stands on top; below the others,
 * "giáo án và slide" would be taken for a lesson alone. The lookahead keeps "soạn đề cương" from
 * counting as an exam.
 */
const WORKS = [
  [/giáo án.*slide|slide.*giáo án/i, "bundle", "Soạn giáo án và slide"],
  [/giáo án|kế hoạch bài dạy/i, "lesson", "Soạn giáo án"],
  [/slide|bài giảng/i, "deck", "Soạn slide"],
  [/(?:soạn|tạo|ra|làm) đề(?! cương)|đề kiểm tra|đề thi/i, "exam", "Soạn đề"],
] as const;

/**
 * Written into the question card and searched for in the history, so one constant must serve both,
 * or the reply would no longer be tied to its question.
 */
const WHICH_CLASS = "cho môn và lớp nào?";

/** The reply to our question card is read together with the wish that led to it. */
function withWish(input: ChatInput): ChatInput {
  // With fewer than two entries answer is undefined and the input comes back as the same object,
  // which authoring relies on. The reply goes before the wish, so its grade is found first: "Toán
  // 10" after "Soạn đề 15 phút" is read as "Toán 10. Soạn đề 15 phút".
  const [wish, answer] = input.history.slice(-2);
  return answer?.text.includes(WHICH_CLASS) ? { ...input, message: `${input.message}. ${wish?.text}` } : input;
}

const authoring: Answer = (given) => {
  const input = withWish(given);
  const [, kind, label] = WORKS.find(([words]) => says(input, words)) ?? [];
  // The card is offered only if the input lists its command; undefined passes the message on to
  // the other answers.
  if (!kind || !input.commands.includes("prefill_setup")) return undefined;
  const { mon, lop } = readSubjectAndGrade(input.message);
  if (!mon || !lop) {
    // A different object means that the question was already asked and this is the reply to it.
    // Giving up here avoids asking the same thing again.
    if (input !== given) return undefined;
    const cau = `${label} ${WHICH_CLASS}`;
    return [
      opening("Tôi cần biết thêm môn và lớp."),
      directive("hoi", { cau, chon: ["Toán 10", "Vật lí 11", "Ngữ văn 7"] }),
    ];
  }
  // "chương 3" gives 3; a message that names no chapter gives 1.
  const chuong = Number(/chương ([1-9])/i.exec(input.message)?.[1] ?? 1);
  // False when the message doesn't say 15 minutes, and spreading false below adds no fields.
  const short = says(input, /15 phút/) && { loaiDe: "kt15", thoiGian: 15 };
  // An exam takes a list of chapters, the other kinds a single chapter with a topic number.
  const prefill = kind === "exam" ? { mon, lop, chuong: [chuong], ...short } : { mon, lop, chuong, chuDe: 1 };
  return [
    opening("Tôi đã điền sẵn thiết lập theo yêu cầu của thầy cô."),
    directive("card", { command: "prefill_setup", label: `${label} lớp ${lop}`, kind, prefill }),
    "Thầy cô bấm nút trên thẻ là app soạn ngay, các bước hiện ở dưới.",
  ];
};

const newProject: Answer = (input) =>
  says(input, /tạo dự án/i) && input.commands.includes("create_project")
    ? [
        opening("Thầy cô bấm thẻ dưới đây để tạo dự án."),
        directive("card", { command: "create_project", label: "Tạo dự án", level: "k12", name: "Dự án minh họa" }),
      ]
    : undefined;

/**
 * The formulas count on the heading being row 1. The pupils then fill rows 2 to 36, which is why
 * the class average spans E2:E36 for 35 pupils. Marks of 7 and 8 give (14 + 24) / 5 = 7.6, and a
 * pupil with fewer than two marks stays blank.
 */
const markSheet: Answer = (input) =>
  says(input, /excel|xlsx|bảng điểm|danh sách/i)
    ? [
        opening("Tôi đã soạn một bảng điểm mẫu cho 35 học sinh."),
        directive("tep", { loai: "xlsx", ten: "Bảng điểm minh họa" }),
        "## Bảng điểm",
        "Lớp 10A1, học kì I (minh họa)",
        ...markdownTable(
          ["STT", "Họ và tên", "Giữa kì", "Cuối kì", "Trung bình"],
          ["1..35", "", "", "", '=IF(COUNT(C2:D2)<2,"",ROUND((C2*2+D2*3)/5,1))'],
          ["Trung bình", "", "", "", '=IF(COUNT(E2:E36)=0,"",ROUND(AVERAGE(E2:E36),1))'],
        ),
      ]
    : undefined;

const notice: Answer = (input) =>
  says(input, /thông báo|biên bản|thư mời|giấy mời|word|docx|(?:xuất|viết|soạn|tạo) (?:tệp|file|pdf)/i)
    ? [
        opening("Tôi đã soạn một thông báo mẫu; chỗ có dấu chấm để thầy cô điền."),
        directive("tep", { loai: says(input, /pdf/i) ? "pdf" : "docx", ten: "Thông báo họp phụ huynh" }),
        "@coquan: SỞ GIÁO DỤC VÀ ĐÀO TẠO ........ | TRƯỜNG THPT ........",
        "@so: ..../TB-THPT",
        "@ngay: ........, ngày .... tháng .... năm ......",
        "# THÔNG BÁO",
        "@trichyeu: Về việc họp phụ huynh lớp 10A1 (minh họa)",
        "Kính gửi: Quý phụ huynh học sinh lớp 10A1.",
        "",
        "## 1. Thời gian và địa điểm",
        "- Thời gian: 8 giờ 00, Chủ nhật, ngày ..../..../......",
        "- Địa điểm: phòng học của lớp.",
        "",
        "## 2. Nội dung",
        ...markdownTable(
          ["TT", "Nội dung", "Người trình bày"],
          [1, "Kết quả học tập và rèn luyện", "Giáo viên chủ nhiệm"],
          [2, "Trao đổi, thảo luận", "Phụ huynh"],
        ),
        "Kính đề nghị Quý phụ huynh đến dự đầy đủ, đúng giờ.",
        "",
        "@noinhan: Như trên; Lưu: GVCN",
        "@ky: GIÁO VIÊN CHỦ NHIỆM | (Ký, ghi rõ họ tên) | ........................",
        ...suggestions("Thêm phiếu xác nhận tham dự"),
      ]
    : undefined;

/** Which facts of the screen a message asks for. */
const FACT_WORDS: [words: RegExp, idPrefix: string][] = [
  [/chi phí|ngân sách|đã dùng|sử dụng|bao nhiêu tiền/i, "usage."],
  [/dự án/i, "project"],
  [/đề này|ma trận/i, "exam."],
  [/giáo án/i, "lesson."],
  [/slide/i, "deck."],
];

/**
 * The first row of FACT_WORDS that matches decides the prefix. Without a match the filter drops
 * every fact, so the result is undefined, just as when the screen holds no such fact.
 */
const fromFacts: Answer = (input) => {
  const prefix = FACT_WORDS.find(([words]) => says(input, words))?.[1];
  const facts = input.context.flatMap((item) => item.facts).filter(({ id }) => prefix && id.startsWith(prefix));
  if (facts.length === 0) return undefined;
  const offersUsage = prefix === "usage." && input.commands.includes("open_screen");
  return [
    opening("Đây là những gì app đang ghi nhận."),
    ...facts.slice(0, 2).map(({ id }) => directive("fact", id)),
    directive("unseen", "Chưa thấy số liệu của tháng trước trong các dữ kiện của màn này."),
    directive("proposal", "Xem lại các số liệu này vào cuối mỗi tuần."),
    ...(offersUsage ? [directive("card", { command: "open_screen", label: "Mở màn Sử dụng", target: "usage" })] : []),
  ];
};

const fromDocuments: Answer = (input) =>
  input.documents?.length
    ? [
        opening("Các đoạn sau trong tài liệu của dự án gần với câu hỏi nhất:"),
        "",
        ...quotations(input),
        ...suggestions("Tóm tắt cả tài liệu này", "/cauhoi Ra 5 câu hỏi từ tài liệu này"),
      ]
    : undefined;

/**
 * The last resort, which never returns undefined. String.raw keeps the backslashes of the
 * formulas; in an ordinary template the start of \frac would become a form feed.
 */
const anythingElse = (input: ChatInput) => [
  opening(`Đây là câu trả lời minh họa, không phải của AI. Thầy cô vừa hỏi: “${topicOf(input)}”.`),
  "",
  String.raw`Câu trả lời có thể có **công thức**: phương trình $ax^2 + bx + c = 0$ với $\Delta = b^2 - 4ac \ge 0$ có nghiệm`,
  "",
  String.raw`$$x = \frac{-b \pm \sqrt{\Delta}}{2a}$$`,
  "",
  "Để có câu trả lời thật, thầy cô chọn một nguồn ở mục Nguồn AI trong Cài đặt.",
  ...suggestions(
    "/giaibai Giải một bài mẫu về hàm số bậc hai",
    "/cauhoi Ra 5 câu trắc nghiệm về tập hợp",
    "Soạn thông báo họp phụ huynh",
  ),
];

/**
 * All six are evaluated, and the first that isn't undefined wins, so the order of the array is the
 * order of priority. Since fromDocuments answers whenever documents were sent, fromFacts has its
 * turn only without them.
 */
export const conversation = (input: ChatInput) =>
  [newProject, authoring, markSheet, notice, fromDocuments, fromFacts].map((answer) => answer(input)).find(Boolean) ??
  anythingElse(input);
