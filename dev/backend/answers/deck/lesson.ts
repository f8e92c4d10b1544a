/** The one lesson that the development backend knows as slides: the parabola, on every layout of the kit. */
import type { Kieu2OutlineSlide } from "#core/teach/deck-skills.ts";
import { DISH, MOVING_PARABOLA, PARABOLA } from "./figures.ts";
import { tex } from "./quiz.ts";

/** A slide's line of the outline, and how it is written out. Without a label it has no title block. */
export interface DemoSlide extends Pick<Kieu2OutlineSlide, "loai" | "boCuc" | "nen" | "tieuDe" | "ghiChu"> {
  /**
   * Goes into the slide as HTML, just as written, whereas `tieuDe` is escaped on the way. A
   * character such as `<` in a label must therefore be written as an entity.
   */
  label?: string;
  /**
   * HTML that `deck2Slide` sets inside the `lx-than` block. How it begins matters: on a slide
   * without a label, a body that doesn't start with `<div` is centred. The opening question starts
   * with `<p` and is centred, while the cover starts with `<div` and is not.
   */
  body: string;
  /**
   * Its mere presence marks the outline's line as interactive, since `outlineLine` compares it
   * with undefined; even an empty string would count. A slide without a script must leave the
   * field out, and gets "" when it is written.
   */
  js?: string;
  /**
   * Left out, it becomes false in the outline.
   */
  noi?: boolean;
}

/**
 * The number of texts picks the grid class, so three cards give `lx-luoi-3`. The stylesheet of
 * `freeLook` has grids for two and three cards, so another count would stand there without
 * columns. Names and texts are HTML and may hold formulas. With `steps`, the cards also carry
 * `data-buoc` 1, 2, 3, in the order in which they are given.
 */
const cards = (texts: [name: string, text: string][], { steps = false } = {}) =>
  `<div class="lx-luoi-${texts.length}">${texts
    .map(([name, text], at) => {
      const head = `<p class="lx-co-2 so-the">${at + 1}</p><h3>${name}</h3>`;
      return `<div class="lx-the"${steps ? ` data-buoc="${at + 1}"` : ""}>${head}<p>${text}</p></div>`;
    })
    .join("")}</div>`;

/**
 * The first row becomes the head and must be there, because an empty list would fail on `head!`.
 * Five rows of three texts give one head row and four body rows. Cells are HTML, which is how the
 * first column gets its bold type.
 */
const table = ([head, ...rows]: string[][]) => {
  // Takes the cell's tag first and the texts later, so that one function writes both the `th` row
  // and the `td` rows.
  const row = (cell: string) => (texts: string[]) =>
    `<tr>${texts.map((text) => `<${cell}>${text}</${cell}>`).join("")}</tr>`;
  // `row("td")` goes straight to `map`; the index that `map` also passes is ignored, as the inner
  // function takes the texts alone.
  return `<table class="lx-bang"><thead>${row("th")(head!)}</thead><tbody>${rows.map(row("td")).join("")}</tbody></table>`;
};

/**
 * Starts with `<div`, so a body made by it is never centred by `deck2Slide`.
 */
const row = (...columns: string[]) => `<div class="lx-hang">${columns.join("")}</div>`;
/**
 * `flex` is the figure's share of the row. In the stylesheet of `freeLook` a text column has
 * `flex:1`, so a figure of 1.5 gets about 60% of the width there and the column 40%.
 */
const figure = (html: string, flex = 1) => `<div class="lx-khung-hinh" style="flex:${flex}">${html}</div>`;

/**
 * These slides follow the cover. `slideAsked` finds a slide again by its exact `tieuDe`, searching
 * OPENING, KNOWLEDGE and CLOSING in that order, so a title may occur just once in the three lists;
 * a second slide of the same title would never be reached. The title of a slide without a label is
 * not printed, which is why the question is written out in its body.
 */
