/** The sample's test of one period: ten questions with four options, and three to be worked out. */
import { EXAM_MODEL_FORMAT, type ExamModel } from "#core/exam/model.ts";
import type { ChoiceQuestion, EssayQuestion } from "#core/exam/questions.ts";
import type { ExamSetup } from "#core/exam/setup.ts";
import { sampleLessonSetup, sampleRequirements, tex } from "./scope.ts";

/**
 * The key of the only matrix row. Every question carries it as its `row`, which ties the question
 * to that row, so both must come from the same lesson setup.
 */
const ROW = sampleLessonSetup().chuDe.key;
/**
 * Taken by position: a change in the order of the lesson's requirements would silently attach the
 * questions to other ones.
 */
const [RECOGNISE, EXPLAIN, APPLY] = sampleRequirements();

/**
 * The numbers must agree with `sampleQuestions`. The row's `cau` counts questions by `mucDo`: six
 * of level 1 (q1 to q6), four of level 2 (q7 to q10), two of level 3 (q11, q12) and one of level 4
 * (q13), 13 in all. Points are in hundredths: 700 + 300 = 1000 makes the scale of 10, the three
 * essay questions at 100 each fill the 300, and the ten choice questions share the 700, 0.7 points
 * each.
 */
function sampleExamSetup(): ExamSetup {
  const { mon, lop, chuong, chuDe } = sampleLessonSetup();
  return {
    mon,
    lop,
    chuong: [chuong],
    loaiDe: "kt45",
    thoiGian: 45,
    hinhThuc: "tn_tl",
    soBaiTuLuan: 3,
    thangDiem: 10,
    diemTN: 700,
    diemTL: 300,
    soMaDe: 4,
    header: { so: "", truong: "", to: "", giaoVien: "", namHoc: "", hocKy: null },
    ghiChu: "",
    matrix: [{ key: ROW, chuDe: chuDe.name, chuong: chuong.index, cau: [6, 4, 2, 1], yccd: chuDe.yccd }],
  };
}

/**
 * The part written by hand for both kinds of question. It is picked from the choice question but
 * also spread into the essay question, so these four fields must keep fitting both types.
 */
type Posed = Pick<ChoiceQuestion, "id" | "mucDo" | "yccdMa" | "deBai">;

/**
 * Adds what is the same for all choice questions. `dapAn` counts the options from 1, not 0: in q1
 * the answer 2 means the second option, `$y = x^2 - 3x + 2$`.
 */
const sampleChoiceQuestion = (question: Posed & Pick<ChoiceQuestion, "phuongAn" | "dapAn">): ChoiceQuestion => ({
  ...question,
  loai: "tn",
  row: ROW,
  hinh: null,
});

/** One point, in four steps. */
const sampleEssayQuestion = (question: Posed, steps: [string, string, string, string]): EssayQuestion => ({
  ...question,
  loai: "tl",
  row: ROW,
  huongDanCham: steps.map((step) => `${step} (0,25 điểm)`).join("\n"),
  diem: 100,
  hinh: null,
});

/**
 * A new array with new objects on each call, so a caller may change its own. Moving a question to
 * another `mucDo` means changing the counts in `sampleExamSetup`, and reordering options means
 * changing `dapAn`. Strings with a TeX command carry the `tex` tag, since a plain string would
 * lose the backslash; `{,}` sets a decimal comma without the space that follows a comma in maths.
 * In q13 the limit decides the answer: the vertex at x = 10 would need 300 flasks, but only 280
 * can be had, so x stops at 8 and the profit is 32 · 280 = 8960.
 */
