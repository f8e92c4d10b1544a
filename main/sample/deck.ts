/** The sample's four slides, with a look of their own. Their checks are written out; a test holds them to the checker. */
import type { DeckLook } from "#core/teach/deck-look.ts";
import { DECK_FORMAT, type DeckModel } from "#core/teach/deck-model.ts";
import { withQuizPreset } from "#core/teach/setup-rules.ts";
import { DEFAULT_SLIDE_CHECK, type Slide, type SlideCheck } from "#core/teach/slide.ts";
import { sampleLessonSetup, tex } from "./scope.ts";

/**
 * The colours are custom properties on `.lx-slide`, and the SVGs and the script in the slides
 * refer to them by name, so renaming one here means changing the slides too. The cover swaps
 * `--chu` and `--nen`, which is why its axis of symmetry is drawn in `--nen`. `.cau` has four grid
 * rows for its four children (heading, question, options, explanation); the fixed 104px for the
 * question keeps the options of the three cards level. The fixed width and tabular figures of
 * `.gia-tri` keep the slider still while its number changes.
 */
const sampleDeckLook: DeckLook = {
  phong: { tieuDe: "Be Vietnam Pro", than: "Be Vietnam Pro" },
  css: `
.lx-slide { --nen: #f6f3ec; --chu: #14293a; --nhan: #0b6470; --nhan2: #d2601a; --mo: #566672; --the: #ffffff }
.lx-slide { background: var(--nen); color: var(--chu); font-size: 30px; line-height: 1.45; gap: 32px }
h1 { font-size: 88px; line-height: 1.14; letter-spacing: -0.02em }
h2 { font-size: 52px; letter-spacing: -0.01em }
h3 { font-size: 30px; color: var(--nhan) }
svg text { font-size: 24px; fill: var(--mo) }
.lx-slide[data-loai="bia"] { background: var(--chu); color: var(--nen) }
.bia { flex: 1; display: flex; align-items: center; justify-content: space-between }
.phu-de { margin-top: 36px; font-size: 32px; opacity: 0.85 }
.hang { flex: 1; display: flex; gap: 32px; min-height: 0 }
.cot { flex: 1; display: flex; flex-direction: column; gap: 24px; min-width: 0 }
.the { flex: 1 1 auto; display: flex; flex-direction: column; justify-content: center; gap: 12px; padding: 24px 32px; border-radius: 20px; background: var(--the) }
.keo { display: flex; align-items: center; gap: 24px }
.keo input { flex: 1; height: 36px; accent-color: var(--nhan2) }
.gia-tri { width: 150px; font-size: 34px; font-weight: 700; color: var(--nhan2); font-variant-numeric: tabular-nums }
.nho { font-size: 26px; color: var(--mo) }
.buoc { display: grid; gap: 32px; margin: 0; padding-left: 1.1em }
.buoc li::marker { color: var(--nhan2) }
.ds-cau { flex: 1; display: grid; grid-template-columns: repeat(3, 1fr); gap: 24px }
.cau { display: grid; grid-template-rows: auto 104px auto 1fr; gap: 14px; padding: 28px; border-radius: 20px; background: var(--the); font-size: 28px }
.chon { display: grid; gap: 14px }
.chon button { height: 72px; padding: 0 20px; border: 0; border-radius: 12px; background: var(--nen); color: inherit; font-size: 30px; text-align: left }
.giai { align-self: center; font-size: 26px; color: var(--nhan) }
`.trim(),
};

/**
 * A check written as passed, with the counts laid over the defaults last so that they win. A slide
 * with steps or questions has to give counts that agree with its own HTML, because nothing here
 * derives them. The spread is shallow: nested values of the default stay shared until
 * `sampleDeckModel` clones the slides.
 */
const passedSlideCheck = (counts: Partial<Pick<SlideCheck, "buoc" | "cau">> = {}): SlideCheck => ({
  ...DEFAULT_SLIDE_CHECK,
  trangThai: "dat",
  ...counts,
});