export const OPENING: DemoSlide[] = [
  {
    loai: "muc_tieu",
    boCuc: "hang_the",
    nen: "sang",
    label: "Mục tiêu",
    tieuDe: "Sau tiết học, em làm được ba việc",
    ghiChu: "Mời một học sinh đọc ba mục tiêu; cuối tiết quay lại để cả lớp tự đánh giá.",
    body: `${cards([
      ["Nhận ra", "Chỉ ra hàm số bậc hai và đọc đúng ba hệ số của nó."],
      ["Vẽ", "Tìm đỉnh, trục đối xứng rồi vẽ parabol trên giấy ô li."],
      ["Vận dụng", "Tính độ cao lớn nhất của tia nước hay của quả bóng."],
    ])}<p class="lx-co-3">Cả ba việc đều bắt đầu từ <b>đỉnh của parabol</b>.</p>`,
  },
  {
    loai: "khoi_dong",
    boCuc: "phat_bieu",
    nen: "nhan",
    tieuDe: "Tia nước rơi xuống theo đường nào?",
    ghiChu: "Cho học sinh vẽ dự đoán vào bảng con trong một phút.",
    body: '<p class="lx-co-1" style="max-width:1200px">Tia nước phun lên rồi rơi xuống theo đường nào?</p><p class="lx-co-3">Hãy vẽ dự đoán của em vào bảng con.</p>',
  },
];

/**
 * Backslashes are doubled because these are template strings: `\\ne` reaches the page as `\ne`.
 * Some numbers hang together across slides. The worked example takes h = -5t² + 20t, so t = -20 /
 * (2 · (-5)) = 2 and h = -20 + 40 = 20; the next slide then shows 20 m, with 2 seconds up and 2
 * down. Change the formula and both slides must follow. On the slider's slide the readout "a =
 * 1,0" repeats the starting value 1 of the input.
 */
export const KNOWLEDGE: DemoSlide[] = [
  {
    loai: "kien_thuc",
    boCuc: "phat_bieu",
    nen: "sang2",
    tieuDe: "Hàm số bậc hai có ba hệ số",
    ghiChu: "Hỏi cả lớp: nếu a bằng 0 thì ta được hàm số nào?",
    body: `<p class="lx-co-2">Hàm số bậc hai có dạng</p><p class="lx-co-1" data-vao="phong">${tex("y = ax^2 + bx + c")}</p><p class="lx-co-3">trong đó ${tex("a, b, c")} là các hằng số và ${tex("a \\ne 0")}.</p>`,
  },
  {
    loai: "kien_thuc",
    boCuc: "chu_hinh",
    nen: "sang",
    label: "Khám phá",
    tieuDe: "Đồ thị là một đường parabol",
    ghiChu: "Mời học sinh lên bảng chỉ đỉnh và trục đối xứng trước khi hiện từng ý.",
    body: row(
      `<div class="lx-cot lx-van" style="gap:32px"><p class="lx-trich">Xét hàm số ${tex("y = x^2 - 4x + 3")}.</p><p class="lx-co-3" data-buoc="1"><b>Đỉnh</b> là điểm thấp nhất của đồ thị.</p><p class="lx-co-3" data-buoc="2"><b>Trục đối xứng</b> đi qua đỉnh: \\[x = -\\frac{b}{2a} = 2\\]</p></div>`,
      figure(PARABOLA),
    ),
  },
  {
    loai: "kien_thuc",
    boCuc: "hinh_lon",
    nen: "sang",
    noi: true,
    label: "Quan sát",
    tieuDe: "Hệ số a quyết định bề lõm",
    ghiChu: "Kéo thanh trượt qua số 0 thật chậm và hỏi điều gì xảy ra với đồ thị.",
    js: MOVING_PARABOLA.js,
    body: row(
      figure(MOVING_PARABOLA.html, 1.5),
      `<div class="lx-cot"><p>Parabol ${tex("y = a(x - 2)^2 + 1")}</p><input class="lx-thanh-keo" type="range" min="-2" max="2" step="0.1" value="1"><p class="lx-co-2 so-doc">a = 1,0</p><button class="lx-nut">Làm lại</button><p>Khi a dương, bề lõm quay lên; khi a âm, bề lõm quay xuống.</p></div>`,
    ),
  },
  {
    loai: "kien_thuc",
    boCuc: "bang",
    nen: "sang",
    label: "So sánh",
    tieuDe: "Dấu của a cho biết chiều biến thiên",
    ghiChu: "Che cột bên phải và cho học sinh tự điền theo cột bên trái.",
    body: `${table([
      ["Đặc điểm", "Khi a dương", "Khi a âm"],
      ["<b>Bề lõm</b>", "Quay lên trên", "Quay xuống dưới"],
      ["<b>Bên trái đỉnh</b>", "Nghịch biến", "Đồng biến"],
      ["<b>Bên phải đỉnh</b>", "Đồng biến", "Nghịch biến"],
      ["<b>Tại đỉnh</b>", "Giá trị nhỏ nhất", "Giá trị lớn nhất"],
    ])}<p class="lx-co-3">Hàm số luôn đổi chiều biến thiên <b>tại đỉnh</b>.</p>`,
  },
  {
    loai: "vi_du",
    boCuc: "cac_buoc",
    nen: "sang2",
    label: "Ví dụ mẫu",
    tieuDe: "Ba bước tìm độ cao lớn nhất",
    ghiChu: "Hiện từng bước sau khi học sinh đã nêu cách làm.",
    body: `<p class="lx-co-3">Sau ${tex("t")} giây, tia nước cao ${tex("h = -5t^2 + 20t")} mét. Nó lên cao nhất bao nhiêu?</p>${cards(
      [
        ["Đọc hệ số", `${tex("a = -5")} và ${tex("b = 20")}, nên bề lõm quay xuống.`],
        ["Tìm đỉnh", tex("t = -\\dfrac{20}{2 \\cdot (-5)} = 2")],
        ["Thay số", `${tex("h = -5 \\cdot 4 + 40 = 20")}, tức là 20 mét.`],
      ],
      { steps: true },
    )}`,
  },
  {
    loai: "vi_du",
    boCuc: "so_lon",
    nen: "dam",
    label: "Con số cần nhớ",
    tieuDe: "Đỉnh parabol là điểm cao nhất",
    ghiChu: "Hỏi thêm: sau mấy giây thì nước chạm đất? Dùng tính đối xứng để trả lời.",
    body: row(
      '<div class="lx-cot"><span class="lx-so-lon" data-vao="phong">20 m</span><p>độ cao lớn nhất của tia nước</p></div>',
      '<div class="lx-cot lx-van" style="gap:32px"><p class="lx-trich">Tia nước lên cao bằng một toà nhà <b>sáu tầng</b>.</p><p class="lx-trich">Nước đi lên trong 2 giây, và rơi xuống cũng trong 2 giây.</p></div>',
    ),
  },
  {
    loai: "kien_thuc",
    boCuc: "hinh_lon",
    nen: "sang",
    label: "Liên hệ",
    tieuDe: "Chảo parabol gom sóng về một điểm",
    ghiChu: "Kéo chuột để xoay mô hình, lăn chuột để phóng to.",
    js: DISH.js,
    body: row(
      figure(DISH.html, 1.5),
      '<div class="lx-cot"><h3>Ăng-ten vệ tinh</h3><p>Quay một parabol quanh trục của nó, ta được mặt chảo.</p><p>Mọi tia song song với trục đều phản xạ về <b>tiêu điểm</b>.</p><p class="lx-chu-thich">Mô phỏng minh hoạ. Kéo để xoay.</p></div>',
    ),
  },
];

