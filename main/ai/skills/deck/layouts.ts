/**
 * The layouts of the kit, as a model gets to know them: when to choose each (`dung`), and the skeleton from which a slide
 * of it is written (`khung`), with the texts to fill in standing in square brackets.
 */
import type { SlideLayout } from "#core/teach/slide.ts";

const titleBlock = (part: string, title = "Tiêu đề một dòng") => `<div class="lx-dau">
  <p class="lx-nhan">[Nhãn: phần của tiết học, ví dụ ${part}]</p>
  <h2>[${title}, tối đa 45 ký tự]</h2>
</div>`;

const ideaCard = (ordinal: string) => `    <div class="lx-the">
      <h3>[Tên ý ${ordinal}, tối đa 4 từ]</h3>
      <p>[Giải thích ý ${ordinal}, tối đa 20 từ]</p>
    </div>`;

const stepCard = (step: number) => `    <div class="lx-the" data-buoc="${step}">
      <h3>[Tên bước ${step}, tối đa 4 từ]</h3>
      <p>[Việc làm ở bước ${step}, tối đa 18 từ]</p>
    </div>`;

const tableRow = (cell: (column: number) => string) => `      <tr>${[1, 2, 3].map(cell).join("")}</tr>`;
const headRow = tableRow((column) => `<th>[Tên cột ${column}, tối đa 3 từ]</th>`);
const bodyRow = (row: number) => tableRow((column) => `<td>[Ô hàng ${row} cột ${column}, tối đa 6 từ]</td>`);

