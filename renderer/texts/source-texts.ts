/** The words for a project's source documents: the list, the search that tries them out, and the viewer. */
import type { ChunkCheck } from "#core/documents/reading.ts";
import { SEND_LIMIT_KB } from "#core/documents/retrieval.ts";
import type { DocumentKind } from "#core/documents/vocabulary.ts";
import {
  nothingReadSentence,
  type PageOutcome,
  pageOutcomeLabels,
  textUsableSentence,
  wordObjectsPhrase,
} from "./document-labels.ts";
import { decimalComma, formatInteger } from "./formats.ts";

const pageWord = (kind: DocumentKind) => (kind === "pptx" ? "slide" : "trang");

const MAX_NAMED_PAGES = 10;

/** "Trang 2, 5, 9", and of a long list its beginning: "Trang 1, 2, … và 80 trang khác". */
function namedPages(pages: readonly number[], kind: DocumentKind) {
  const more = pages.length - MAX_NAMED_PAGES;
  const named = `${kind === "pptx" ? "Slide" : "Trang"} ${pages.slice(0, MAX_NAMED_PAGES).join(", ")}`;
  return more > 0 ? `${named} và ${formatInteger(more)} ${pageWord(kind)} khác` : named;
}

export const sourceTexts = {
  // The list and the search
  cardTitle: "Tài liệu nguồn",
  importButton: "Nạp tài liệu",
  noDocuments: "Dự án chưa có tài liệu nguồn nào.",
  duplicate: "Tệp này đã có trong dự án, app giữ bản đã nạp.",
  view: "Xem",
  genre: "Loại tài liệu",
  genreOf: (name: string) => `Loại tài liệu của ${name}`,
  genrePending: "Chưa tách đoạn",
  genreArchived: "Dự án đang lưu trữ nên không đổi được loại tài liệu.",
  stillReading: "Tài liệu này còn đang được đọc. Chờ đọc xong rồi chọn loại.",
  readFailed: "Không đọc được tệp",
  reading: (read: number, total: number) => `Đang đọc ${formatInteger(read)}/${formatInteger(total)} trang`,
  docxRead: "Tệp Word đọc trực tiếp, không cần OCR",
  /** `count` is 0 when the places were not counted, here and below. */
  docxObjects: (count: number) =>
    `Chữ trong tệp Word đã đọc trực tiếp; ${count === 0 ? "còn chỗ" : `${formatInteger(count)} chỗ`} có ${wordObjectsPhrase} app chưa đọc được`,
  docxObjectsNote: (count: number) =>
    `Tệp Word có ${count === 0 ? "" : `${formatInteger(count)} `}chỗ là ${wordObjectsPhrase} app chưa đọc được; phần chữ còn lại dùng được.`,
  /** How many pages were read in which way: "10 trang đủ chữ, 2 trang cần OCR". */
  routes: (counts: Record<PageOutcome, number>, kind: DocumentKind) =>
    pageOutcomeLabels
      .filter(([route]) => counts[route] > 0)
      .map(([route, label]) => `${formatInteger(counts[route])} ${pageWord(kind)} ${label}`)
      .join(", "),
  noPages: "Chưa có trang nào được đọc",
  unreadAiOn: (count: number, kind: DocumentKind, hasBlocks = true) =>
    `${formatInteger(count)} ${pageWord(kind)} ảnh quét chưa đọc được chữ. ${hasBlocks ? textUsableSentence : nothingReadSentence}`,
  /** What was not read on pages that wait for nothing more. */
  pageWarnings: {
    no_text: (pages: readonly number[], kind: DocumentKind) =>
      `${namedPages(pages, kind)}: app không đọc được chữ nào.`,
    doubtful: (pages: readonly number[], kind: DocumentKind) =>
      `${namedPages(pages, kind)}: chữ đọc được có thể sai hoặc thiếu, thầy cô nên đối chiếu với bản gốc.`,
    mixed: (pages: readonly number[], kind: DocumentKind) =>
      `${namedPages(pages, kind)}: có ${kind === "pptx" ? wordObjectsPhrase : "chữ trong ảnh"} app chưa đọc được; phần chữ còn lại dùng được.`,
  },
  trySearch: "Thử tìm",
  tryLabel: "Câu hỏi để thử tìm",
  tryPlaceholder: "Ví dụ: Điều 7 quy định gì?",
  tryButton: "Tìm",
  tryNote: "Tìm trong mọi tài liệu của dự án.",
  tryEmpty: "Không thấy đoạn nào khớp câu hỏi.",
  attachToAssistant: "Đính vào trợ lý",
  willSend: (passages: number, kilobytes: number) =>
    `Sẽ gửi cho trợ lý: ${formatInteger(passages)} đoạn, ${formatInteger(kilobytes)} KB / ${SEND_LIMIT_KB} KB`,
  score: (score: number) => `Điểm ${decimalComma(score.toFixed(2))}`,
  notForAi: "Không gửi cho AI",
  pageSpan: (first: number, last: number) => (first === last ? `Trang ${first}` : `Trang ${first}-${last}`),

  // The viewer
  close: "Đóng",
  outline: "Mục lục",
  content: "Nội dung",
  frontMatter: "Phần đầu tài liệu",
  untitledSection: "Mục không có tên",
  noOutline: "Tài liệu chưa có đề mục nào.",
  noBlocks: "Mục này chưa có khối chữ nào.",
  nothingRead: nothingReadSentence,
  unresolved: "Tham chiếu chưa nối",
  noUnresolved: "Mọi tham chiếu đã nối được tới đúng chỗ.",
  page: (page: number) => `Trang ${page}`,
  pageImageOf: (page: number) => `Ảnh trang ${page}`,
  pagesOfPassage: "Trang của đoạn",
  noPageImage: "Không dựng được ảnh trang này.",
  openForPage: "Mở một đoạn để xem vị trí của nó trên trang.",
  estimatedPosition: "vị trí ước lượng",
  pageFocusOf: (texts: readonly string[]) => `Khối tô đậm trên trang: ${texts.join("; ")}`,
  pickPage: "Chọn trang",
  slideNotes: "Ghi chú của người trình bày",
  prepLine: (prepared: number, waiting: number) =>
    `Ảnh trang chờ OCR: đã chuẩn bị tại máy ${prepared}/${waiting} trang`,
  prepRefusedLine: (pages: number) => `Ảnh trang quá lớn để dựng tại máy: ${pages} trang`,
  prepFailedLine: (pages: number) => `Ảnh trang chưa dựng được tại máy: ${pages} trang`,
  continued: "Nối từ trang trước",
  views: "Phần xem",
  tabContent: "Nội dung",
  tabPassages: "Đoạn",
  passages: "Các đoạn",
  noPassages: "Mục này chưa có đoạn nào.",
  allSections: "Mọi mục",
  showBlocks: "Xem các khối",
  hideBlocks: "Ẩn các khối",
  notForAiOf: (name: string) => `Không gửi cho AI: ${name}`,
  bySection: "Theo mục",
  chars: (count: number) => `${formatInteger(count)} ký tự`,
  g8Line: (pass: boolean) => (pass ? "Kiểm sau ghép: đạt" : "Kiểm sau ghép: còn chỗ cần xem"),
  g10Line: ({ chunks, pass, violations }: Pick<ChunkCheck, "chunks" | "pass" | "violations">) => {
    if (pass) return `${formatInteger(chunks)} đoạn, mọi khối có đoạn`;
    if (chunks === 0 && violations === 0) return "Chưa tách được đoạn nào";
    return `${formatInteger(chunks)} đoạn; ${formatInteger(violations)} khối chưa tách được đoạn riêng`;
  },
  cutFailed: "App chưa tách được đoạn nào của tài liệu này. Bấm Tách lại, hoặc chọn loại khác ở ô Loại tài liệu.",
  recut: "Tách lại",
};