/**
 * The three curves share the control point (330, 1050) and start and end at y = 50, so all have
 * their lowest point at (50 + 1050) / 2 = 550, where the circle sits. Moving the control point or
 * the ends of one curve means moving the circle and the other curves too. The markup holds no
 * backslashes, so it needs no `tex` tag.
 */
const cover: Slide = {
  id: "smau0bia",
  loai: "bia",
  tieuDe: "Hàm số bậc hai và parabol",
  html: `<div class="bia">
  <div style="flex:1">
    <h1 data-lx-t>Hàm số bậc hai<br>và parabol</h1>
    <p data-lx-t class="phu-de">Toán 10 · Chương 3: Hàm số và đồ thị</p>
  </div>
  <svg viewBox="0 0 600 640" width="600" height="640" fill="none" stroke-linecap="round" role="img" aria-label="Một parabol với đỉnh và trục đối xứng">
    <path d="M10 440H590M110 630V10" stroke-width="2" style="stroke:var(--mo)"/>
    <path d="M330 20V620" stroke-width="3" stroke-dasharray="4 14" style="stroke:var(--nen)"/>
    <path d="M160 50Q330 1050 500 50M220 50Q330 1050 440 50" stroke-width="4" style="stroke:var(--nhan)"/>
    <path d="M80 50Q330 1050 580 50" stroke-width="10" style="stroke:var(--nhan2)"/>
    <circle cx="330" cy="550" r="14" style="fill:var(--nen)"/>
  </svg>
</div>`,
  js: "",
  ghiChu:
    "Mở đầu bằng bài toán vườn rau: có 16 m lưới rào ba cạnh, rào thế nào để vườn rộng nhất? Ghi dự đoán của học sinh ở góc bảng để kiểm chứng khi luyện tập.",
  kiemTra: passedSlideCheck(),
};

/**
 * The graph has its origin at (318, 240) and 52 px to a unit. `draw` ends the curve where |y|
 * reaches 4.5 or |x| reaches 6: for a = 1, reach is √4.5 ≈ 2.12 and the ends lie at 240 − 234 = 6
 * px, just inside the top. At a = 0 the division gives Infinity, `Math.min` picks 6 and the curve
 * is a flat line. The control point at −top puts the vertex on the origin. The path starts empty,
 * so no curve shows until `draw` runs. `.keo + .nho` is needed because the left column has a
 * `.nho` of its own.
 */
