/** The sample's lesson plan. It is written as the AI would answer, and goes through the same checks as such an answer. */
import { lessonBodyChars, lessonBodyFingerprint } from "#core/teach/lesson-body.ts";
import { checkLessonBody, checkLessonReview } from "#core/teach/lesson-checks.ts";
import { type ActivityFigure, LESSON_FORMAT, type LessonModel, REVIEW_CRITERIA } from "#core/teach/lesson-model.ts";
import type { AiActivity, LessonBodyOutput } from "#core/teach/lesson-skills.ts";
import { sampleLessonSetup, tex } from "./scope.ts";

/**
 * Joins the parts with a newline and adds none at the end, so lines("a", "b") gives "a\nb", two
 * paragraphs in one field. The parts arrive as finished strings. A part with a TeX backslash must
 * therefore be tagged with `tex` itself, because in a plain literal `\ne` turns into a line break
 * followed by "e".
 */
const lines = (...parts: string[]) => parts.join("\n");

/**
 * The numbers of this problem return in later activities, so they have to change together. With 16
 * m of net and two sides of x, the third side is 16 - 2x, which is positive only for 0 < x < 8.
 * The areas are 2 · 12 = 24, 3 · 10 = 30 and 6 · 4 = 24. The text promises a check in activity 3,
 * and `practice` keeps that promise with the maximum at x = 4. The guesses left in the corner of
 * the board are also taken up again there.
 */
const opening: AiActivity = {
  phut: 5,
  yccd: ["Y1"],
  mucTieu: "Học sinh gặp một hàm số bậc hai trong tình huống thực tế và có nhu cầu tìm giá trị lớn nhất của nó.",
  noiDung: lines(
    "Lớp 10A có 16 m lưới để rào ba cạnh của một vườn rau hình chữ nhật; cạnh còn lại là bức tường có sẵn. Gọi $x$ (mét) là độ dài mỗi cạnh vuông góc với tường.",
    "Câu 1. Viết công thức tính diện tích $S$ của vườn theo $x$.",
    "Câu 2. Tính $S$ khi $x = 2$, $x = 3$, $x = 6$. Dự đoán cách rào để vườn rộng nhất.",
  ),
  sanPham: lines(
    "Câu 1. $S = x(16 - 2x) = -2x^2 + 16x$ với $0 < x < 8$.",
    "Câu 2. Diện tích lần lượt là 24 m², 30 m², 24 m². Dự đoán của học sinh được kiểm chứng ở hoạt động 3.",
  ),
  toChuc: [
    {
      gvHs: lines(
        "Giáo viên nêu tình huống và phác mảnh vườn lên bảng.",
        "Học sinh đọc hai câu hỏi, nhận nhiệm vụ theo cặp.",
      ),
      sanPham: "Hình phác mảnh vườn với hai cạnh dài $x$ mét.",
    },
    {
      gvHs: lines(
        "Học sinh lập công thức và tính trong 2 phút.",
        "Giáo viên gợi ý: rào xong hai cạnh thì còn lại bao nhiêu mét lưới?",
      ),
      sanPham: "Cạnh song song với tường dài $16 - 2x$ mét.",
    },
    {
      gvHs: lines(
        "Học sinh của hai cặp nêu kết quả và dự đoán.",
        "Giáo viên ghi các dự đoán ở góc bảng, chưa nhận xét đúng sai.",
      ),
      sanPham: "Khi $x$ tăng, diện tích lúc đầu tăng rồi lại giảm.",
    },
    {
      gvHs: lines(
        "Giáo viên chốt công thức và hỏi: không thử từng số, có tìm được diện tích lớn nhất không?",
        "Học sinh ghi tên bài.",
      ),
      sanPham: "$S = -2x^2 + 16x$ được cho bởi một đa thức bậc hai của $x$.",
    },
  ],
};

