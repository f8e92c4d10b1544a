/** Problems of mathematics, by the field that they belong to. */
import { drawing, numeric, type ProblemKind, table } from "./problem.ts";

/**
 * Raw, so that the backslashes of a formula reach the reader. A plain template would turn the `\t`
 * of `\times` into a tab and drop the backslash of `\dfrac`. The `${…}` parts are still filled in.
 */
const tex = String.raw;

/**
 * Three kinds, taken in the order of this list. With k = 1 the first has A = [-1; 3) and B = (1;
 * 7], so the answer is (1; 3); its wrong options are the union, the closed interval and the part
 * of A up to 1. The Venn problem keeps its numbers in the figure alone, so the question cannot be
 * solved without it: 13 + 5 = 18 play football, 9 + 5 = 14 badminton, and 18 + 14 - 5 = 27. Its
 * slips are 32, with the overlap counted twice, 22, with it left out, and 18, football alone.
 */
export const SETS: ProblemKind[] = [
  (k) => ({
    question: tex`Cho hai tập hợp $A = [${-k}; ${k + 2})$ và $B = (${k}; ${k + 6}]$. Xác định tập hợp $A \cap B$.`,
    right: `$(${k}; ${k + 2})$`,
    wrong: [`$[${-k}; ${k + 6}]$`, `$[${k}; ${k + 2}]$`, `$[${-k}; ${k}]$`],
    steps: [
      tex`$x \in A \cap B$ khi $${-k} \le x < ${k + 2}$ và $${k} < x \le ${k + 6}$.`,
      tex`Vậy $A \cap B = (${k}; ${k + 2})$.`,
    ],
  }),
  (k) => ({
    question: tex`Lập mệnh đề phủ định của mệnh đề “$\forall x \in \mathbb{R},\ x^2 + ${k} > 0$”.`,
    right: tex`$\exists x \in \mathbb{R},\ x^2 + ${k} \le 0$`,
    wrong: [
      tex`$\forall x \in \mathbb{R},\ x^2 + ${k} \le 0$`,
      tex`$\exists x \in \mathbb{R},\ x^2 + ${k} < 0$`,
      tex`$\exists x \in \mathbb{R},\ x^2 + ${k} > 0$`,
    ],
    steps: [
      tex`Phủ định của $\forall$ là $\exists$, phủ định của $>$ là $\le$.`,
      tex`Mệnh đề phủ định là “$\exists x \in \mathbb{R},\ x^2 + ${k} \le 0$”.`,
    ],
  }),
  (k) => ({
    question:
      "Biểu đồ Ven cho biết số học sinh của một lớp chơi bóng đá và cầu lông. Tính số học sinh chơi ít nhất một môn.",
    ...numeric(k + 26, [k + 31, k + 21, k + 17]),
    steps: [
      `Có $${k + 17}$ em chơi bóng đá, $14$ em chơi cầu lông, $5$ em chơi cả hai môn.`,
      tex`$n(A \cup B) = ${k + 17} + 14 - 5 = ${k + 26}$.`,
    ],
    figure: drawing(
      `Biểu đồ Ven: ${k + 12} em chỉ chơi bóng đá, 9 em chỉ chơi cầu lông, 5 em chơi cả hai`,
      "M50 95a62 62 0 1 0 124 0a62 62 0 1 0 -124 0M126 95a62 62 0 1 0 124 0a62 62 0 1 0 -124 0",
      [
        ["Bóng đá", 95, 22],
        ["Cầu lông", 205, 22],
        [String(k + 12), 90, 100],
        ["5", 150, 100],
        ["9", 210, 100],
      ],
    ),
  }),
];

/**
 * The parabola is (x - (k + 1))² - 4 multiplied out, so its vertex stays at height -4 and the
 * graph window moves along with k. At k = 1 the constant k² + 2k - 3 is 0, and the `replace` cuts
 * " + 0" so that the question reads x² - 4x; at k = 2 it reads x² - 6x + 5. The inequality is
 * built from its roots k and k + 3, which keeps the discriminant at 9 for each k: k = 1 gives x² -
 * 5x + 4 ≤ 0 and the answer 1 ≤ x ≤ 4.
 */