const knowledge: Slide = {
  id: "smau0kien",
  loai: "kien_thuc",
  tieuDe: "Đồ thị của hàm số bậc hai là một parabol",
  html: tex`<h2 data-lx-t>Đồ thị của hàm số bậc hai là một parabol</h2>
<div class="hang">
  <div class="cot">
    <div class="the"><h3 data-lx-t>Hàm số bậc hai</h3><p data-lx-t>\(y = ax^2 + bx + c\) với \(a \ne 0\)</p></div>
    <div class="the"><h3 data-lx-t>Đỉnh và trục đối xứng</h3><p data-lx-t>\(I\left(-\dfrac{b}{2a};\, -\dfrac{\Delta}{4a}\right)\) và \(x = -\dfrac{b}{2a}\)</p><p data-lx-t class="nho">trong đó \(\Delta = b^2 - 4ac\)</p></div>
    <div class="the"><h3 data-lx-t>Bề lõm</h3><p data-lx-t>Quay lên khi \(a \gt 0\), quay xuống khi \(a \lt 0\)</p></div>
  </div>
  <div class="cot">
    <div class="the">
      <svg class="do-thi" viewBox="0 0 636 480" width="636" height="480" role="img" aria-label="Đồ thị của y = ax²"></svg>
      <div class="keo"><p data-lx-t class="gia-tri">a = 1,0</p><input type="range" min="-3" max="3" step="0.1" value="1" aria-label="Hệ số a"></div>
      <p data-lx-t class="nho">Bề lõm quay lên, đỉnh là điểm thấp nhất.</p>
    </div>
  </div>
</div>`,
  js: `const graph = S.querySelector(".do-thi");
const slider = S.querySelector("input");
const value = S.querySelector(".gia-tri");
const remark = S.querySelector(".keo + .nho");
const UNIT = 52;
const px = (x) => 318 + x * UNIT;
const py = (y) => 240 - y * UNIT;
const stroke = (d, width, colour, opacity) =>
  LX.svg("path", { d, fill: "none", opacity, "stroke-width": width, style: "stroke:var(--" + colour + ")" }, graph);

for (let k = -6; k <= 6; k++) stroke("M" + px(k) + " 0V480M0 " + py(k) + "H636", 1, "mo", 0.18);
stroke("M0 240H634m-12 -7l12 7l-12 7M318 480V2m-7 12l7 -12l7 12", 2, "mo");
for (const [text, x, y] of [["x", 616, 274], ["y", 292, 22], ["O", 290, 268], ["1", px(1) - 5, 268], ["1", 296, py(1) + 8]])
  LX.svg("text", { x, y }, graph, text);
const curve = stroke("", 6, "nhan");
const vertex = LX.svg("circle", { cx: px(0), cy: py(0), r: 9, style: "fill:var(--nhan2)" }, graph);
LX.svg("text", { x: 8, y: 464, style: "font-size:32px;font-weight:700;fill:var(--nhan)" }, graph, "y = ax²");

function draw() {
  const a = Number(slider.value);
  const reach = Math.min(6, Math.sqrt(4.5 / Math.abs(a)));
  const top = a * reach * reach;
  curve.setAttribute("d", "M" + px(-reach) + " " + py(top) + "Q" + px(0) + " " + py(-top) + " " + px(reach) + " " + py(top));
  vertex.style.visibility = a === 0 ? "hidden" : "";
  value.textContent = "a = " + LX.fmt(a, 1);
  if (a > 0) remark.textContent = "Bề lõm quay lên, đỉnh là điểm thấp nhất.";
  else if (a < 0) remark.textContent = "Bề lõm quay xuống, đỉnh là điểm cao nhất.";
  else remark.textContent = "Khi a = 0, đồ thị không còn là parabol.";
}
slider.addEventListener("input", draw);
return { enter: draw };`,
  ghiChu:
    "Cho lớp dự đoán trước, rồi kéo a từ dương qua 0 sang âm. Hỏi thêm: khi giá trị tuyệt đối của a tăng, parabol hẹp lại hay rộng ra? Parabol y = ax² + bx + c có cùng hình dạng, chỉ dời đỉnh từ O đến I.",
  kiemTra: passedSlideCheck(),
};

/**
 * The drawing is worked out by hand for y = x² − 4x + 3, with the origin at (60, 340) and 70 px to
 * a unit: the vertex (2, −1) lands on (60 + 140, 340 + 70) = (200, 410). The curve runs from x =
 * −0.3 to 4.3, and its control height of 780.3 gives (39.7 + 780.3) / 2 = 410 in the middle. New
 * coefficients would need new paths, labels and text. The four points are lines of no length,
 * visible only through the round line caps set on the `svg`. `buoc: 2` matches the two `data-buoc`
 * blocks.
 */
