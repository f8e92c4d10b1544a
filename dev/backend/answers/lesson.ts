/** A made-up lesson plan around the topic's own learning outcomes, and a review that finds one thing to improve. */
import { REVIEW_CRITERIA } from "#core/teach/lesson-model.ts";
import type { AiActivity, LessonBodyInput, LessonBodyOutput, LessonReviewOutput } from "#core/teach/lesson-skills.ts";
import { clip, DEMO_MARK, ProblemPoser } from "./problems/pose.ts";
import { type Problem, table } from "./problems/problem.ts";

/**
 * What teacher and students do, then what comes out of it.
 */
type Step = [gvHs: string, sanPham: string];
/**
 * The activities are written without outcomes; `lessonBody` adds the ids at the end.
 */
type Activity = Omit<AiActivity, "yccd">;

/**
 * Every activity has exactly four steps, and the tuple type holds callers to that. In each
 * activity below they run in the same order: the task is set, carried out, presented and
 * discussed, then concluded by the teacher.
 */
const steps = (...[a, b, c, d]: [Step, Step, Step, Step]): AiActivity["toChuc"] => {
  const step = ([gvHs, sanPham]: Step) => ({ gvHs, sanPham });
  return [step(a), step(b), step(c), step(d)];
};

/**
 * A problem without a figure adds nothing, so the list may be empty. The caption is the figure's
 * own description, cut by `clip` to 120.
 */
const figuresOf = (problems: Problem[]) =>
  problems.flatMap(({ figure }) => (figure ? [{ o: "noiDung", chuThich: clip(figure.moTa, 120), hinh: figure }] : []));

/**
 * Numbers by position. `practice` uses it for questions, answers and solutions of the same list,
 * so "Bài 2" means the same exercise in all three.
 */
const numbered = (texts: string[]) => texts.map((text, at) => `Bài ${at + 1}. ${text}`).join("\n");

/**
 * Takes 5 of the lesson's 45 minutes; the others take 20, 13 and 7, so a change to one has to be
 * made good in another. The problem is asked but its answer is left open, because the last step of
 * `practice` comes back to it.
 */
const opening = (name: string, problem: Problem): Activity => ({
  phut: 5,
  mucTieu: `Tạo hứng thú và gợi nhu cầu tìm hiểu bài “${name}” từ những điều học sinh đã biết.`,
  noiDung: `Học sinh suy nghĩ và dự đoán câu trả lời cho câu hỏi mở đầu: ${problem.question}`,
  sanPham: "Dự đoán của học sinh trên bảng con, kèm một câu giải thích; chưa cần chính xác.",
  toChuc: steps(
    [
      "GV chiếu câu hỏi mở đầu và yêu cầu mỗi HS ghi một dự đoán vào bảng con trong 1 phút.",
      "HS hiểu câu hỏi và chuẩn bị bảng con.",
    ],
    [
      "HS làm việc cá nhân rồi trao đổi với bạn cùng bàn. GV quan sát, chọn hai dự đoán khác nhau.",
      "Dự đoán của từng HS trên bảng con.",
    ],
    [
      "Hai HS có dự đoán khác nhau nêu lí do. Cả lớp giơ tay cho biết mình đồng ý với bạn nào.",
      "Hai cách nghĩ được ghi ở góc bảng.",
    ],
    [`GV chưa kết luận đúng sai, dẫn vào bài “${name}” và hẹn trở lại câu hỏi ở cuối tiết.`, "HS ghi tên bài vào vở."],
  ),
  hinh: figuresOf([problem]),
});

/**
 * The problem serves four times: its question as the example, its steps as the groups' product,
 * its right answer as the result agreed on, and its first wrong answer as the mistake to explain.
 * It therefore needs at least one wrong answer. At most three aims are listed, though the activity
 * is linked to all the ids. The 8 minutes of group work in the text have to fit into `phut`.
 */