/**
 * The table of question 2 in `newKnowledge`, worked out by hand: x = 1 gives 1 - 4 + 3 = 0 and x =
 * 2 gives 4 - 8 + 3 = -1. Both rows have a label and five values, and a column is one point of the
 * parabola. `moTa` repeats the same values in words, so a changed cell has to be changed there
 * too.
 */
const valueTable: ActivityFigure = {
  o: "sanPham",
  chuThich: "Bảng giá trị của hàm số $y = x^2 - 4x + 3$",
  hinh: {
    kieu: "bang",
    dong: [
      ["$x$", "$0$", "$1$", "$2$", "$3$", "$4$"],
      ["$y$", "$3$", "$0$", "$-1$", "$0$", "$3$"],
    ],
    moTa: "Giá trị của hàm số tại x bằng 0, 1, 2, 3, 4 lần lượt là 3, 0, -1, 0, 3.",
  },
};

/**
 * Builds the figure of one parabola with its vertex marked I. `f` is used twice, as TeX in the
 * caption and as the formula of the curve, so it must be readable as both. The vertex is not
 * computed from `f`: the caller has to pass the right one, or the marked point leaves the curve
 * and the description is wrong. `x` and `y` are ranges with the low end first, and they should
 * contain the vertex. Both callers centre `x` on it: [-1, 5] has its middle at 2, [-4, 2] at -1.
 */
const graph = (
  f: string,
  vertex: { x: number; y: number },
  x: [number, number],
  y: [number, number],
): ActivityFigure => ({
  o: "sanPham",
  chuThich: `Parabol $y = ${f}$`,
  hinh: {
    kieu: "do_thi",
    ham: [{ f, nhan: "" }],
    x,
    y,
    diem: [{ ...vertex, nhan: "I" }],
    moTa: `Parabol có đỉnh I(${vertex.x}; ${vertex.y}).`,
  },
});

/**
 * One function carries the whole activity: x^2 - 4x + 3 = (x - 2)^2 - 1, so the vertex is (2; -1),
 * and -b/(2a) = 4/2 = 2 agrees. The answers cite the table as Hình 1 and the graph as Hình 2,
 * which is the order of `hinh` below; swapping the two would make the text point at the wrong
 * figure. The remark in `sampleLessonReview` speaks of this activity's 20 minutes and its value
 * table, so it has to be reread when either changes.
 */