const example: Slide = {
  id: "smau0vidu",
  loai: "vi_du",
  tieuDe: "Ví dụ: vẽ parabol rồi đọc sự biến thiên",
  html: tex`<h2 data-lx-t>Ví dụ: vẽ parabol rồi đọc sự biến thiên</h2>
<p data-lx-t style="font-size:36px">Hàm số \(y = x^2 - 4x + 3\) có các hệ số \(a = 1\), \(b = -4\), \(c = 3\).</p>
<div class="hang">
  <div class="the" data-buoc="1" style="flex:0 0 560px;justify-content:start;gap:32px;padding:36px">
    <h3 data-lx-t>Bước 1. Tìm các điểm</h3>
    <ul class="buoc">
      <li data-lx-t>\(x_I = -\dfrac{b}{2a} = 2\)</li>
      <li data-lx-t>\(y_I = 2^2 - 4 \cdot 2 + 3 = -1\)</li>
      <li data-lx-t>Trục đối xứng \(x = 2\)</li>
      <li data-lx-t>Cắt \(Ox\) tại \((1; 0)\) và \((3; 0)\)</li>
      <li data-lx-t>Cắt \(Oy\) tại \((0; 3)\)</li>
    </ul>
  </div>
  <div class="the" data-buoc="2" style="justify-content:start;gap:24px;padding:36px">
    <h3 data-lx-t>Bước 2. Vẽ và đọc đồ thị</h3>
    <div class="hang" style="align-items:center;gap:24px">
      <svg viewBox="0 0 400 460" width="400" height="460" fill="none" stroke-linecap="round" role="img" aria-label="Parabol y = x² − 4x + 3">
        <path d="M4 340H396m-12 -7l12 7l-12 7M60 456V4m-7 12l7 -12l7 12" stroke-width="2" style="stroke:var(--mo)"/>
        <path d="M200 20V456" stroke-width="2" stroke-dasharray="4 10" style="stroke:var(--nhan2)"/>
        <path d="M39 39.7Q200 780.3 361 39.7" stroke-width="6" style="stroke:var(--nhan)"/>
        <path d="M60 130h0M130 340h0M270 340h0M340 130h0" stroke-width="14" style="stroke:var(--chu)"/>
        <circle cx="200" cy="410" r="9" style="fill:var(--nhan2)"/>
        <text x="380" y="374">x</text><text x="74" y="20">y</text><text x="32" y="368">O</text>
        <text x="112" y="370">1</text><text x="274" y="370">3</text><text x="32" y="140">3</text>
        <text x="218" y="442" style="font-weight:700;fill:var(--nhan2)">I(2; −1)</text>
      </svg>
      <ul class="buoc">
        <li data-lx-t>Nghịch biến<br>trên \((-\infty; 2)\)</li>
        <li data-lx-t>Đồng biến<br>trên \((2; +\infty)\)</li>
        <li data-lx-t>Giá trị nhỏ nhất<br>là \(-1\), tại \(x = 2\)</li>
      </ul>
    </div>
  </div>
</div>`,
  js: "",
  ghiChu:
    "Để học sinh tự tính trước khi hiện từng bước, và đối chiếu với đồ thị các nhóm đã vẽ. Nhấn mạnh: khoảng đồng biến, nghịch biến lấy theo hoành độ của đỉnh, còn giá trị nhỏ nhất là tung độ của đỉnh.",
  kiemTra: passedSlideCheck({ buoc: 2 }),
};

/**
 * Each card marks one option with `data-dung`; they stand at B, C and A, as the speaker notes say,
 * so reordering options means editing the notes. `cau: [2, 1, 0, 0]` counts the cards by
 * `data-muc`: two `nb`, one `th`. In question 3 the vertex is at x = 3 and the value there is −9 +
 * 18 − 4 = 5; the wrong options are the abscissa 3, the constant −4, and 23, which comes from
 * losing the minus sign of x². The `tex` tag matters: an untagged template would read the start of
 * `\ne` as a line break.
 */
