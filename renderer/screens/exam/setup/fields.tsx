/** The plain fields of the setup: what kind of exam it is, and what is printed above it. */

import type { Subject } from "#core/base/subjects.ts";
import type { ExamModel } from "#core/exam/model.ts";
import {
  EXAM_DURATIONS,
  EXAM_FORMS,
  EXAM_KINDS,
  EXAM_TYPES,
  type ExamDuration,
  type ExamForm,
  type ExamHeader,
  type ExamSetup,
  type ExamType,
  MAX_HEADER_FIELD,
  type PointsScale,
} from "#core/exam/setup.ts";
import { changeExamForm } from "#core/exam/setup-rules.ts";
import { Card } from "../../../kit/Card.tsx";
import { Input } from "../../../kit/Input.tsx";
import { Select } from "../../../kit/Select.tsx";
import { useCommandQuery } from "../../../shell/use-command-query.ts";
import { examFormLabels } from "../../../texts/exam-labels.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";
import { gradeOptions, offeredGrades, subjectForGrade, subjectOptions, subjectsOfGrade } from "../subject-choice.ts";
import { changeExamType, changeSubjectGrade } from "./edits.ts";

export type SetupFields = {
  setup: ExamSetup;
  prefilled: ExamModel["prefilled"];
  disabled: boolean;
  onChange: (setup: ExamSetup) => void;
};

/** For a field that the assistant may have filled: its mark, and its hint with the mark before it. */
export const prefillMark = (isPrefilled: boolean, hint?: string) => ({
  className: isPrefilled ? "lx-prefilled" : undefined,
  hint: [isPrefilled && examScreenTexts.prefilledMark, hint].filter(Boolean).join(" · "),
});

export function ExamKindFields({
  setup,
  prefilled,
  disabled,
  hasQuestions,
  onChange,
}: SetupFields & { hasQuestions: boolean }) {
  const subjects = useCommandQuery("listExamSubjects", {}, { domains: [] }).data?.subjects ?? [];
  const { mon, lop } = setup;
  const offered = subjectsOfGrade(subjects, lop);
  const field = (name: SetupFields["prefilled"][number], hint?: string) => ({
    ...prefillMark(prefilled.includes(name), hint),
    disabled,
  });

  return (
    <Card as="div">
      <div className="lx-setup__fields">
        <Select
          label="Lớp"
          {...field("lop")}
          disabled={disabled || hasQuestions}
          value={lop}
          options={gradeOptions(subjects.length > 0 ? offeredGrades(subjects) : [lop])}
          onChange={({ target }) => {
            const grade = Number(target.value);
            onChange(changeSubjectGrade(setup, subjectForGrade(subjects, grade, mon) ?? mon, grade));
          }}
        />
        <Select
          label="Môn"
          {...field("mon", hasQuestions ? examScreenTexts.subjectLocked : undefined)}
          disabled={disabled || hasQuestions}
          value={mon}
          options={subjectOptions(offered.includes(mon) ? offered : [mon, ...offered], lop)}
          onChange={({ target }) => onChange(changeSubjectGrade(setup, target.value as Subject, lop))}
        />
        <Select
          label="Loại đề"
          {...field("loaiDe")}
          value={setup.loaiDe}
          options={EXAM_TYPES.map((value) => ({ value, label: EXAM_KINDS[value].label }))}
          onChange={({ target }) => onChange(changeExamType(setup, target.value as ExamType))}
        />
        <Select
          label="Thời gian"
          {...field("thoiGian")}
          value={setup.thoiGian}
          options={EXAM_DURATIONS.map((minutes) => ({ value: String(minutes), label: `${minutes} phút` }))}
          onChange={({ target }) => onChange({ ...setup, thoiGian: Number(target.value) as ExamDuration })}
        />
        <Select
          label="Hình thức"
          {...field("hinhThuc")}
          value={setup.hinhThuc}
          title={examFormLabels[setup.hinhThuc]}
          options={EXAM_FORMS.map((value) => ({ value, label: examFormLabels[value] }))}
          onChange={({ target }) => onChange(changeExamForm(setup, { hinhThuc: target.value as ExamForm }))}
        />
        <Select
          label="Thang điểm"
          disabled={disabled}
          value={setup.thangDiem}
          options={["10", "100"].map((value) => ({ value, label: value }))}
          onChange={({ target }) => onChange(changeExamForm(setup, { thangDiem: Number(target.value) as PointsScale }))}
        />
        {prefilled.includes("soMaDe") && (
          <p className="ui-field__hint lx-prefilled">{examScreenTexts.codesFromAssistant(setup.soMaDe)}</p>
        )}
      </div>
    </Card>
  );
}

const examHeaderFieldList = [
  { name: "so", label: "Sở GD&ĐT" },
  { name: "truong", label: "Trường" },
  { name: "to", label: "Tổ chuyên môn" },
  { name: "giaoVien", label: "Giáo viên" },
  { name: "namHoc", label: "Năm học" },
] as const;

function headerSummary(header: ExamHeader) {
  const texts = examHeaderFieldList.map(({ name }) => header[name].trim());
  return [...texts, header.hocKy && `Học kỳ ${header.hocKy}`].filter(Boolean).join(" · ") || "Chưa điền";
}

export const ExamHeaderFields = ({
  header,
  disabled,
  onChange,
}: {
  header: ExamHeader;
  disabled: boolean;
  onChange: (header: ExamHeader) => void;
}) => (
  <Card title="Khung đầu đề" collapsible defaultOpen={false} summary={headerSummary(header)}>
    <div className="lx-setup__fields">
      {examHeaderFieldList.map(({ name, label }) => (
        <Input
          key={name}
          label={label}
          maxLength={MAX_HEADER_FIELD}
          disabled={disabled}
          value={header[name]}
          onChange={({ target }) => onChange({ ...header, [name]: target.value })}
        />
      ))}
      <Select
        label="Học kỳ"
        disabled={disabled}
        value={header.hocKy ?? ""}
        options={[
          { value: "", label: "Không chọn" },
          { value: "1", label: "Học kỳ 1" },
          { value: "2", label: "Học kỳ 2" },
        ]}
        onChange={({ target }) => onChange({ ...header, hocKy: (Number(target.value) || null) as ExamHeader["hocKy"] })}
      />
    </div>
  </Card>
);