const newKnowledge: AiActivity = {
  phut: 20,
  yccd: ["Y1", "Y2"],
  mucTieu:
    "Học sinh nhận biết hàm số bậc hai; xác định đỉnh, trục đối xứng, hướng bề lõm; vẽ parabol và từ đó đọc ra sự biến thiên, giá trị lớn nhất hoặc nhỏ nhất.",
  noiDung: lines(
    "Phiếu học tập số 1:",
    "Câu 1. Trong GeoGebra, nhập $y = ax^2 + bx + c$ rồi lần lượt kéo các thanh trượt $a$, $b$, $c$. Hệ số nào quyết định hướng bề lõm? Đồ thị ra sao khi $a = 0$?",
    "Câu 2. Cho $y = x^2 - 4x + 3$. Lập bảng giá trị với $x = 0; 1; 2; 3; 4$ rồi vẽ đồ thị. Chỉ ra điểm thấp nhất và trục đối xứng.",
    "Câu 3. Viết hàm số ở câu 2 dưới dạng $y = (x - m)^2 + n$. Giải thích vì sao hàm số có giá trị nhỏ nhất, rồi nêu các khoảng đồng biến, nghịch biến.",
  ),
  sanPham: lines(
    "Câu 1. Bề lõm quay lên khi $a > 0$, quay xuống khi $a < 0$. Khi $a = 0$, đồ thị là một đường thẳng.",
    "Câu 2. Bảng giá trị ở Hình 1, đồ thị ở Hình 2. Điểm thấp nhất là $I(2; -1)$; trục đối xứng là đường thẳng $x = 2$.",
    tex`Câu 3. $y = (x - 2)^2 - 1 \ge -1$, dấu bằng xảy ra khi $x = 2$, nên giá trị nhỏ nhất là $-1$. Hàm số nghịch biến trên $(-\infty; 2)$, đồng biến trên $(2; +\infty)$.`,
  ),
  toChuc: [
    {
      gvHs: lines(
        "Giáo viên nêu định nghĩa từ công thức diện tích vườn rau, rồi chiếu slide 2 để nhắc lại parabol $y = ax^2$.",
        "Học sinh chỉ ra $a$, $b$, $c$ của $S = -2x^2 + 16x$ và nhận phiếu số 1 theo nhóm bốn người.",
      ),
      sanPham: lines(
        tex`Hàm số bậc hai là hàm số cho bởi $y = ax^2 + bx + c$ với $a \ne 0$; tập xác định là $\mathbb{R}$.`,
        "Với $S$: $a = -2$, $b = 16$, $c = 0$.",
      ),
    },
    {
      gvHs: lines(
        "Học sinh làm trong 8 phút: hai bạn kéo thanh trượt và ghi nhận xét, hai bạn lập bảng và vẽ; cả nhóm làm câu 3.",
        "Giáo viên nhắc nối các điểm bằng đường cong trơn và gợi ý thêm bớt $4$ để có bình phương của một hiệu.",
      ),
      sanPham: lines("Năm điểm $(0; 3)$, $(1; 0)$, $(2; -1)$, $(3; 0)$, $(4; 3)$.", "$x^2 - 4x + 3 = (x - 2)^2 - 1$."),
    },
    {
      gvHs: lines(
        "Học sinh của ba nhóm trình bày, mỗi nhóm một câu; các nhóm khác đối chiếu với đồ thị trên máy.",
        "Giáo viên hỏi: hoành độ của điểm thấp nhất liên hệ thế nào với $a = 1$ và $b = -4$?",
      ),
      sanPham: tex`Các điểm có cùng tung độ đối xứng nhau qua đường thẳng $x = 2$, và $2 = -\dfrac{b}{2a}$.`,
    },
    {
      gvHs: lines(
        "Giáo viên khái quát thành công thức, rồi chiếu slide 3 để trình bày mẫu từng bước.",
        "Học sinh ghi kết luận và cách vẽ parabol: tìm đỉnh; vẽ trục đối xứng; lấy giao điểm với các trục toạ độ (nếu có) và các điểm đối xứng với chúng; nối thành đường cong trơn.",
        "Giáo viên lưu ý: khoảng đồng biến, nghịch biến lấy theo hoành độ của đỉnh; giá trị lớn nhất, nhỏ nhất là tung độ của đỉnh.",
      ),
      sanPham: lines(
        tex`Đồ thị là parabol có đỉnh $I\left(-\dfrac{b}{2a}; -\dfrac{\Delta}{4a}\right)$ với $\Delta = b^2 - 4ac$, trục đối xứng $x = -\dfrac{b}{2a}$.`,
        "Khi $a > 0$: bề lõm quay lên; hàm số nghịch biến bên trái, đồng biến bên phải trục đối xứng và đạt giá trị nhỏ nhất tại đỉnh.",
        "Khi $a < 0$: bề lõm quay xuống; hàm số đồng biến bên trái, nghịch biến bên phải trục đối xứng và đạt giá trị lớn nhất tại đỉnh.",
      ),
    },
  ],
  hinh: [valueTable, graph("x^2 - 4x + 3", { x: 2, y: -1 }, [-1, 5], [-2, 5])],
};

/**
 * The graph here is cited as Hình 3, because the count goes on from the two figures of
 * `newKnowledge`. For -x^2 - 2x + 3 the vertex is at x = 2/(-2) = -1 with the value -1 + 2 + 3 =
 * 4. The garden ends at x = -16/(-4) = 4, which lies in 0 < x < 8, so the sides are 4, 4 and 8 m
 * and the area is 32 m². The quiz answers 1B, 2C, 3A belong to slide 4 and are plain text, so a
 * change of that slide does not reach them.
 */