export const FUNCTIONS: ProblemKind[] = [
  (k) => ({
    question: tex`Tìm tập xác định của hàm số $y = \dfrac{2x + 1}{\sqrt{x - ${k}}}$.`,
    right: tex`$(${k}; +\infty)$`,
    wrong: [tex`$[${k}; +\infty)$`, tex`$(-\infty; ${k})$`, tex`$\mathbb{R} \setminus \{${k}\}$`],
    steps: [`Hàm số xác định khi $x - ${k} > 0$.`, tex`Vậy tập xác định là $D = (${k}; +\infty)$.`],
  }),
  (k) => ({
    question:
      `Cho hàm số $y = x^2 - ${2 * k + 2}x + ${k * k + 2 * k - 3}$ có đồ thị như hình vẽ. Tìm tọa độ đỉnh $I$ của parabol.`.replace(
        " + 0$",
        "$",
      ),
    right: `$I(${k + 1}; -4)$`,
    wrong: [`$I(${-k - 1}; -4)$`, `$I(-4; ${k + 1})$`, `$I(${k + 1}; 4)$`],
    steps: [
      tex`Hoành độ đỉnh là $x = -\dfrac{b}{2a} = ${k + 1}$.`,
      `Thay vào hàm số được $y = -4$. Vậy đỉnh là $I(${k + 1}; -4)$.`,
    ],
    figure: {
      kieu: "do_thi",
      ham: [{ f: `(x-${k + 1})^2-4`, nhan: "(P)" }],
      x: [k - 6, k + 8],
      y: [-5, 3],
      diem: [{ x: k + 1, y: -4, nhan: "I" }],
      moTa: "Parabol có bề lõm quay lên trên, đỉnh I",
    },
  }),
  (k) => ({
    question: tex`Giải bất phương trình $x^2 - ${2 * k + 3}x + ${k * (k + 3)} \le 0$.`,
    right: tex`$${k} \le x \le ${k + 3}$`,
    wrong: [`$${k} < x < ${k + 3}$`, tex`$x \le ${k}$ hoặc $x \ge ${k + 3}$`, tex`$${-k - 3} \le x \le ${-k}$`],
    steps: [
      tex`Tam thức có $\Delta = 9 > 0$ và hai nghiệm $x_1 = ${k}$, $x_2 = ${k + 3}$.`,
      tex`Vì $a = 1 > 0$ nên bất phương trình có nghiệm $${k} \le x \le ${k + 3}$.`,
    ],
  }),
];

/**
 * The triangle is 3-4-5 times k. Its path is 120 high and 160 wide, so one fixed drawing is to
 * scale for every k and just the labels change. The area uses sin 30° = 1/2, hence 2(k + 3). In
 * the dot product the slips can meet each other or the answer, and `numeric` then fills up: k = 1
 * gives 1 with slips 7, 11, 7, shown as 7, 11, 2; k = 3 gives 9 with slips 15, 9, 9, shown as 15,
 * 10, 11.
 */
export const GEOMETRY: ProblemKind[] = [
  (k) => ({
    question: "Cho tam giác $ABC$ vuông tại $A$ có kích thước như hình vẽ. Tính độ dài cạnh $BC$.",
    ...numeric(5 * k, [7 * k, 6 * k, 25 * k * k], "cm"),
    steps: [
      `Theo định lí Pythagore, $BC^2 = AB^2 + AC^2 = ${3 * k}^2 + ${4 * k}^2 = ${25 * k * k}$.`,
      `Vậy $BC = ${5 * k}$ cm.`,
    ],
    figure: drawing(`Tam giác ABC vuông tại A, AB = ${3 * k} cm, AC = ${4 * k} cm`, "M80 22V142H240ZM80 130H92V142", [
      ["A", 68, 156],
      ["B", 68, 22],
      ["C", 252, 150],
      [`${3 * k} cm`, 52, 88],
      [`${4 * k} cm`, 160, 161],
    ]),
  }),
  (k) => ({
    question: tex`Tam giác $ABC$ có $AB = ${k + 3}$, $AC = 8$ và $\widehat{A} = 30^\circ$. Tính diện tích của tam giác.`,
    ...numeric(2 * (k + 3), [4 * (k + 3), 8 * (k + 3), k + 3]),
    steps: [
      tex`$S = \dfrac{1}{2} AB \cdot AC \cdot \sin A$.`,
      tex`$S = \dfrac{1}{2} \cdot ${k + 3} \cdot 8 \cdot \sin 30^\circ = ${2 * (k + 3)}$.`,
    ],
  }),
  (k) => ({
    question: tex`Trong mặt phẳng $Oxy$, cho $\vec{a} = (${k}; 3)$ và $\vec{b} = (4; -1)$. Tính tích vô hướng $\vec{a} \cdot \vec{b}$.`,
    ...numeric(4 * k - 3, [4 * k + 3, 12 - k, k + 6]),
    steps: [
      tex`$\vec{a} \cdot \vec{b} = a_1 b_1 + a_2 b_2$.`,
      tex`$\vec{a} \cdot \vec{b} = ${k} \cdot 4 + 3 \cdot (-1) = ${4 * k - 3}$.`,
    ],
  }),
];

