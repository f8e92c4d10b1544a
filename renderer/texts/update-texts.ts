/** What the settings and the dialog of a new version say about updates of the application. */
import type { UpdateFailure } from "#core/app/update.ts";

/**
 * The messages under failed are checked with satisfies, so each UpdateFailure must have one, and a
 * failure added to that type does not compile without it.
 */
export const updateTexts = {
  title: "Phiên bản",
  current: (appVersion: string) => `Lessora ${appVersion}`,
  tip: "App không tự tải hay tự khởi động lại. Trong lúc tải thầy cô vẫn làm việc bình thường; bản đã tải được cài khi thầy cô bấm Khởi động lại để cài hoặc khi thoát app.",
  checking: "Đang kiểm tra bản mới",
  latest: "Thầy cô đang dùng bản mới nhất.",
  available: (version: string) => `Có bản ${version}`,
  // Rounding down keeps 99.7 at 99%, so 100% shows only once the figure has reached 100. Nothing
  // here holds the figure within 0 and 100.
  downloading: (version: string, percent: number) => `Đang tải bản ${version}: ${Math.floor(percent)}%`,
  downloaded: (version: string) => `Đã tải xong bản ${version}`,
  failed: {
    check: "Không kiểm tra được bản mới. Kiểm tra kết nối mạng rồi thử lại.",
    download: "Không tải được bản mới. Thử lại sau ít phút.",
    install: "Không cài được bản mới. Thoát app rồi mở lại, bản đã tải sẽ được cài khi thoát.",
    start:
      "Bản mới không khởi động được trên máy này nên thầy cô vẫn dùng bản cũ; bài soạn và dữ liệu còn nguyên. Lessora sẽ báo khi có bản tiếp theo.",
  } satisfies Record<UpdateFailure, string>,
  check: "Kiểm tra bản mới",
  download: "Tải bản mới",
  install: "Khởi động lại để cài",
  progress: "Tiến độ tải bản mới",
};

/**
 * The promise in downloadedLead, that a downloaded version is installed when the app is closed, is
 * also made by tip and failed.install in updateTexts, so the three texts have to change together.
 */
export const updateDialogTexts = {
  badge: "Bản mới",
  title: (version: string) => `Lessora ${version} đã sẵn sàng`,
  lead: "Bản mới có những cải tiến và sửa lỗi mới nhất cho việc soạn bài cùng AI. Bài soạn và dữ liệu của thầy cô được giữ nguyên.",
  // Takes the version that is running, while title takes the new one. Both are plain strings, so
  // the compiler does not notice if they are swapped.
  using: (appVersion: string) => `Thầy cô đang dùng bản ${appVersion}.`,
  downloadingLead: "Thầy cô vẫn làm việc bình thường trong lúc tải.",
  downloadedLead: "Đã tải xong. Khởi động lại app để dùng bản mới; nếu để sau, bản mới được cài khi thầy cô thoát app.",
  now: "Cập nhật ngay",
  later: "Để sau",
  keepWorking: "Làm việc tiếp",
  retry: "Thử lại",
  close: "Đóng",
};