const practice: AiActivity = {
  phut: 15,
  yccd: ["Y2", "Y3"],
  mucTieu: "Học sinh tự vẽ và đọc một parabol có bề lõm quay xuống, rồi dùng đỉnh parabol để giải bài toán mở đầu.",
  noiDung: lines(
    "Trả lời ba câu trắc nghiệm ở slide 4, rồi làm phiếu học tập số 2:",
    "Bài 1. Vẽ parabol $y = -x^2 - 2x + 3$. Nêu các khoảng đồng biến, nghịch biến và giá trị lớn nhất của hàm số.",
    "Bài 2. Lớp 10A nên rào vườn rau thế nào để diện tích lớn nhất? Tính diện tích đó.",
  ),
  sanPham: lines(
    "Trắc nghiệm: 1B, 2C, 3A.",
    tex`Bài 1. Đỉnh $I(-1; 4)$, trục đối xứng $x = -1$; đồ thị đi qua $(-3; 0)$, $(1; 0)$, $(0; 3)$, $(-2; 3)$ (Hình 3). Hàm số đồng biến trên $(-\infty; -1)$, nghịch biến trên $(-1; +\infty)$; giá trị lớn nhất là $4$.`,
    "Bài 2. $S = -2x^2 + 16x$ có $a < 0$ nên lớn nhất tại $x = 4$, thoả mãn $0 < x < 8$. Rào hai cạnh dài 4 m và một cạnh dài 8 m thì vườn rộng nhất, được 32 m².",
  ),
  toChuc: [
    {
      gvHs: lines(
        "Giáo viên chiếu slide 4, mở lời giải sau mỗi câu rồi phát phiếu số 2.",
        "Học sinh giơ thẻ A, B, C, D để chọn đáp án.",
      ),
      sanPham: "Giáo viên biết những học sinh còn nhầm dấu của hoành độ đỉnh.",
    },
    {
      gvHs: lines(
        "Học sinh làm cá nhân trong 7 phút; ai xong sớm kiểm tra hình vẽ bằng GeoGebra.",
        "Giáo viên giúp học sinh còn lúng túng viết riêng $a$, $b$, $c$ trước khi thay vào công thức.",
      ),
      sanPham: lines(
        tex`Bài 1: $x_I = -\dfrac{-2}{2 \cdot (-1)} = -1$.`,
        tex`Bài 2: $x_I = -\dfrac{16}{2 \cdot (-2)} = 4$.`,
      ),
    },
    {
      gvHs: lines(
        "Học sinh lên bảng chữa hai bài; cả lớp đổi phiếu để chấm chéo.",
        "Giáo viên cho lớp so kết quả bài 2 với các dự đoán ở góc bảng.",
      ),
      sanPham: "Phiếu đã chấm theo bốn ý: đỉnh, hình vẽ, sự biến thiên, câu trả lời có đơn vị.",
    },
    {
      gvHs: lines(
        "Giáo viên chốt đáp số và cách giải bài toán tìm giá trị lớn nhất.",
        "Học sinh sửa lỗi ngay trên phiếu.",
      ),
      sanPham: lines(
        "Bài 1: giá trị lớn nhất là $4$. Bài 2: diện tích lớn nhất là 32 m².",
        "Cách giải: chọn biến và đặt điều kiện; lập hàm số; tìm đỉnh; đối chiếu điều kiện rồi trả lời.",
      ),
    },
  ],
  hinh: [graph("-x^2 - 2x + 3", { x: -1, y: 4 }, [-4, 2], [-2, 5])],
};

/**
 * The ball's height peaks at t = -10/(2 · (-5)) = 1, where h(1) = -5 + 10 + 1.5 = 6.5, half a
 * metre under the 7 m ceiling. Inside the dollar signs the decimal comma is written `{,}`, since
 * TeX would otherwise set a space after it; outside them a bare comma is right. This activity has
 * no `hinh`, so the figure count ends at 3.
 */