/**
 * The four counts add up to 4k + 52, which 4 divides, so the mean is whole: k = 1 gives 11 + 13 +
 * 19 + 13 = 56 and 14. The slips are the median 13, the largest count 19 and the undivided sum 56.
 * The fractions of the second problem do not pass through `numeric`, so nothing removes equal
 * options there; they differ because 2k is even and can be neither 3 nor 1. With k = 1 they are
 * 2/5 against 3/5, 1/5 and 1/2.
 */
export const STATISTICS: ProblemKind[] = [
  (k) => ({
    question: "Bảng sau ghi số quyển sách mà bốn tổ đã quyên góp. Tính số sách trung bình của mỗi tổ.",
    ...numeric(k + 13, [k + 12, k + 18, 4 * k + 52], "quyển"),
    steps: [
      `Tổng số sách là $${k + 10} + ${k + 12} + ${k + 18} + ${k + 12} = ${4 * k + 52}$.`,
      tex`Số trung bình là $\bar{x} = \dfrac{${4 * k + 52}}{4} = ${k + 13}$.`,
    ],
    figure: table("Số sách của bốn tổ", ["Tổ", 1, 2, 3, 4], ["Số sách", k + 10, k + 12, k + 18, k + 12]),
  }),
  (k) => ({
    question: `Một hộp có $${2 * k}$ viên bi đỏ và $3$ viên bi xanh. Lấy ngẫu nhiên một viên. Tính xác suất lấy được bi đỏ.`,
    right: tex`$\dfrac{${2 * k}}{${2 * k + 3}}$`,
    wrong: [tex`$\dfrac{3}{${2 * k + 3}}$`, tex`$\dfrac{1}{${2 * k + 3}}$`, tex`$\dfrac{1}{${2 * k}}$`],
    steps: [
      `Có $${2 * k + 3}$ kết quả đồng khả năng, trong đó $${2 * k}$ kết quả thuận lợi.`,
      tex`Xác suất cần tìm là $P = \dfrac{${2 * k}}{${2 * k + 3}}$.`,
    ],
  }),
];

/** For the grades that know no functions yet. */
export const ARITHMETIC: ProblemKind[] = [
  (k) => ({
    question: tex`Tính giá trị của biểu thức $${k + 11} + 4 \times 5$.`,
    ...numeric(k + 31, [(k + 15) * 5, k + 20, k + 21]),
    steps: [tex`Nhân trước: $4 \times 5 = 20$.`, `Cộng sau: $${k + 11} + 20 = ${k + 31}$.`],
  }),
  (k) => ({
    question: "Một mảnh vườn hình chữ nhật có kích thước như hình vẽ. Tính chu vi của mảnh vườn.",
    ...numeric(2 * (2 * k + 11), [2 * k + 11, (k + 8) * (k + 3), 4 * (k + 8)], "m"),
    steps: [
      `Nửa chu vi là $${k + 8} + ${k + 3} = ${2 * k + 11}$ (m).`,
      tex`Chu vi là $${2 * k + 11} \times 2 = ${4 * k + 22}$ (m).`,
    ],
    figure: drawing(`Hình chữ nhật dài ${k + 8} m, rộng ${k + 3} m`, "M50 35H240V145H50Z", [
      [`${k + 8} m`, 145, 26],
      [`${k + 3} m`, 268, 95],
    ]),
  }),
  (k) => ({
    question: tex`Một cuộn dây dài $${4 * k + 8}$ m, đã dùng hết $\dfrac{3}{4}$ cuộn. Tính độ dài đoạn dây còn lại.`,
    ...numeric(k + 2, [3 * k + 6, 2 * k + 4, 4 * k + 8 - 0.75], "m"),
    steps: [
      tex`Đã dùng $${4 * k + 8} \times \dfrac{3}{4} = ${3 * k + 6}$ (m).`,
      `Còn lại $${4 * k + 8} - ${3 * k + 6} = ${k + 2}$ (m).`,
    ],
  }),
];
