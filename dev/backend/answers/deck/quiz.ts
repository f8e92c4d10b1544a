/** The demonstration deck's quiz: as many questions of each level as were asked for, all about one family of parabolas. */
import type { QuizCounts } from "#core/teach/setup.ts";

/**
 * The order is that of the counts in `QuizCounts`, which are read by position.
 */
const LEVELS = ["nb", "th", "vd", "vdc"] as const;
type Level = (typeof LEVELS)[number];

export interface QuizQuestion {
  number: number;
  level: Level;
}

export const tex = (formula: string) => `\\(${formula}\\)`;

/** The right option stands first. `h` is where the vertex lies. */
const WORDINGS: Record<Level, (h: number) => { stem: string; options: string[]; why: string }> = {
  // For h = 2 the axis of y = (x - 2)² is x = 2.
  nb: (h) => ({
    stem: `Parabol ${tex(`y = (x - ${h})^2`)} có trục đối xứng nào?`,
    options: [`x = ${h}`, `x = -${h}`, `y = ${h}`, "x = 0"],
    why: `Trục đối xứng đi qua đỉnh ${tex(`I(${h}; 0)`)}.`,
  }),
  // For h = 2 the parabola is y = x² - 4x, with its vertex at (2; -4).
  th: (h) => ({
    stem: `Đỉnh của parabol ${tex(`y = x^2 - ${2 * h}x`)} là điểm nào?`,
    options: [`(${h}; -${h * h})`, `(-${h}; ${3 * h * h})`, `(${2 * h}; 0)`, `(${h}; ${h * h})`],
    why: `Hoành độ đỉnh là ${tex(`${2 * h} : 2 = ${h}`)}, thay vào được ${tex(`y = -${h * h}`)}.`,
  }),
  // For h = 2 the perimeter is 8, and the best rectangle is a square of side 2 and area 4.
  vd: (h) => ({
    stem: `Hình chữ nhật có chu vi ${4 * h}&nbsp;m có diện tích lớn nhất là bao nhiêu?`,
    options: [h * h, 2 * h * h, h * h - 1, 4 * h * h].map((area) => `${area}\\ \\mathrm{m}^2`),
    why: `Diện tích ${tex(`x(${2 * h} - x)`)} lớn nhất khi ${tex(`x = ${h}`)}.`,
  }),
  // For h = 2 the least value of x² - 4x + m is m - 4, so m > 4. `\gt` and `\lt` keep angle
  // brackets out of the HTML.
  vdc: (h) => ({
    stem: `Tìm ${tex("m")} để ${tex(`x^2 - ${2 * h}x + m`)} luôn dương.`,
    options: [`m \\gt ${h * h}`, `m \\ge ${h * h}`, `m \\lt ${h * h}`, `m \\gt ${h}`],
    why: `Giá trị nhỏ nhất ${tex(`m - ${h * h}`)} phải dương.`,
  }),
};

/**
 * Counts of 2, 1, 1, 1 give nb, nb, th, vd, vdc, numbered 1 to 5 without starting again at a new
 * level.
 */
export const quizQuestions = (counts: QuizCounts): QuizQuestion[] =>
  LEVELS.flatMap((level, at) => Array<Level>(counts[at]!).fill(level)).map((level, at) => ({ number: at + 1, level }));

/** How an outline names its questions, and how the slide's writer finds them there again. */
export const nameQuestion = ({ number, level }: QuizQuestion) => `Câu ${number} (${level.toUpperCase()})`;
/**
 * Reads back what `nameQuestion` wrote; text without such names gives an empty list.
 */
export const questionsNamedIn = (text: string): QuizQuestion[] =>
  [...text.matchAll(/Câu (\d+) \((NB|TH|VDC|VD)\)/g)].map(([, number, level]) => ({
    number: Number(number),
    level: level!.toLowerCase() as Level,
  }));

function questionHtml({ number, level }: QuizQuestion, isAlone: boolean) {
  // Question 1 has h = 2. With h = 1 two options of `vdc` would be equal, as 1 · 1 = 1.
  const { stem, options, why } = WORDINGS[level](number + 1);
  const buttons = [..."ABCD"].map((letter, place) => {
    // Turns the options by the question's number, so the right one (0) stands at D for question 1,
    // then at C, B and A.
    const option = (place + number) % 4;
    return `<button data-lx-chon${option === 0 ? " data-dung" : ""}><b>${letter}.</b> ${tex(options[option]!)}</button>`;
  });
  return `<div class="lx-cau" data-lx-cau data-muc="${level}"><h3>Câu ${number}. ${stem}</h3><div class="lx-lua-chon${isAlone ? " lx-co-3" : ""}">${buttons.join("")}</div><p data-lx-giai>${why}</p></div>`;
}

export function quizHtml(questions: QuizQuestion[]) {
  const html = questions.map((question) => questionHtml(question, questions.length === 1)).join("");
  return questions.length > 1 ? `<div class="lx-luoi-2" style="gap:24px 64px">${html}</div>` : html;
}
