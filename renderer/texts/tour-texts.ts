/** What the guided tour says. */
import type { OnboardingStopPoint } from "#core/app/onboarding.ts";

/**
 * The Record type makes the compiler ask for a title and a text for each OnboardingStopPoint and
 * refuse other keys, so a stop added to that type does not compile until its texts stand here.
 */
export const tourStepTexts: Record<OnboardingStopPoint, { title: string; text: string }> = {
  rail: {
    title: "Thanh bên",
    text: "Mở đoạn chat mới, vào Dự án hay xem lại các đoạn chat gần đây. Cài đặt và Trợ giúp ở dưới cùng.",
  },
  assistant: {
    title: "Trợ lý Lessora",
    text: "Hỏi hay giao việc cho trợ lý ngay tại đây. Ở mọi màn khác, mở trợ lý bằng ⌘J (Ctrl J trên Windows).",
  },
  create: { title: "Soạn đề, soạn bài dạy", text: "Bắt đầu một đề kiểm tra hay giáo án, slide ngay tại đây." },
  sample: {
    title: "Dự án mẫu",
    text: "Dự án mẫu có sẵn một đề, một giáo án, một bộ slide để thầy cô xem và thử sửa. Mọi bản xuất của ba hiện vật mẫu mang dấu VELMORA.",
  },
  export: {
    title: "Kiểm tra và xuất",
    text: "App tự kiểm từng tiêu chí trước khi cho xuất. Thầy cô duyệt rồi xuất PDF hay DOCX.",
  },
  budget: { title: "Cài đặt", text: "Tài khoản, nguồn AI và số liệu sử dụng nằm trong Cài đặt." },
  help: { title: "Trợ giúp", text: "Xem lại hướng dẫn này và các phím tắt ở đây." },
};

export const upcomingLevelsNote = "Các chức năng cấp Học phần và Chương trình đang được phát triển.";

export const tourTexts = {
  // Shows the number as it is given: count(2, 7) is "Bước 2/7". An index that starts from zero
  // must be raised by one before the call, or the first step reads 0.
  count: (number: number, total: number) => `Bước ${number}/${total}`,
  // The longer form carries the title too: status(2, 7, "Dự án mẫu") is "Bước 2 trên 7: Dự án
  // mẫu".
  status: (number: number, total: number, title: string) => `Bước ${number} trên ${total}: ${title}`,
  skip: "Bỏ qua",
  back: "Trước",
  next: "Tiếp",
  done: "Xong",
};