const application: AiActivity = {
  phut: 5,
  yccd: ["Y3"],
  mucTieu: "Học sinh dùng hàm số bậc hai để trả lời một câu hỏi về chuyển động và tìm parabol trong đời sống.",
  noiDung: lines(
    "Tại lớp: Sau khi được chuyền lên $t$ giây, quả bóng chuyền ở độ cao $h(t) = -5t^2 + 10t + 1{,}5$ (mét). Bóng có chạm trần nhà thi đấu cao 7 m không?",
    "Về nhà: Chụp thẳng một cổng vòm hoặc một tia nước. Chèn ảnh vào GeoGebra, chỉnh $a$, $b$, $c$ cho parabol khớp với ảnh nhất.",
  ),
  sanPham: lines(
    "Tại lớp: Vì $a < 0$ nên bóng lên cao nhất tại $t = 1$, khi đó $h(1) = 6{,}5 < 7$. Bóng không chạm trần.",
    "Về nhà: Ảnh có parabol kèm công thức và toạ độ đỉnh, nộp vào thư mục chung của lớp trước tiết sau.",
  ),
  toChuc: [
    {
      gvHs: lines("Giáo viên nêu bài toán quả bóng.", "Học sinh xác định đại lượng cần so sánh với 7 m."),
      sanPham: "Cần tìm giá trị lớn nhất của $h(t)$.",
    },
    {
      gvHs: lines("Học sinh tính theo cặp trong 2 phút.", "Giáo viên hỏi: mỗi toạ độ của đỉnh cho biết điều gì?"),
      sanPham: "Đỉnh là $I(1; 6{,}5)$.",
    },
    {
      gvHs: lines("Học sinh của một cặp trả lời và giải thích.", "Giáo viên mời một cặp khác nhận xét về đơn vị."),
      sanPham: "Hoành độ của đỉnh là thời điểm (1 giây), tung độ là độ cao lớn nhất (6,5 m).",
    },
    {
      gvHs: lines(
        "Giáo viên kết luận, giao việc về nhà và nhắc không chụp người khác khi chưa được đồng ý.",
        "Học sinh ghi nhiệm vụ và hạn nộp.",
      ),
      sanPham: "Bóng lên cao nhất 6,5 m, còn cách trần 0,5 m.",
    },
  ],
};

/**
 * The order of `hoatDong` matters, since the texts refer to activities and figures by number. The
 * four lengths add up to 5 + 20 + 15 + 5 = 45 minutes, and together the activities name Y1, Y2 and
 * Y3, matching the three requirements of the setup. The equipment list repeats the topic's name as
 * the title of the deck and counts 4 slides, which must cover the slide numbers 2 to 4 used in the
 * activities.
 */
