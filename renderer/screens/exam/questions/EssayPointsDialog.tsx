import "./EssayPointsDialog.css";
import { useState } from "react";
import { sum } from "#core/base/lists.ts";
import { formatPoints } from "#core/exam/points.ts";
import type { ExamView } from "#core/exam/view.ts";
import { savesOf } from "../../../artifact/saves.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { Dialog } from "../../../kit/Dialog.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { useCommandAction } from "../../../shell/use-command-action.ts";
import { questionLabel } from "../../../texts/exam-labels.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";
import { PointsInput } from "../setup/PointsInput.tsx";

/** Shares the points of the essay part among its essays. */
export function EssayPointsDialog({
  exam,
  onSaved,
  onCancel,
}: {
  exam: ExamView;
  onSaved: () => void;
  onCancel: () => void;
}) {
  const { model } = exam;
  const [points, setPoints] = useState(() =>
    model.questions.filter((question) => question.loai === "tl").map(({ id, diem }) => ({ id, diem })),
  );
  const { busy, error, run } = useCommandAction();
  const given = sum(points.map(({ diem }) => diem));
  const isValid = given === model.setup.diemTL && points.every(({ diem }) => diem > 0);

  async function save() {
    const reply = await run(() =>
      savesOf(exam.artifact).send(exam.version, (base) => callCommand("setEssayPoints", { ...base, points })),
    );
    if (reply?.ok) onSaved();
  }

  return (
    <Dialog
      title={examScreenTexts.essayPointsTitle}
      blocking={busy}
      onClose={onCancel}
      footer={
        <>
          <Button variant="secondary" aria-disabled={busy} onClick={onCancel}>
            Huỷ
          </Button>
          <Button busy={busy} disabled={!isValid} onClick={save}>
            Lưu
          </Button>
        </>
      }
    >
      {exam.version.status === "approved" && <Banner tone="info">{examScreenTexts.approvedEditNote}</Banner>}
      <div className="lx-essay-points">
        {points.map(({ id, diem }, index) => (
          <PointsInput
            key={id}
            label={questionLabel(model, id)}
            value={diem}
            disabled={busy}
            onChange={(diem) => setPoints(points.with(index, { id, diem }))}
          />
        ))}
      </div>
      <p className="lx-essay-points__sum" data-valid={isValid} role="status">
        {examScreenTexts.essayPointsSum(formatPoints(given), formatPoints(model.setup.diemTL))}
      </p>
      <p className="ui-field__hint">{examScreenTexts.essayPointsGuide}</p>
      {error && <Banner tone="error">{error}</Banner>}
    </Dialog>
  );
}
