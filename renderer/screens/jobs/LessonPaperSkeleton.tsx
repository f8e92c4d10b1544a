/*
 * Draws the page of a lesson plan before its text exists: the real heading lines, with placeholder
 * lines where the text will stand. A fixed table of headings drives the markup, while title,
 * subject and class come from the caller. The whole page is hidden from assistive technology, so
 * it announces nothing itself.
 */
import "./LessonPaperSkeleton.css";
import { Fragment } from "react";
import { lessonSubjectName, type TeachSetup } from "#core/teach/setup.ts";
import { PaperLines } from "../../kit/LoadingSkeleton.tsx";

/**
 * The texts serve as React keys, so each must stay unique within its list. An empty `items` still
 * gets one block of lines under its heading, as section II does; otherwise one block follows each
 * item.
 */
const lessonPaperHeadings = [
  { heading: "I. Mục tiêu", items: ["1. Về kiến thức", "2. Về năng lực", "3. Về phẩm chất"] },
  { heading: "II. Thiết bị dạy học và học liệu", items: [] },
  {
    heading: "III. Tiến trình dạy học",
    items: [
      "Hoạt động 1: Mở đầu",
      "Hoạt động 2: Hình thành kiến thức mới",
      "Hoạt động 3: Luyện tập",
      "Hoạt động 4: Vận dụng",
    ],
  },
];

/** The headings of a lesson plan whose text is not there yet. */
export const LessonPaperSkeleton = ({
  setup,
  title,
  still = false,
}: {
  setup: TeachSetup;
  title: string;
  still?: boolean;
}) => (
  <div className="lx-work-paper" aria-hidden="true">
    <header>
      <p className="lx-work-paper__kicker">KẾ HOẠCH BÀI DẠY</p>
      <p className="lx-work-paper__heading">Tên bài dạy: {title}</p>
      <p>
        Môn học: {lessonSubjectName(setup)}; lớp: {setup.lop} · Thời gian thực hiện: 1 tiết
      </p>
    </header>
    {lessonPaperHeadings.map(({ heading, items }) => (
      <Fragment key={heading}>
        <p className="lx-work-paper__heading">{heading}</p>
        {items.length === 0 && <PaperLines still={still} />}
        {items.map((item) => (
          <Fragment key={item}>
            <p>{item}</p>
            <PaperLines still={still} />
          </Fragment>
        ))}
      </Fragment>
    ))}
  </div>
);
