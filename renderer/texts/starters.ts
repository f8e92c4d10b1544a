/** The questions that an empty conversation offers. Each is sent as it stands, in its mode. */
import type { AssistantMode } from "#core/assistant/mode.ts";
import type { AssistantScreen } from "#core/base/screen-route.ts";
import type { Level } from "#core/base/vocabularies.ts";

/** Without a mode: plain conversation. */
type StarterList = readonly (readonly [text: string, kieu?: AssistantMode])[];

export const homeStarters: Record<Level | "any", StarterList> = {
  any: [
    ["Lessora giúp tôi soạn được những gì?"],
    ["Gợi ý cách mở đầu một tiết học cho cuốn hút", "y_tuong"],
    ["Lập rubric chấm bài thuyết trình nhóm", "rubric"],
    ["Soạn đề cương ôn tập cuối học kì", "de_cuong"],
  ],
  k12: [
    ["Soạn phiếu học tập cho một hoạt động nhóm", "phieu_hoc_tap"],
    ["Gợi ý trò chơi khởi động 5 phút đầu giờ", "y_tuong"],
    ["Viết nhận xét học bạ cuối học kì", "nhan_xet"],
    ["Soạn đề cương ôn tập giữa học kì", "de_cuong"],
  ],
  course: [
    ["Soạn đề cương chi tiết một học phần 3 tín chỉ", "de_cuong"],
    ["Lập rubric chấm tiểu luận cuối kì", "rubric"],
    ["Gợi ý hoạt động cho lớp đông sinh viên", "y_tuong"],
    ["Soạn 5 câu trắc nghiệm củng cố cuối buổi", "cau_hoi"],
  ],
  program: [
    ["Lập rubric đánh giá khoá luận tốt nghiệp", "rubric"],
    ["Gợi ý cách lấy ý kiến nhà tuyển dụng", "y_tuong"],
    ["Tìm hiểu cách đo mức đạt chuẩn đầu ra", "nghien_cuu"],
    ["Lessora giúp tôi rà soát chương trình thế nào?"],
  ],
};

/** A project whose documents have been read is asked about them, in words that send them whole. */
export const projectStarters: Record<Level, { withDocuments: StarterList; without: StarterList }> = {
  k12: {
    withDocuments: [
      ["Soạn đề cương ôn tập từ tài liệu của dự án", "de_cuong"],
      ["Soạn phiếu học tập từ tài liệu của dự án", "phieu_hoc_tap"],
      ["Gợi ý hoạt động dạy từ tài liệu của dự án", "y_tuong"],
      ["Tóm tắt tài liệu của dự án"],
    ],
    without: [
      ["Tóm tắt dự án này"],
      ["Soạn phiếu học tập cho bài sắp dạy", "phieu_hoc_tap"],
      ["Gợi ý hoạt động vận dụng gắn với thực tế", "y_tuong"],
      ["Soạn đề cương ôn tập cho bài kiểm tra tới", "de_cuong"],
    ],
  },
  course: {
    withDocuments: [
      ["Soạn đề cương chi tiết từ tài liệu của dự án", "de_cuong"],
      ["Lập rubric theo chuẩn đầu ra trong toàn bộ tài liệu", "rubric"],
      ["Soạn 5 câu trắc nghiệm từ tài liệu của dự án", "cau_hoi"],
      ["Tóm tắt tài liệu của dự án"],
    ],
    without: [
      ["Soạn đề cương chi tiết cho học phần này", "de_cuong"],
      ["Lập rubric chấm bài tập lớn của học phần", "rubric"],
      ["Gợi ý chủ đề thảo luận cho sinh viên", "y_tuong"],
      ["Tóm tắt dự án này"],
    ],
  },
  program: {
    withDocuments: [
      ["Tóm tắt tài liệu của dự án"],
      ["Chuẩn đầu ra nào trong toàn bộ tài liệu còn khó đo?"],
      ["Lập rubric đo các chuẩn đầu ra trong toàn bộ tài liệu", "rubric"],
      ["Gợi ý hướng cải tiến chương trình từ tài liệu của dự án", "y_tuong"],
    ],
    without: [
      ["Tóm tắt dự án này"],
      ["Lập rubric đo chuẩn đầu ra về làm việc nhóm", "rubric"],
      ["Gợi ý cách gắn chương trình với doanh nghiệp", "y_tuong"],
      ["Tìm hiểu quy trình rà soát chương trình đào tạo", "nghien_cuu"],
    ],
  },
};

export const screenStarters: Record<Exclude<AssistantScreen, "home" | "project">, StarterList> = {
  projects: [["Dự án nào lâu rồi chưa sửa?"], ["Tôi đang làm bao nhiêu dự án ở mỗi cấp?"]],
  usage: [["Còn bao nhiêu ngân sách?"], ["Tháng này việc nào tốn nhiều nhất?"]],
  settings: [["Lịch sử trò chuyện được giữ bao lâu?"], ["Tự đính ngữ cảnh màn nghĩa là gì?"]],
  exam: [["Vì sao bảng cổng đang chặn?"], ["Ma trận này đã cân đối chưa?"], ["Giải thích câu đang chọn"]],
  lesson: [["Giáo án này còn thiếu gì theo CV 5512?"], ["Thời lượng các hoạt động đã hợp lí chưa?"]],
  deck: [
    ["Đổi hình slide đang chọn"],
    ["Thêm hình minh họa cho slide này"],
    ["Vẽ lại hình thành sơ đồ đơn giản"],
    ["Phóng to hình cho cuối lớp dễ nhìn"],
  ],
};

export const reportStarters: StarterList = [["Tóm báo cáo này thành 5 ý"]];