/**
 * Comes after the quiz. The three steps are joined here instead of by `cards`, since an arrow has
 * to stand between neighbours: `join` puts two arrows between three cards and none at the ends.
 * The homework's answer is 4, reached at x = 1. The farewell has no label, so its words are
 * repeated in the body as a heading.
 */
export const CLOSING: DemoSlide[] = [
  {
    loai: "tom_tat",
    boCuc: "cac_buoc",
    nen: "sang2",
    label: "Ghi nhớ",
    tieuDe: "Vẽ parabol theo ba bước",
    ghiChu: "Cho học sinh nhắc lại ba bước, rồi giao bài về nhà.",
    body: `<div class="lx-chuoi">${[
      ["Tìm đỉnh", `Tính ${tex("x = -\\dfrac{b}{2a}")} rồi thay vào hàm số.`],
      ["Kẻ trục", "Vẽ đường thẳng đứng đi qua đỉnh."],
      ["Nối điểm", "Lấy vài cặp điểm đối xứng, nối thành đường cong."],
    ]
      .map(([name, text]) => `<div class="lx-the"><h3>${name}</h3><p>${text}</p></div>`)
      .join(
        '<div class="lx-mui-ten"></div>',
      )}</div><p class="lx-trich"><b>Về nhà:</b> vẽ parabol ${tex("y = -x^2 + 2x + 3")} và tìm giá trị lớn nhất.</p>`,
  },
  {
    loai: "tong_ket",
    boCuc: "cam_on",
    nen: "dam",
    tieuDe: "Cảm ơn các em đã chú ý theo dõi",
    ghiChu: "Nhận xét tiết học và chào cả lớp.",
    body: '<h1 style="max-width:1100px">Cảm ơn các em đã chú ý theo dõi</h1><p class="lx-co-3">Hẹn gặp lại các em ở tiết học sau.</p>',
  },
];
