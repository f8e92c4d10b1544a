/** What the fields that the main process names in a refusal are called on the screen. */
import { appMessages } from "./app-messages.ts";
import { appTexts } from "./app-texts.ts";

const examFieldNames: Record<string, string> = {
  matrix: "Ma trận",
  diem: "Điểm",
  soBaiTuLuan: "Số bài tự luận",
  question: "Câu hỏi",
  project: "Dự án",
  key: "Cảnh báo",
  part: "Phần xem trước",
  document: "Tài liệu xuất",
};

const teachFieldNames: Record<string, string> = {
  scope: "Phạm vi bài dạy",
  "setup.scope": "Phạm vi bài dạy",
  "setup.tenBai": "Tên bài dạy",
  "setup.quiz": "Phân bổ câu quiz",
  project: "Dự án",
  body: "Nội dung giáo án",
  yccd: "YCCĐ",
  version: "Phiên bản",
  key: "Cảnh báo",
  slide: "Slide",
  slides: "Các slide",
  format: "Định dạng xuất",
};

/** By the first part of a path. */
const inputFieldNames: Record<string, string> = {
  text: "Nội dung tin",
  message: "Nội dung tin",
  context: "Ngữ cảnh",
  name: "Tên dự án",
  confirmName: "Tên dự án",
  query: "Tìm kiếm",
  confirmation: "Chuỗi xác nhận",
};

/** Only what the table itself holds: every record also answers to "constructor". */
const nameIn = (table: Record<string, string>, field: string) => (Object.hasOwn(table, field) ? table[field]! : null);

const setupFieldName = (table: Record<string, string>) => (field?: string) =>
  field === undefined ? "thiết lập" : (nameIn(table, field) ?? field);

export const examFieldName = setupFieldName(examFieldNames);
/** Of lesson plans and decks. */
export const teachFieldName = setupFieldName(teachFieldNames);

export function invalidInputMessage(field?: string) {
  const name = field === undefined ? null : nameIn(inputFieldNames, field.split(/[.[]/, 1)[0]!);
  return name === null ? appTexts.invalidInputNoField : appMessages.invalidInput(name);
}