const sampleLessonBody: LessonBodyOutput = {
  mucTieu: {
    kienThuc: [
      tex`Nhận biết được hàm số bậc hai $y = ax^2 + bx + c$ (với $a \ne 0$); xác định được đỉnh, trục đối xứng và hướng bề lõm của parabol.`,
      "Vẽ được parabol; dựa vào đồ thị giải thích được sự biến thiên, giá trị lớn nhất hoặc nhỏ nhất của hàm số.",
      "Vận dụng được hàm số bậc hai vào bài toán diện tích lớn nhất và bài toán độ cao của vật được ném lên.",
    ],
    nangLuc: {
      chung: [
        "Tự chủ và tự học: tự hoàn thành phiếu học tập số 2 và sửa lỗi sau khi được chấm chéo.",
        "Giao tiếp và hợp tác: chia việc trong nhóm, trình bày và bảo vệ nhận xét về đồ thị.",
        "Giải quyết vấn đề và sáng tạo: dự đoán cách rào vườn rộng nhất rồi tìm cách kiểm chứng.",
      ],
      dacThu: [
        "Tư duy và lập luận toán học: giải thích giá trị nhỏ nhất bằng cách đưa biểu thức về dạng bình phương.",
        "Mô hình hoá toán học: lập hàm số diện tích, đặt điều kiện cho biến và nêu ý nghĩa thực tế của đỉnh parabol.",
        "Giao tiếp toán học: chuyển đổi giữa công thức, bảng giá trị và đồ thị; dùng đúng kí hiệu khoảng.",
      ],
      so: ["Dùng thanh trượt trong GeoGebra để khảo sát vai trò của từng hệ số và kiểm tra đồ thị vẽ bằng tay."],
    },
    phamChat: [
      "Chăm chỉ: tính cẩn thận từng giá trị, vẽ đồ thị đúng tỉ lệ.",
      "Trung thực: ghi đúng dự đoán ban đầu của mình, chấm bài của bạn khách quan.",
      "Trách nhiệm: hoàn thành phần việc trong nhóm, chỉ dùng thiết bị cho nhiệm vụ học tập.",
    ],
  },
  thietBi: {
    giaoVien: [
      "Máy tính, máy chiếu và bộ slide “Hàm số bậc hai và parabol” (4 slide).",
      "Phiếu học tập số 1 (mỗi nhóm một phiếu) và số 2 (mỗi học sinh một phiếu).",
      "Thước thẳng, phấn màu, bảng phụ kẻ ô vuông.",
    ],
    hocSinh: [
      "Sách giáo khoa Toán 10, vở ghi, giấy kẻ ô vuông.",
      "Thước thẳng, bút chì, máy tính cầm tay, bộ thẻ A, B, C, D.",
      "Mỗi nhóm một điện thoại hoặc máy tính bảng đã cài GeoGebra.",
    ],
  },
  hoatDong: [opening, newKnowledge, practice, application],
};

/** The last criterion is not met, so that the sample also shows what a remark looks like. */
const sampleLessonReview = {
  items: [
    ...Array.from({ length: REVIEW_CRITERIA - 1 }, () => ({ dat: true, ghiChu: "" })),
    { dat: false, ghiChu: "Hoạt động 2 khá nặng cho 20 phút, nên giao lập bảng giá trị từ nhà." },
  ],
};

/**
 * Builds the whole model or throws; there is no partial result. `insertSampleProject` calls it
 * after the project's row is written, so a refusal here relies on the surrounding transaction to
 * take that row back. The caller supplies the time, which keeps the clock out of this function.
 */
export function showcaseLesson(at: Date): LessonModel {
  // The same object is used for the check and stored in the model, so the body is held against
  // exactly the setup that it is saved with.
  const setup = sampleLessonSetup();
  // A text edited above can fail here at run time even though it compiles, because the type covers
  // only the shape.
  const checked = checkLessonBody(setup, sampleLessonBody);
  if (!checked.ok) throw new Error(`showcaseLesson: the body was refused (${checked.reason})`);
  // The review has one item for each of REVIEW_CRITERIA: were there 5, four would be met and the
  // fifth not. Its length follows the constant, but the remark stays with whichever criterion is
  // last.
  const { items } = checkLessonReview(sampleLessonReview);
  if (!items) throw new Error("showcaseLesson: the review was refused");
  const { body } = checked;
  // Taken from the body that the check returned, the one stored below, and not from
  // `sampleLessonBody`. Otherwise the review could carry the fingerprint of a text that differs
  // from the saved one.
  const fingerprint = lessonBodyFingerprint(body);
  // No AI call stands behind this plan, hence no prompt version and nothing regenerated.
  // `toISOString` writes the time in UTC and throws on an invalid date.
  return {
    format: LESSON_FORMAT,
    setup,
    body,
    review: { state: "done", reason: null, items, at: at.toISOString(), promptVersion: null, fingerprint },
    guard: { chars: lessonBodyChars(body), regenerated: false },
    edited: [],
    prefilled: [],
  };
}