export const DeckLayoutTemplates: Record<SlideLayout, { dung: string; khung: string }> = {
  bia: {
    dung: "Trang bìa đầu bài: tên bài học, môn và lớp, một câu giới thiệu và một hình gợi chủ đề.",
    khung: `<div class="lx-than">
  <div class="lx-hang">
    <div class="lx-cot" style="flex:3">
      <p class="lx-nhan">[Nhãn: môn học và lớp]</p>
      <h1>[Tên bài học, tối đa 50 ký tự]</h1>
      <p class="lx-van">[Một câu giới thiệu bài, tối đa 16 từ]</p>
    </div>
    <div class="lx-khung-hinh" style="flex:2"><p class="lx-chu-thich">[Hình: mô tả hình gợi chủ đề bài học ở đây]</p></div>
  </div>
</div>`,
  },
  phat_bieu: {
    dung: "Một câu duy nhất đáng đứng một mình: câu hỏi khởi động, định nghĩa hoặc điều cần nhớ nhất.",
    khung: `<div class="lx-than lx-than-giua">
  <p class="lx-co-1" style="max-width:1200px">[Một câu cần nhớ, tối đa 14 từ]</p>
  <p class="lx-chu-thich">[Nguồn hoặc chú thích của câu, tối đa 10 từ]</p>
</div>`,
  },
  chu_hinh: {
    dung: "Một ý được giải thích bằng vài câu ngắn bên trái và một hình minh hoạ hoặc mô hình nhỏ bên phải.",
    khung: `${titleBlock("Khám phá")}
<div class="lx-than">
  <div class="lx-hang">
    <div class="lx-cot lx-van">
      <p>[Câu giải thích thứ nhất, tối đa 20 từ]</p>
      <p>[Câu giải thích thứ hai, tối đa 20 từ]</p>
      <p>[Câu giải thích thứ ba, tối đa 20 từ]</p>
    </div>
    <div class="lx-khung-hinh"><p class="lx-chu-thich">[Hình: mô tả hình minh hoạ cần vẽ ở đây]</p></div>
  </div>
</div>`,
  },
  hang_the: {
    dung: "Hai đến bốn ý ngang hàng nhau, như các đặc điểm, các loại hoặc các lí do, mỗi ý một thẻ có tên và một lời giải thích ngắn.",
    khung: `${titleBlock("Nội dung chính", "Tiêu đề một dòng nêu ba ý")}
<div class="lx-than">
  <div class="lx-luoi-3">
${["thứ nhất", "thứ hai", "thứ ba"].map(ideaCard).join("\n")}
  </div>
  <p class="lx-co-3">[Một dòng kết nối ba ý, tối đa 16 từ]</p>
</div>`,
  },
  so_lon: {
    dung: "Một con số hoặc kết quả là điểm nhấn của slide, kèm hai câu nói ý nghĩa của nó.",
    khung: `${titleBlock("Con số cần nhớ")}
<div class="lx-than">
  <div class="lx-hang">
    <div class="lx-cot">
      <span class="lx-so-lon">[Con số, tối đa 6 ký tự]</span>
      <p class="lx-chu-thich">[Đơn vị hoặc tên của con số, tối đa 8 từ]</p>
    </div>
    <div class="lx-cot lx-van">
      <p>[Ý nghĩa của con số, tối đa 18 từ]</p>
      <p>[Điều cần chú ý về con số, tối đa 18 từ]</p>
    </div>
  </div>
</div>`,
  },
  bang: {
    dung: "So sánh hoặc tổng hợp dữ liệu theo hàng và cột, tối đa bốn hàng và ba cột.",
    khung: `${titleBlock("So sánh")}
<div class="lx-than">
  <table class="lx-bang">
    <thead>
${headRow}
    </thead>
    <tbody>
${[1, 2, 3, 4].map(bodyRow).join("\n")}
    </tbody>
  </table>
  <p class="lx-chu-thich">[Nguồn hoặc nhận xét về bảng, tối đa 14 từ]</p>
</div>`,
  },
  cac_buoc: {
    dung: "Một bài toán hoặc quy trình giải theo ba bước nối tiếp, có đề bài ở trên.",
    khung: `${titleBlock("Ví dụ mẫu")}
<div class="lx-than">
  <p class="lx-co-3">[Đề bài hoặc tình huống, tối đa 24 từ]</p>
  <div class="lx-luoi-3">
${[1, 2, 3].map(stepCard).join("\n")}
  </div>
</div>`,
  },
  hinh_lon: {
    dung: "Một hình hoặc mô hình là nhân vật chính của slide, thầy cô điều khiển bằng thanh kéo hoặc nút để cả lớp quan sát.",
    khung: `${titleBlock("Quan sát")}
<div class="lx-than">
  <div class="lx-hang">
    <div class="lx-khung-hinh" style="flex:2"><p class="lx-chu-thich">[Hình: mô tả hình hoặc mô phỏng cần vẽ ở đây]</p></div>
    <div class="lx-cot">
      <p class="lx-chu-thich">[Tên đại lượng đang chỉnh, tối đa 6 từ]</p>
      <input class="lx-thanh-keo" type="range" min="0" max="100" value="50">
      <p class="lx-co-2">[Số đọc hiện tại kèm đơn vị]</p>
      <button class="lx-nut">[Tên nút, tối đa 2 từ]</button>
      <p>[Một câu giải thích điều cần quan sát, tối đa 18 từ]</p>
    </div>
  </div>
</div>`,
  },
  trac_nghiem: {
    dung: "Một câu hỏi trắc nghiệm bốn lựa chọn để kiểm tra nhanh, có lời giải thích sau khi chọn.",
    khung: `${titleBlock("Kiểm tra nhanh")}
<div class="lx-than">
  <div class="lx-cau" data-lx-cau data-muc="nb">
    <h3>[Đề câu hỏi, tối đa 25 từ]</h3>
    <div class="lx-lua-chon">
      <button data-lx-chon data-dung>[Lựa chọn thứ nhất, tối đa 8 từ]</button>
      <button data-lx-chon>[Lựa chọn thứ hai, tối đa 8 từ]</button>
      <button data-lx-chon>[Lựa chọn thứ ba, tối đa 8 từ]</button>
      <button data-lx-chon>[Lựa chọn thứ tư, tối đa 8 từ]</button>
    </div>
    <p data-lx-giai>[Lời giải thích đáp án, tối đa 25 từ]</p>
  </div>
</div>`,
  },
  cam_on: {
    dung: "Trang kết thúc bài: lời cảm ơn và một dòng chào.",
    khung: `<div class="lx-than lx-than-giua">
  <h1>[Lời cảm ơn, tối đa 8 từ]</h1>
  <p class="lx-co-3">[Một dòng chào kết thúc tiết học, tối đa 12 từ]</p>
</div>`,
  },
};

/** The layouts that have room for something to operate. */
export const INTERACTIVE_LAYOUTS: readonly SlideLayout[] = ["hinh_lon", "chu_hinh", "cac_buoc", "trac_nghiem"];

/** How many slides of one deck are interactive, stand on the accent colour, and morph from the slide before. */
export const INTERACTIVE_SLIDES = { min: 2, max: 4 };
export const ACCENT_SLIDES_MAX = 1;
export const MORPHING_SLIDES_MAX = 2;

/** With their brackets, in order. */
export const layoutPlaceholders = (layout: SlideLayout): string[] =>
  DeckLayoutTemplates[layout].khung.match(/\[[^\]]+\]/g) ?? [];
