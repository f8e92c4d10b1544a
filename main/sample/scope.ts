/** The one topic of the sample's test, plan and deck. It is written out, so that the sample needs no curriculum package. */
import type { YccdItem } from "#core/exam/setup.ts";
import type { TeachSetup } from "#core/teach/setup.ts";

/** For texts with TeX, whose backslashes are then written once. */
export const tex = String.raw;

export const sampleRequirements = (): [YccdItem, YccdItem, YccdItem] => [
  {
    ma: "toan.10.3.2.1",
    text: "Nhận biết được hàm số bậc hai $y = ax^2 + bx + c$ và các yếu tố của đồ thị gồm đỉnh, trục đối xứng, hướng bề lõm của parabol",
  },
  {
    ma: "toan.10.3.2.2",
    text: "Giải thích được sự biến thiên, giá trị lớn nhất hoặc nhỏ nhất của hàm số bậc hai và vẽ được parabol tương ứng",
  },
  {
    ma: "toan.10.3.2.3",
    text: "Vận dụng được hàm số bậc hai và parabol để giải quyết bài toán thực tiễn như cổng hình parabol, quỹ đạo ném, lợi nhuận lớn nhất",
  },
];

const TOPIC_NAME = "Hàm số bậc hai và parabol";

export const sampleLessonSetup = (): TeachSetup => ({
  mon: "toan",
  lop: 10,
  chuong: { index: 3, name: "Hàm số và đồ thị" },
  chuDe: { index: 2, key: "c3t2", name: TOPIC_NAME, yccd: sampleRequirements() },
  tenBai: TOPIC_NAME,
  header: { truong: "", to: "", giaoVien: "" },
  ghiChu: "",
});