const newKnowledge = (name: string, aims: string[], example: Problem): Activity => ({
  phut: 20,
  mucTieu: aims.slice(0, 3).join("\n"),
  noiDung: `Học sinh đọc sách giáo khoa và làm Phiếu học tập số 1 theo nhóm bốn.\nVí dụ. ${example.question}`,
  sanPham: `Phiếu học tập số 1 đã hoàn thành và phần ghi nhớ của bài “${name}” do học sinh tự phát biểu.`,
  toChuc: steps(
    [
      "GV chia lớp thành các nhóm bốn, phát Phiếu học tập số 1 và nêu rõ thời gian làm việc là 8 phút.\nHS cử nhóm trưởng, thư kí và người báo cáo.",
      "Mỗi nhóm có phiếu và đã phân công xong.",
    ],
    [
      "HS đọc sách giáo khoa, làm ví dụ vào phần giấy của mình rồi thống nhất lời giải chung.\nGV đến từng nhóm, gợi ý bằng câu hỏi: đã biết những gì, cần tìm điều gì?",
      example.steps.join("\n"),
    ],
    [
      "Một nhóm chụp phiếu, gửi lên bảng tương tác của lớp và trình bày. Các nhóm khác đối chiếu, đặt câu hỏi và bổ sung.\nGV hỏi thêm: bước nào dễ nhầm nhất, và có thể kiểm tra lại kết quả bằng cách nào?",
      `Kết quả cả lớp thống nhất: ${example.right}.`,
    ],
    [
      "GV chuẩn hóa kiến thức, chỉ ra sai lầm vừa gặp và cho hai HS nhắc lại bằng lời của mình.",
      `HS ghi phần ghi nhớ vào vở và biết vì sao “${example.wrong[0]}” là sai.`,
    ],
  ),
  hinh: figuresOf([example]),
});

/**
 * The texts speak of two exercises, "Bài 1" for everyone and "Bài 2" for the quick ones, so the
 * list should hold exactly two. The 7 minutes of individual work are part of the 13.
 */
const practice = (name: string, exercises: Problem[]): Activity => ({
  phut: 13,
  mucTieu: `Củng cố kiến thức của bài “${name}” qua bài tập từ dễ đến khó và rèn cách trình bày lời giải.`,
  noiDung: numbered(exercises.map((exercise) => exercise.question)),
  sanPham: numbered(exercises.map((exercise) => `${exercise.right}.`)),
  toChuc: steps(
    [
      "GV giao hai bài tập: cả lớp làm Bài 1, HS nào xong sớm làm tiếp Bài 2. Đáp số được gửi qua biểu mẫu trực tuyến.",
      "HS nhận nhiệm vụ và mở biểu mẫu.",
    ],
    [
      "HS làm bài cá nhân trong 7 phút. GV xem thống kê đáp số, đến hỗ trợ những HS còn lúng túng.\nHS gặp khó khăn được xem lại ví dụ trong phiếu học tập; HS làm xong sớm tự đặt một bài tương tự để đố bạn.",
      numbered(exercises.map((exercise) => exercise.steps.join(" "))),
    ],
    [
      "Hai HS trình bày trên bảng. Các HS khác đổi vở, chấm chéo theo từng bước của lời giải.",
      "Bài làm đã được bạn nhận xét và sửa lỗi.",
    ],
    [
      "GV chữa lỗi mà nhiều HS mắc nhất, ghi nhận cách làm hay rồi trở lại câu hỏi mở đầu.",
      "HS tự đánh giá được dự đoán ban đầu của mình.",
    ],
  ),
  hinh: figuresOf(exercises),
});

/**
 * Needs no problem, since the pairs look for a situation of their own. The table belongs to the
 * product, hence `sanPham` where the other activities use `noiDung`. Its points add up to 3 + 5 +
 * 2 = 10, and the first step speaks of three criteria, so rows and text must change together.
 */
const application = (name: string): Activity => ({
  phut: 7,
  mucTieu: `Vận dụng kiến thức của bài “${name}” vào một tình huống gần gũi với đời sống của học sinh.`,
  noiDung: `Mỗi cặp tìm một tình huống ở gia đình hoặc địa phương có liên quan đến bài “${name}”, đặt một câu hỏi và tự trả lời.`,
  sanPham: "Một trang trình chiếu của mỗi cặp, nộp trước tiết sau và được đánh giá theo bảng tiêu chí.",
  toChuc: steps(
    ["GV nêu nhiệm vụ, giới thiệu bảng tiêu chí và thời hạn nộp bài.", "HS ghi nhiệm vụ và ba tiêu chí vào vở."],
    [
      "Các cặp phác ý tưởng ngay tại lớp; về nhà tìm thêm tư liệu trên Internet, ghi rõ nguồn và hoàn thiện sản phẩm.",
      "Bản phác ý tưởng của từng cặp.",
    ],
    [
      "Hai cặp nêu nhanh ý tưởng. Cả lớp góp ý để tình huống sát với thực tế hơn.",
      "Ý tưởng đã được điều chỉnh theo góp ý.",
    ],
    [
      "GV nhận xét tiết học, tóm tắt kiến thức bằng sơ đồ và dặn HS đọc trước bài tiếp theo.",
      "Sơ đồ tóm tắt bài học trong vở.",
    ],
  ),
  hinh: [
    {
      o: "sanPham",
      chuThich: "Tiêu chí đánh giá sản phẩm",
      hinh: table(
        "Ba tiêu chí và điểm của từng tiêu chí",
        ["Tiêu chí", "Điểm"],
        ["Tình huống có thật, gắn với bài học", 3],
        ["Câu trả lời đúng, lập luận rõ ràng", 5],
        ["Trình bày gọn, ghi rõ nguồn", 2],
      ),
    },
  ],
});

