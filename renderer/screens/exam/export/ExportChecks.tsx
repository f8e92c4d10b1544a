/** What was found when the papers were checked against each other and against their key. */
import "./ExportChecks.css";
import type { ExamExportView, ExportCheck, ExportCheckResult } from "#core/exam/export.ts";
import { formatPoints } from "#core/exam/points.ts";
import type { ExamView } from "#core/exam/view.ts";
import { Pill, type PillTone } from "../../../kit/Pill.tsx";
import { checkResultLabels, exportCheckLabels, headerFieldLabels } from "../../../texts/exam-labels.ts";
import { examMessages } from "../../../texts/exam-messages.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";

const checkResultTones: Record<ExportCheckResult, PillTone> = {
  pass: "good",
  warn: "warn",
  info: "info",
  block: "crit",
  broken: "crit",
  na: "neutral",
};

function checkDetailText({ code, result, codes, fields, diff }: ExportCheck, scale: number) {
  if (code === "distinct_codes" && result === "warn")
    return examMessages.sameCodes(codes.map((group) => group.join(", ")).join("; "));
  if (code === "header_fields" && fields.length > 0)
    return examMessages.headerMissing(fields.map((field) => headerFieldLabels[field]).join(", "));
  if (code === "points_total" && diff !== 0) return examScreenTexts.pointsOff(formatPoints(Math.abs(diff)), scale);
  const hasFailed = result === "block" || result === "broken";
  return hasFailed && codes.flat().length > 0 ? examScreenTexts.checkCodes(codes.flat().join(", ")) : null;
}

export const ExportChecks = ({ exam, view }: { exam: ExamView; view: ExamExportView }) => (
  <section className="lx-export-checks" aria-label="Kiểm tra bản xuất">
    <h3>Kiểm tra bản xuất</h3>
    <ul aria-label="Kết quả kiểm tra bản xuất">
      {view.checks.map((check) => {
        const detail = checkDetailText(check, exam.model.setup.thangDiem);
        return (
          <li key={check.code}>
            <span>{exportCheckLabels[check.code]}</span>
            {check.units > 0 && <small>{examScreenTexts.checkUnits(check.units)}</small>}
            <Pill tone={checkResultTones[check.result]}>{checkResultLabels[check.result]}</Pill>
            {detail && <p>{detail}</p>}
          </li>
        );
      })}
    </ul>
  </section>
);
