/** Problems of physics, chemistry and biology. */
import { decimal, drawing, numeric, type ProblemKind, table } from "./problem.ts";

/**
 * Raw for the same reason as in the mathematics: in a plain template the `\b` of `\bar` would
 * become a backspace.
 */
const tex = String.raw;

/**
 * The acceleration is 3 for every k, since force and mass grow together; just the slips change.
 * For k = 1 they are 12, 8 and 4: the product, sum and difference of 6 N and 2 kg. Only this first
 * kind has no figure, so it is the one that slides can use. In the graph problem k = 1 gives 4 + 8
 * = 12 m. The slips for the resistors include 1.2k, the value for a parallel circuit.
 */
export const PHYSICS: ProblemKind[] = [
  (k) => ({
    question: `Một vật có khối lượng $${k + 1}$ kg chịu tác dụng của hợp lực $${3 * (k + 1)}$ N. Tính gia tốc của vật.`,
    ...numeric(3, [3 * (k + 1) ** 2, 4 * (k + 1), 2 * (k + 1)], "m/s²"),
    steps: [tex`Theo định luật II Newton, $a = \dfrac{F}{m}$.`, tex`$a = \dfrac{${3 * (k + 1)}}{${k + 1}} = 3$ m/s².`],
  }),
  (k) => ({
    question:
      "Hình vẽ là đồ thị vận tốc – thời gian của một xe chuyển động thẳng. Tính quãng đường xe đi trong $4$ s đầu.",
    ...numeric(4 * k + 8, [4 * k + 16, 4 * k, k + 4], "m"),
    steps: [
      tex`Từ đồ thị, $v_0 = ${k}$ m/s và $a = \dfrac{\Delta v}{\Delta t} = 1$ m/s².`,
      tex`$s = v_0 t + \dfrac{1}{2} a t^2 = ${4 * k + 8}$ m.`,
    ],
    figure: {
      kieu: "do_thi",
      ham: [{ f: `x+${k}`, nhan: "" }],
      x: [0, 10],
      y: [k - 1, k + 5],
      diem: [{ x: 4, y: k + 4, nhan: "" }],
      trucX: "t (s)",
      trucY: "v (m/s)",
      moTa: `Vận tốc tăng đều từ ${k} m/s lên ${k + 4} m/s trong 4 s`,
    },
  }),
  (k) => ({
    question: "Cho đoạn mạch gồm hai điện trở như hình vẽ. Tính điện trở tương đương của đoạn mạch.",
    ...numeric(5 * k, [1.2 * k, k, 6 * k * k], "Ω"),
    steps: ["Hai điện trở mắc nối tiếp nên $R = R_1 + R_2$.", tex`$R = ${2 * k} + ${3 * k} = ${5 * k}\ \Omega$.`],
    figure: drawing(
      `Hai điện trở ${2 * k} Ω và ${3 * k} Ω mắc nối tiếp`,
      "M30 130V70H70M70 58H130V82H70ZM130 70H170M170 58H230V82H170ZM230 70H270V130",
      [
        [`${2 * k} Ω`, 100, 48],
        [`${3 * k} Ω`, 200, 48],
        ["A", 30, 150],
        ["B", 270, 150],
      ],
    ),
  }),
];

/**
 * The masses are chosen for short decimals, and `decimal` rounds away the noise of floating point:
 * 0.1 * 3 is shown as 0{,}3. In the table k = 1 gives 24, 40 and 48 mL, so the rate is 40 / 20 =
 * 2; the slips 2.4 and 1.6 come from reading the 10 s or the 30 s column. For NaOH, 2 g is 0.05
 * mol, and in half a litre that makes 0.1 M.
 */
export const CHEMISTRY: ProblemKind[] = [
  (k) => ({
    question: tex`Cho $${decimal(6.5 * k)}$ g kẽm tác dụng hết với dung dịch $\ce{HCl}$ dư. Tính số mol khí $\ce{H2}$ thu được (Zn = 65).`,
    ...numeric(0.1 * k, [0.2 * k, 0.05 * k, 0.4 * k], "mol"),
    steps: [
      tex`$\ce{Zn + 2HCl -> ZnCl2 + H2 ^}$.`,
      tex`$n_{\ce{H2}} = n_{\ce{Zn}} = \dfrac{${decimal(6.5 * k)}}{65} = ${decimal(0.1 * k)}$ mol.`,
    ],
  }),
  (k) => ({
    question: tex`Bảng sau ghi thể tích khí thoát ra trong phản ứng $\ce{CaCO3 + 2HCl -> CaCl2 + CO2 + H2O}$. Tính tốc độ thoát khí trung bình trong $20$ s đầu.`,
    ...numeric((k + 3) / 2, [k + 3, (k + 3) * 0.6, (k + 3) * 0.4], "mL/s"),
    steps: [
      tex`Sau $20$ s thu được $${10 * (k + 3)}$ mL khí $\ce{CO2}$.`,
      tex`$\bar{v} = \dfrac{${10 * (k + 3)}}{20} = ${decimal((k + 3) / 2)}$ mL/s.`,
    ],
    figure: table(
      "Thể tích khí theo thời gian",
      ["Thời gian (s)", 0, 10, 20, 30],
      [tex`Thể tích $\ce{CO2}$ (mL)`, 0, 6 * (k + 3), 10 * (k + 3), 12 * (k + 3)],
    ),
  }),
  (k) => ({
    question: tex`Hòa tan $${2 * k}$ g $\ce{NaOH}$ vào nước được $500$ mL dung dịch. Tính nồng độ mol của dung dịch.`,
    ...numeric(0.1 * k, [0.05 * k, 0.025 * k, 4 * k], "M"),
    steps: [
      tex`$n_{\ce{NaOH}} = \dfrac{${2 * k}}{40} = ${decimal(0.05 * k)}$ mol.`,
      tex`$C_M = \dfrac{n}{V} = ${decimal(0.1 * k)}$ M.`,
    ],
  }),
];

/**
 * A equals T and G equals C, as pairing demands; a change to one count must be made to its
 * partner. With k = 1 the bonds are 2 · 500 + 3 · 400 = 2200. The slip 2300 swaps the two bond
 * numbers, 1800 counts two for every pair, and 900 is just the number of pairs.
 */
export const BIOLOGY: ProblemKind[] = [
  (k) => ({
    question: `Có $${k + 1}$ tế bào cùng nguyên phân $3$ lần liên tiếp. Tính số tế bào con được tạo thành.`,
    ...numeric(8 * (k + 1), [3 * (k + 1), 6 * (k + 1), 7 * (k + 1)]),
    steps: ["Mỗi tế bào tạo ra $2^3 = 8$ tế bào con.", tex`Tất cả có $${k + 1} \cdot 8 = ${8 * (k + 1)}$ tế bào con.`],
  }),
  (k) => ({
    question: "Bảng sau cho biết số nucleotide của một phân tử DNA mạch kép. Tính số liên kết hydrogen của phân tử.",
    ...numeric(200 * k + 2000, [100 * k + 800, 300 * k + 2000, 200 * k + 1600]),
    steps: [
      "Cặp A – T có $2$ liên kết, cặp G – C có $3$ liên kết.",
      tex`$H = 2A + 3G = 2 \cdot ${100 * k + 400} + 3 \cdot 400 = ${200 * k + 2000}$.`,
    ],
    figure: table(
      "Số nucleotide mỗi loại",
      ["Loại", "A", "T", "G", "C"],
      ["Số lượng", 100 * k + 400, 100 * k + 400, 400, 400],
    ),
  }),
];