/**
 * Takes the subject, the class and the first six outcomes from the request; the rest is fixed text
 * around the problems.
 */
export function lessonBody(input: LessonBodyInput): LessonBodyOutput {
  const { monTen, lop, yccd } = input;
  const name = clip(input.tenBai, 120);
  // One poser serves the whole plan, so that each call goes on from the last. A new one for each
  // activity would start again from the beginning.
  const poser = ProblemPoser();
  const pose = () => poser(input);
  // Takes off a final full stop and puts one back, so an outcome ends in a single stop whether or
  // not it came with one.
  const outcomes = yccd.slice(0, 6).map(({ text }) => `${clip(text, 500).replace(/\.$/, "")}.`);
  // Never empty: without outcomes there is one general aim. The result below relies on this,
  // because `with(0, …)` throws on an empty list.
  const aims = outcomes.length > 0 ? outcomes : [`Trình bày được nội dung chính của bài “${name}”.`];
  // The same six outcomes as above, so no activity is linked to one that the aims don't show.
  // Without outcomes the list is empty, and so are the links of all four activities.
  const ids = yccd.slice(0, 6).map(({ id }) => id);
  // The demonstration's mark is put on the first aim in a copy, so `newKnowledge` gets the aims
  // without it. `pose` is called four times in the order of the activities: for the opening, the
  // example and the two exercises. The opening is linked to the first outcome and the application
  // to the last, which are the same when there is just one.
  return {
    mucTieu: {
      kienThuc: aims.with(0, `${DEMO_MARK} ${aims[0]}`),
      nangLuc: {
        chung: [
          "Tự chủ và tự học: tự đọc sách giáo khoa, hoàn thành phần việc của mình trong phiếu học tập.",
          "Giao tiếp và hợp tác: trình bày cách làm trước nhóm, lắng nghe và phản hồi ý kiến của bạn.",
          "Giải quyết vấn đề và sáng tạo: nêu dự đoán, thử nhiều cách làm và chọn cách phù hợp nhất.",
        ],
        dacThu: [
          `Dùng đúng thuật ngữ của môn ${monTen} khi phát biểu và giải thích nội dung bài “${name}”.`,
          "Nhận ra vấn đề trong một tình huống thực tế, chọn cách giải quyết và kiểm tra lại kết quả.",
        ],
        so: [
          "Gửi đáp số qua biểu mẫu trực tuyến; tìm tư liệu trên Internet và ghi rõ nguồn.",
          "Dùng phần mềm trình chiếu để trình bày và chia sẻ sản phẩm của nhóm một cách an toàn.",
        ],
      },
      phamChat: [
        "Chăm chỉ: kiên trì làm bài, chủ động hỏi khi chưa hiểu.",
        "Trung thực: báo cáo đúng kết quả của nhóm, chấm chéo khách quan.",
        "Trách nhiệm: hoàn thành phần việc được giao đúng hạn, giúp bạn trong nhóm cùng hiểu bài.",
      ],
    },
    thietBi: {
      giaoVien: [
        "Máy tính, máy chiếu, bảng tương tác của lớp và biểu mẫu trực tuyến để thu đáp số.",
        "Phiếu học tập số 1 (mỗi nhóm một phiếu) và bảng tiêu chí đánh giá sản phẩm.",
      ],
      hocSinh: [`Sách giáo khoa ${monTen} ${lop}, vở ghi, bảng con.`, "Mỗi nhóm một thiết bị có kết nối Internet."],
    },
    hoatDong: [
      { ...opening(name, pose()), yccd: ids.slice(0, 1) },
      { ...newKnowledge(name, aims, pose()), yccd: ids },
      { ...practice(name, [pose(), pose()]), yccd: ids },
      { ...application(name), yccd: ids.slice(-1) },
    ],
  };
}

/** The place of the criterion on digital competence. */
const DIGITAL_CRITERION = 6;

/**
 * The place counts from 0, so it is the seventh item that fails, and it appears only if there are
 * at least seven criteria. The others pass with an empty note.
 */
export const lessonReview = (): LessonReviewOutput => ({
  items: Array.from({ length: REVIEW_CRITERIA }, (_, at) =>
    at === DIGITAL_CRITERION
      ? { dat: false, ghiChu: `${DEMO_MARK} Nên nêu tên công cụ số và từng thao tác của học sinh.` }
      : { dat: true, ghiChu: "" },
  ),
});
