import {
  MigrationFailedError,
  RestorePendingError,
  StoreError,
  StoreMissingError,
  StoreNewerError,
} from "#data/errors.ts";
import { CodedError } from "./coded-error.ts";

export const START_FAILURE_TITLE = "Lessora không khởi động được";

const STORE_TEXTS = [
  [
    StoreMissingError,
    "Không tìm thấy dữ liệu của Lessora ở thư mục đã chọn. Kiểm tra ổ đĩa hoặc thư mục đồng bộ rồi mở lại app.",
  ],
  [StoreNewerError, "Dữ liệu trên máy này do một bản Lessora mới hơn tạo ra. Cài bản Lessora mới nhất rồi mở lại app."],
  [
    MigrationFailedError,
    "Lessora chưa nâng cấp được kho dữ liệu trên máy này; dữ liệu vẫn còn nguyên. Mở lại app, nếu lỗi lặp lại thì liên hệ Velmora.",
  ],
  [
    RestorePendingError,
    "Lần khôi phục dữ liệu trước bị ngắt giữa chừng nên Lessora chưa mở kho; dữ liệu cũ vẫn còn trên máy. Liên hệ Velmora để được hỗ trợ.",
  ],
] as const;

/** What the teacher reads when the application cannot start. */
export function startupFailureText(error: unknown) {
  const known = STORE_TEXTS.find(([type]) => error instanceof type);
  if (known) return known[1];
  const coded = error instanceof CodedError || error instanceof StoreError;
  if (coded && error.code === "SIGN_OUT_INCOMPLETE") {
    return "Lần đăng xuất trước chưa xoá xong dữ liệu trên máy này nên Lessora chưa mở kho. Đóng các ứng dụng đang mở tệp của Lessora rồi mở lại app.";
  }
  const code = coded ? error.code : error instanceof Error ? error.name : "Error";
  return `Lessora không khởi động được (mã ${code}). Mở lại app, nếu lỗi lặp lại thì liên hệ Velmora.`;
}
