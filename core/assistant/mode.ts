/** The kinds of answer that a teacher can ask of the assistant; interface, main process and AI name them alike. */
import { z } from "zod";

/** "tro_chuyen" is plain conversation: the mode of a message that names none. */
export const AssistantMode = z.enum([
  "tro_chuyen",
  "giai_bai",
  "cau_hoi",
  "nghien_cuu",
  "minh_hoa",
  "ban_nghe",
  "de_cuong",
  "chuyen_de",
  "y_tuong",
  "nhan_xet",
  "phieu_hoc_tap",
  "rubric",
  "cham_bai",
]);
export type AssistantMode = z.infer<typeof AssistantMode>;

export const ASSISTANT_MODE_LABELS: Record<AssistantMode, string> = {
  tro_chuyen: "Trò chuyện",
  giai_bai: "Giải bài",
  cau_hoi: "Câu hỏi",
  nghien_cuu: "Nghiên cứu sâu",
  minh_hoa: "Minh họa",
  ban_nghe: "Bản nghe",
  de_cuong: "Đề cương",
  chuyen_de: "Chuyên đề",
  y_tuong: "Lên ý tưởng",
  nhan_xet: "Nhận xét học sinh",
  phieu_hoc_tap: "Phiếu học tập",
  rubric: "Rubric",
  cham_bai: "Chấm bài",
};
