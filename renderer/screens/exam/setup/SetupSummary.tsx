import "./SetupSummary.css";
import { MUC_DO_NAMES } from "#core/base/subjects.ts";
import { essayPlanGroups, matrixTotals, needsVerification } from "#core/exam/matrix.ts";
import { equalShare, formatPoints } from "#core/exam/points.ts";
import { MAX_ESSAYS, type MatrixRow } from "#core/exam/setup.ts";
import { textMathView } from "../../../artifact/math.tsx";
import { Infotip } from "../../../kit/Infotip.tsx";
import { Input } from "../../../kit/Input.tsx";
import { artifactTexts } from "../../../texts/artifact-texts.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";
import { LevelBar } from "../LevelBar.tsx";
import { typedCount } from "./edits.ts";
import { prefillMark, type SetupFields } from "./fields.tsx";
import { PointsInput } from "./PointsInput.tsx";

/** What the matrix comes to: questions, essays, points, and the outcomes that they are to measure. */
export function SetupSummary(fields: SetupFields) {
  const { matrix, hinhThuc, soBaiTuLuan, diemTN } = fields.setup;
  const { total, levels } = matrixTotals(matrix);
  const hasEssays = hinhThuc === "tn_tl";
  const choices = Math.max(0, total - (hasEssays ? soBaiTuLuan : 0));
  const share = equalShare(diemTN, choices);

  return (
    <div className="lx-summary">
      <header>
        <h2>Tóm tắt</h2>
        {needsVerification(matrix) && <Infotip side="bottom" text={examScreenTexts.verifyOn} />}
      </header>
      <p className="lx-summary__total">
        Tổng câu <b>{total}</b>
      </p>
      {total > 0 && <LevelBar counts={levels} />}
      {hasEssays && <EssayFields {...fields} />}
      {share && <p className="lx-summary__note">{examScreenTexts.tnEach(formatPoints(share.each))}</p>}
      {share && share.diff !== 0 && (
        <p className="lx-summary__note lx-summary__note--warn">
          {examScreenTexts.tnDiff(
            formatPoints(share.each),
            choices,
            formatPoints(share.total),
            formatPoints(Math.abs(share.diff)),
            formatPoints(diemTN),
          )}
        </p>
      )}
      {matrix.length > 0 && <Outcomes matrix={matrix} />}
    </div>
  );
}

function EssayFields({ setup, prefilled, disabled, onChange }: SetupFields) {
  const groups = essayPlanGroups(setup).map(
    ({ chuDe, mucDo, count }) => `${chuDe} · ${MUC_DO_NAMES[mucDo]}${count > 1 ? ` (${count} bài)` : ""}`,
  );
  return (
    <>
      <Input
        label="Số bài tự luận"
        inputMode="numeric"
        {...prefillMark(prefilled.includes("soBaiTuLuan"))}
        disabled={disabled}
        value={setup.soBaiTuLuan}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => onChange({ ...setup, soBaiTuLuan: typedCount(target.value, MAX_ESSAYS) })}
      />
      {groups.length > 0 && <p className="lx-summary__note">{examScreenTexts.essaysFrom(groups.join("; "))}</p>}
      <div className="lx-summary__points">
        <PointsInput
          label="Điểm trắc nghiệm"
          value={setup.diemTN}
          disabled={disabled}
          onChange={(diemTN) => onChange({ ...setup, diemTN })}
        />
        <PointsInput
          label="Điểm tự luận"
          value={setup.diemTL}
          disabled={disabled}
          onChange={(diemTL) => onChange({ ...setup, diemTL })}
        />
      </div>
    </>
  );
}

const outcomesTitle = "YCCĐ của các chủ đề";

const Outcomes = ({ matrix }: { matrix: MatrixRow[] }) => (
  <section className="lx-summary__outcomes" aria-label={outcomesTitle}>
    <h3>{outcomesTitle}</h3>
    {matrix.map(({ key, chuDe, yccd }) => (
      <div key={key}>
        <h4>{chuDe}</h4>
        {yccd.length === 0 ? (
          <p>{artifactTexts.topicNoYccd}</p>
        ) : (
          <ol>
            {yccd.map(({ ma, text }) => (
              <li key={ma}>
                <code>{ma}</code> {textMathView({ text })}
              </li>
            ))}
          </ol>
        )}
      </div>
    ))}
  </section>
);
