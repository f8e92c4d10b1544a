/*
 * Turns whatever stopped the start into one Vietnamese text for the teacher. The checks run from
 * the most specific cause to the least: the browser, the disk, a known store error, one special
 * code, and at last a general sentence with a short code. The first match wins, so their order is
 * part of the behaviour. An error's own message is never shown.
 */
import { CodedError } from "#core/base/coded-error.ts";
import { type DiskFailure, diskFailure } from "#data/base/disk-failure.ts";
import {
  MigrationFailedError,
  RestorePendingError,
  StoreError,
  StoreMissingError,
  StoreNewerError,
} from "#data/base/errors.ts";

export const START_FAILURE_TITLE = "Lessora không khởi động được";

/**
 * Searched from the top with `instanceof`, so a subclass would have to stand before its parent. A
 * store error without a row, such as StoreOpenError, ends in the general sentence with its code.
 */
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

/**
 * The Record type makes the compiler ask for a text as soon as DiskFailure gains a kind.
 */
const DISK_TEXTS: Record<DiskFailure, string> = {
  full: "Ổ đĩa đã đầy nên Lessora chưa mở được kho dữ liệu; dữ liệu vẫn còn nguyên. Xoá bớt tệp để có chỗ trống rồi mở lại app.",
  damaged:
    "Kho dữ liệu của Lessora trên máy này bị hỏng nên chưa mở được. Đừng xoá thư mục Lessora: chép lại thư mục đó từ bản sao lưu, hoặc liên hệ Velmora để được hỗ trợ.",
  unreadable:
    "Lessora không đọc ghi được ổ đĩa chứa kho dữ liệu. Kiểm tra ổ đĩa còn chỗ trống và còn hoạt động rồi mở lại app.",
};

/** By the reason that the desktop gives for a window that it cannot open. */
const BROWSER_TEXTS: Record<string, string> = {
  missing:
    "Máy này chưa có Chrome, Edge hay Chromium để mở cửa sổ Lessora. Cài một trong các trình duyệt đó rồi mở lại app.",
  old: "Trình duyệt trên máy này quá cũ để mở cửa sổ Lessora. Cập nhật Chrome, Edge hoặc Chromium rồi mở lại app.",
  policy:
    "Quản trị viên máy này không cho ứng dụng khác dùng trình duyệt (chính sách RemoteDebuggingAllowed hoặc DeveloperToolsAvailability). Nhờ quản trị viên cho phép rồi mở lại app.",
  blocked:
    "Quản trị viên máy này chặn trình duyệt mở trang của Lessora (chính sách URLBlocklist). Nhờ quản trị viên cho phép các địa chỉ có đuôi .invalid rồi mở lại app.",
  silent:
    "Trình duyệt trên máy này không trả lời nên Lessora chưa mở được cửa sổ. Khởi động lại máy rồi mở lại app; nếu lỗi lặp lại, nhờ quản trị viên kiểm tra Chrome hoặc Edge.",
  ended:
    "Trình duyệt trên máy này tắt ngay khi vừa mở nên Lessora chưa mở được cửa sổ. Cài lại Chrome hoặc Edge, hoặc nhờ quản trị viên kiểm tra phần mềm diệt virus, rồi mở lại app.",
  display: "Không có màn hình để mở cửa sổ Lessora. Đăng nhập vào giao diện đồ hoạ của máy rồi mở lại app.",
  busy: "Cửa sổ Lessora lần trước chưa đóng hẳn. Chờ ít phút rồi mở lại app.",
};

/** What the teacher reads when the application cannot start. */
export function startupFailureText(error: unknown) {
  // Recognised by name and `reason`, which spares this module an import from the desktop's code.
  if (error instanceof Error && error.name === "BrowserError" && "reason" in error) {
    const text = BROWSER_TEXTS[String(error.reason)];
    // A reason without a text falls through to the checks below.
    if (text) return text;
  }
  // Must come before the search by class: a migration that failed on a full disk should tell the
  // teacher to free space, not merely to try again.
  const failure = diskFailure(error);
  if (failure) return DISK_TEXTS[failure];
  const known = STORE_TEXTS.find(([type]) => error instanceof type);
  if (known) return known[1];
  const coded = error instanceof CodedError || error instanceof StoreError;
  if (coded && error.code === "SIGN_OUT_INCOMPLETE") {
    return "Lần đăng xuất trước chưa xoá xong dữ liệu trên máy này nên Lessora chưa mở kho. Đóng các ứng dụng đang mở tệp của Lessora rồi mở lại app.";
  }
  // A coded error gives its code, another error its class name, as in "(mã TypeError)", and a
  // thrown string just "Error".
  const code = coded ? error.code : error instanceof Error ? error.name : "Error";
  return `Lessora không khởi động được (mã ${code}). Mở lại app, nếu lỗi lặp lại thì liên hệ Velmora.`;
}
