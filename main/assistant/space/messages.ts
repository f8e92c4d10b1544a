/** What the project space asks of the assistant, in the assistant's language. */
import type { ProjectTextKind } from "#core/assistant/project-space.ts";

const ONLY_THE_TEXT = 'không chào hỏi, không giải thích, không dòng "::fact", không thẻ, không gợi ý việc tiếp theo.';

export const projectMemoryPrompt = [
  "Hãy viết lại bộ nhớ của dự án này từ các đoạn chat trong ngữ cảnh (các mục chat.<số>) và bộ nhớ cũ (mục bo_nho, nếu có).",
  "Bộ nhớ là bản ghi ngắn mà trợ lý đọc ở đầu mỗi đoạn chat mới của dự án, để thầy cô không phải nói lại những điều đã nói.",
  "Viết bằng tiếng Việt, tối đa khoảng 250 từ, chia thành các mục có tiêu đề in đậm dưới đây; mục nào không có nội dung thì bỏ.",
  "**Bối cảnh**: môn, lớp hoặc học phần, người học, mục tiêu của dự án.",
  "**Đang làm**: việc đang làm dở và việc vừa xong.",
  "**Thầy cô muốn**: văn phong, định dạng, độ dài, những điều thầy cô đã nói là thích hoặc không thích.",
  "**Ghi chú**: dữ kiện cần nhớ như tên bài, số tiết, thời hạn, tài liệu.",
  "Chỉ ghi điều có trong các đoạn chat hoặc bộ nhớ cũ, không suy đoán; bỏ những ý đã cũ; mỗi ý là một gạch đầu dòng ngắn.",
  `Chỉ trả về nội dung bộ nhớ: ${ONLY_THE_TEXT}`,
].join("\n");

const REWRITE =
  "Bản thầy cô đang viết nằm ở mục ban_nhap trong ngữ cảnh. Hãy viết lại bản đó: giữ đúng ý và mọi dữ kiện của thầy cô, " +
  "làm cho rõ ràng, cụ thể, ngắn gọn; chỉ thêm điều còn thiếu khi ngữ cảnh có nói đến.";

const BOXES: Record<ProjectTextKind, { about(name: string): string; sources: string; form: string }> = {
  instructions: {
    about: () =>
      "Thầy cô đang viết hướng dẫn của dự án: những điều trợ lý phải theo trong mọi đoạn chat của dự án này.",
    sources: "tên và cấp của dự án, bộ nhớ và các tài liệu",
    form:
      "Viết bằng tiếng Việt thành các gạch đầu dòng ngắn, mỗi dòng một ý, tối đa khoảng 12 dòng: người học, văn phong và " +
      "giọng điệu, định dạng, chương trình hoặc chuẩn cần theo, điều cần tránh.",
  },
  schedule: {
    about: (name) =>
      `Thầy cô đang viết yêu cầu cho một việc hẹn giờ${name && ` tên là "${name}"`}: đến giờ, app tự gửi yêu cầu này cho ` +
      "trợ lý thành một đoạn chat mới.",
    sources: "tên việc hẹn giờ, tên dự án, bộ nhớ và các tài liệu",
    form:
      "Viết bằng tiếng Việt thành một yêu cầu đọc riêng vẫn đủ hiểu, nêu rõ sản phẩm, số lượng và định dạng, tối đa " +
      "khoảng 120 từ.",
  },
  memory: {
    about: () => "Thầy cô đang viết bộ nhớ của dự án: bản ghi ngắn mà trợ lý đọc ở đầu mỗi đoạn chat mới.",
    sources: "tên và cấp của dự án, hướng dẫn và các tài liệu",
    form:
      "Viết bằng tiếng Việt, xếp vào các mục có tiêu đề in đậm **Bối cảnh**, **Đang làm**, **Thầy cô muốn**, **Ghi chú**; " +
      "bỏ mục không có nội dung; mỗi ý là một gạch đầu dòng ngắn, tối đa khoảng 250 từ.",
  },
};

/** Asks for the text of a box: a better one when it has a draft, otherwise a first one. */
export function suggestPrompt(kind: ProjectTextKind, hasDraft: boolean, scheduleName = "") {
  const { about, sources, form } = BOXES[kind];
  return [
    about(scheduleName.trim()),
    hasDraft ? REWRITE : `Ô này còn trống. Hãy viết một bản mới, dựa vào ${sources} trong ngữ cảnh.`,
    form,
    `Chỉ trả về đúng nội dung đó: ${ONLY_THE_TEXT}`,
  ].join("\n");
}