const sampleQuestions = () => [
  sampleChoiceQuestion({
    id: "q1",
    mucDo: 1,
    yccdMa: RECOGNISE.ma,
    deBai: "Hàm số nào sau đây là hàm số bậc hai?",
    phuongAn: ["$y = 2x + 1$", "$y = x^2 - 3x + 2$", "$y = x^3 - 2x^2$", tex`$y = \dfrac{1}{x^2} + x$`],
    dapAn: 2,
  }),
  sampleChoiceQuestion({
    id: "q2",
    mucDo: 1,
    yccdMa: RECOGNISE.ma,
    deBai: "Viết hàm số $y = 5x - 2x^2 + 1$ dưới dạng $y = ax^2 + bx + c$ thì hệ số $a$ bằng",
    phuongAn: ["$5$", "$2$", "$-2$", "$1$"],
    dapAn: 3,
  }),
  sampleChoiceQuestion({
    id: "q3",
    mucDo: 1,
    yccdMa: RECOGNISE.ma,
    deBai: tex`Trục đối xứng của parabol $y = ax^2 + bx + c$ (với $a \ne 0$) là đường thẳng`,
    phuongAn: [
      tex`$x = -\dfrac{b}{2a}$`,
      tex`$x = \dfrac{b}{2a}$`,
      tex`$x = -\dfrac{b}{a}$`,
      tex`$y = -\dfrac{b}{2a}$`,
    ],
    dapAn: 1,
  }),
  sampleChoiceQuestion({
    id: "q4",
    mucDo: 1,
    yccdMa: RECOGNISE.ma,
    deBai: "Parabol nào sau đây có bề lõm quay xuống dưới?",
    phuongAn: ["$y = x^2 - 4$", "$y = 2x^2 - 3x - 5$", "$y = -1 + 3x^2$", "$y = -x^2 + 4x + 1$"],
    dapAn: 4,
  }),
  sampleChoiceQuestion({
    id: "q5",
    mucDo: 1,
    yccdMa: EXPLAIN.ma,
    deBai:
      "Một hàm số bậc hai có đồ thị là parabol đỉnh $I(1; -4)$, bề lõm quay lên trên. Hàm số đó đồng biến trên khoảng nào sau đây?",
    phuongAn: [tex`$(-\infty; 1)$`, tex`$(1; +\infty)$`, tex`$(-4; +\infty)$`, tex`$(-\infty; -4)$`],
    dapAn: 2,
  }),
  sampleChoiceQuestion({
    id: "q6",
    mucDo: 1,
    yccdMa: EXPLAIN.ma,
    deBai: "Một hàm số bậc hai có đồ thị là parabol đỉnh $I(2; 5)$, bề lõm quay xuống dưới. Hàm số đó có",
    phuongAn: [
      "giá trị lớn nhất bằng $5$",
      "giá trị nhỏ nhất bằng $5$",
      "giá trị lớn nhất bằng $2$",
      "giá trị nhỏ nhất bằng $2$",
    ],
    dapAn: 1,
  }),
  sampleChoiceQuestion({
    id: "q7",
    mucDo: 2,
    yccdMa: EXPLAIN.ma,
    deBai: "Giá trị nhỏ nhất của hàm số $y = x^2 - 6x + 5$ bằng",
    phuongAn: ["$3$", "$5$", "$-4$", "$-9$"],
    dapAn: 3,
  }),
  sampleChoiceQuestion({
    id: "q8",
    mucDo: 2,
    yccdMa: EXPLAIN.ma,
    deBai: "Hàm số $y = -2x^2 + 8x - 3$ nghịch biến trên khoảng nào sau đây?",
    phuongAn: [tex`$(-\infty; 2)$`, tex`$(2; +\infty)$`, tex`$(-2; +\infty)$`, tex`$(-\infty; 5)$`],
    dapAn: 2,
  }),
  sampleChoiceQuestion({
    id: "q9",
    mucDo: 2,
    yccdMa: APPLY.ma,
    deBai:
      "Sau khi được đá lên $t$ giây, một quả bóng ở độ cao $h(t) = -5t^2 + 20t + 1$ (mét). Độ cao lớn nhất mà quả bóng đạt được là",
    phuongAn: ["2 m", "16 m", "20 m", "21 m"],
    dapAn: 4,
  }),
  sampleChoiceQuestion({
    id: "q10",
    mucDo: 2,
    yccdMa: RECOGNISE.ma,
    deBai: "Parabol $y = 2x^2 + 4x - 1$ có đỉnh là",
    phuongAn: ["$I(-1; -3)$", "$I(1; 5)$", "$I(-2; -1)$", "$I(-1; -7)$"],
    dapAn: 1,
  }),
  sampleEssayQuestion(
    {
      id: "q11",
      mucDo: 3,
      yccdMa: EXPLAIN.ma,
      deBai:
        "Hàm số $y = -x^2 + bx + c$ có đồ thị là parabol $(P)$ với đỉnh $I(1; 4)$. Tìm $b$ và $c$, nêu các khoảng đồng biến, nghịch biến của hàm số rồi vẽ $(P)$.",
    },
    [
      tex`Hoành độ đỉnh là $\dfrac{b}{2} = 1$, suy ra $b = 2$.`,
      "Đỉnh thuộc $(P)$ nên $-1 + 2 + c = 4$, suy ra $c = 3$. Hàm số là $y = -x^2 + 2x + 3$.",
      tex`Vì $a = -1 < 0$ nên hàm số đồng biến trên $(-\infty; 1)$ và nghịch biến trên $(1; +\infty)$.`,
      "Vẽ đúng parabol đỉnh $I(1; 4)$, trục đối xứng $x = 1$, đi qua các điểm $(-1; 0)$, $(0; 3)$, $(2; 3)$, $(3; 0)$.",
    ],
  ),
  sampleEssayQuestion(
    {
      id: "q12",
      mucDo: 3,
      yccdMa: APPLY.ma,
      deBai:
        "Một chiếc cổng hình parabol có hai chân cách nhau 6 m và đỉnh cao 4,5 m so với mặt đường. Một xe tải có mặt cắt ngang là hình chữ nhật rộng 2,4 m, cao 3,5 m đi vào chính giữa cổng. Xe có qua được cổng không? Vì sao?",
    },
    [
      "Chọn gốc toạ độ là trung điểm của hai chân cổng, trục $Ox$ đi qua hai chân cổng, trục $Oy$ hướng lên. Cổng có phương trình $y = ax^2 + 4{,}5$.",
      "Chân cổng $(3; 0)$ thuộc parabol nên $9a + 4{,}5 = 0$, suy ra $a = -0{,}5$.",
      tex`Hai mép xe ứng với $x = \pm 1{,}2$. Tại đó cổng cao $-0{,}5 \cdot 1{,}2^2 + 4{,}5 = 3{,}78$ (m).`,
      "Vì $3{,}78 > 3{,}5$ và càng vào giữa cổng càng cao nên xe qua được cổng.",
    ],
  ),
  sampleEssayQuestion(
    {
      id: "q13",
      mucDo: 4,
      yccdMa: APPLY.ma,
      deBai:
        "Một cửa hàng nhập bình giữ nhiệt với giá 60 nghìn đồng một chiếc. Nếu bán với giá 100 nghìn đồng thì mỗi tháng bán được 200 chiếc, và cứ giảm giá 1 nghìn đồng thì mỗi tháng bán thêm được 10 chiếc. Mỗi tháng cửa hàng nhập được nhiều nhất 280 chiếc. Cửa hàng nên bán với giá bao nhiêu để lợi nhuận trong tháng là lớn nhất? Tính lợi nhuận đó.",
    },
    [
      tex`Gọi $x$ (nghìn đồng) là mức giảm giá. Số bình bán được là $200 + 10x \le 280$ nên chỉ cần xét $x \le 8$.`,
      "Lợi nhuận là $L(x) = (40 - x)(200 + 10x) = -10x^2 + 200x + 8000$ (nghìn đồng).",
      tex`Vì $a < 0$ và hoành độ đỉnh bằng $10$ nên $L$ đồng biến trên $(-\infty; 10)$. Với $x \le 8$, $L$ lớn nhất tại $x = 8$.`,
      "Giá bán là 92 nghìn đồng một chiếc. Lợi nhuận lớn nhất là $L(8) = 8960$ nghìn đồng, tức 8 960 000 đồng.",
    ],
  ),
];

/**
 * The verdict is a literal, like the checks of the slides: nothing here works the questions out
 * again, so whoever edits one has to check its answer and marking guide by hand. Setup and
 * questions are built anew on each call.
 */
export const sampleExamModel = (): ExamModel => ({
  format: EXAM_MODEL_FORMAT,
  setup: sampleExamSetup(),
  questions: sampleQuestions(),
  verify: { state: "verified", reason: null, changes: [] },
  prefilled: [],
});