const quiz: Slide = {
  id: "smau0quiz",
  loai: "quiz",
  tieuDe: "Kiểm tra nhanh",
  html: tex`<h2 data-lx-t>Kiểm tra nhanh</h2>
<div class="ds-cau">
  <div class="cau" data-lx-cau data-muc="nb">
    <h3 data-lx-t>Câu 1</h3>
    <p data-lx-t>Hàm số nào sau đây là hàm số bậc hai?</p>
    <div class="chon">
      <button data-lx-t data-lx-chon>A. \(y = 3x - 2\)</button>
      <button data-lx-t data-lx-chon data-dung>B. \(y = 4 - x^2\)</button>
      <button data-lx-t data-lx-chon>C. \(y = x^3 + x^2\)</button>
      <button data-lx-t data-lx-chon>D. \(y = 0x^2 + x\)</button>
    </div>
    <p data-lx-t class="giai" data-lx-giai>Có dạng \(ax^2 + bx + c\) với \(a = -1 \ne 0\).</p>
  </div>
  <div class="cau" data-lx-cau data-muc="nb">
    <h3 data-lx-t>Câu 2</h3>
    <p data-lx-t>Parabol đỉnh \(I(3; -2)\) có trục đối xứng là</p>
    <div class="chon">
      <button data-lx-t data-lx-chon>A. \(x = -2\)</button>
      <button data-lx-t data-lx-chon>B. \(y = -2\)</button>
      <button data-lx-t data-lx-chon data-dung>C. \(x = 3\)</button>
      <button data-lx-t data-lx-chon>D. \(y = 3\)</button>
    </div>
    <p data-lx-t class="giai" data-lx-giai>Trục đối xứng đi qua đỉnh và song song với \(Oy\).</p>
  </div>
  <div class="cau" data-lx-cau data-muc="th">
    <h3 data-lx-t>Câu 3</h3>
    <p data-lx-t>Giá trị lớn nhất của hàm số \(y = -x^2 + 6x - 4\) là</p>
    <div class="chon">
      <button data-lx-t data-lx-chon data-dung>A. \(5\)</button>
      <button data-lx-t data-lx-chon>B. \(3\)</button>
      <button data-lx-t data-lx-chon>C. \(-4\)</button>
      <button data-lx-t data-lx-chon>D. \(23\)</button>
    </div>
    <p data-lx-t class="giai" data-lx-giai>Vì \(a \lt 0\) nên hàm số lớn nhất tại đỉnh \(I(3; 5)\).</p>
  </div>
</div>`,
  js: "",
  ghiChu:
    "Cả lớp giơ thẻ, rồi bấm vào phương án được chọn nhiều nhất để hiện lời giải. Đáp án: 1B, 2C, 3A. Ở câu 3, học sinh chọn B là đã nhầm hoành độ của đỉnh với giá trị lớn nhất.",
  kiemTra: passedSlideCheck({ cau: [2, 1, 0, 0] }),
};

/** The editor finds a text by the number that the checker writes on it, and these slides are stored without a check. */
function withNumberedTexts(slide: Slide): Slide {
  // Starts again at 0 for each slide, so a number identifies a text only within its own slide. The
  // cover's heading gets 0 and its subtitle 1.
  let count = 0;
  // The replacement is a function so that `count++` runs once per match; a plain string would give
  // every text the same number. Matching is by bare substring, so no other attribute in the HTML
  // may begin with `data-lx-t`; `data-lx-cau`, `data-lx-chon` and `data-lx-giai` do not. Run it
  // once only: a second pass would add another value behind the first.
  return { ...slide, html: slide.html.replaceAll("data-lx-t", () => `data-lx-t="${count++}"`) };
}

/**
 * The order here is the order of the slides in the deck. Numbering happens once, when the module
 * loads, and every model is copied from this result.
 */
const sampleSlides = [cover, knowledge, example, quiz].map(withNumberedTexts);

/**
 * The quiz counts come from the quiz slide's own check, so the setup and the slide cannot disagree
 * about how many questions there are at each level.
 */
const sampleDeckSetup = () => withQuizPreset(sampleLessonSetup(), quiz.kiemTra.cau);

/**
 * The look and the slides are module constants, so each call hands out deep copies: a caller that
 * edits its deck changes neither the sample nor a deck made earlier. The copy also separates the
 * nested check values that the slides share with the default.
 */
export const sampleDeckModel = (): DeckModel => ({
  format: DECK_FORMAT,
  setup: sampleDeckSetup(),
  giaoDien: structuredClone(sampleDeckLook),
  slides: structuredClone(sampleSlides),
  edited: [],
  prefilled: [],
});
