/** What the automatic checks of lesson plans and decks say. */
export const teachCheckTexts = {
  noTopic: "Chưa chọn chủ đề. Chọn chủ đề ở Thiết lập bài dạy trước khi sinh giáo án.",
  lessonSlice: (topic: string) =>
    `Chủ đề ${topic} chưa có dữ liệu tiết. Giáo án sẽ soạn một lát cắt 45 phút của chủ đề.`,
  deckSlice: (topic: string) =>
    `Chủ đề ${topic} chưa có dữ liệu tiết. Slide sẽ soạn cho một lát cắt 45 phút của chủ đề.`,
  shortBody: (characters: string) =>
    `Thân giáo án chỉ có ${characters} ký tự sau 1 lần sinh lại, ngắn hơn ngưỡng 4.500. Kiểm tra độ đầy đủ của từng hoạt động trước khi dùng.`,
  lessonUnits: (count: number, units: string) =>
    `Giáo án thiếu ${count} mục bắt buộc theo CV5512: ${units}. Sửa trong trình sửa hoạt động hoặc sinh lại.`,
  minutes: (total: number, required: number) =>
    `Tổng thời gian các hoạt động là ${total} phút, cần đúng ${required} phút.`,
  reviewMissing: (reason: string) =>
    `Chưa thẩm định ngữ nghĩa: ${reason}. Kết quả phép kiểm tự động vẫn hiển thị bên dưới.`,
  editApproved: (version: string) =>
    `Phiên bản ${version} đã duyệt. Sửa sẽ tạo phiên bản mới ở trạng thái nháp, phiên bản đã duyệt giữ nguyên. Tiếp tục?`,
  quizRange: (total: number) =>
    `Tổng số câu quiz phải từ 3 đến 10, mỗi mức là số nguyên không âm. Tổng hiện tại là ${total}.`,
  passFailed: (pass: string) =>
    `Lượt ${pass} vẫn sai định dạng sau 2 lần thử lại. Bấm Thử lại lượt này để chạy lại riêng lượt đó; lượt còn lại được giữ.`,
  anchors: (count: number, unit: string) =>
    `${count} ${unit} chưa neo YCCĐ của tiết. Chọn YCCĐ cho từng ${unit} trước khi xuất bản.`,
  deckEmpty: "Bộ slide chưa có slide nào.",
  slideCheck: (slide: number) => `Slide ${slide}: cần xem lại`,
  slideChecks: (count: number, slides: string) => `${count} slide cần xem lại: ${slides}.`,
  slideUnwritten: (slide: number) => `Slide ${slide}: chưa viết`,
  slidesUnwritten: (count: number, slides: string) => `${count} slide chưa viết: ${slides}.`,
  bundleOverBudget: (upperBound: string, remaining: string) =>
    `Cận trên chi phí cả bộ (${upperBound}) vượt ngân sách còn lại (${remaining}). Phần nào gọi AI khi ngân sách đã hết sẽ dừng.`,
  fontMissing: (font: string, fallback: string) => `Máy chưa có phông ${font}, slide dùng ${fallback}.`,
  partFailed: (part: string, reason: string) => `Phần ${part} lỗi: ${reason}. Các phần khác vẫn chạy tiếp.`,
};
