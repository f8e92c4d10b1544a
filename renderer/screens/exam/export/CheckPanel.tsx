/** What stands between a version and its approval, and the button that approves it. */

import type { ExamGateNote, ExamViolationKind, GateReport, GateViolation } from "#core/exam/gates.ts";
import type { VerifyState } from "#core/exam/model.ts";
import type { ExamView } from "#core/exam/view.ts";
import { AckButton, ApproveButton, useAckFocus, ViolationList } from "../../../artifact/approval.tsx";
import { GateTable, SampleNote, VersionCard } from "../../../artifact/checks.tsx";
import { savesOf } from "../../../artifact/saves.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { Pill, type PillTone } from "../../../kit/Pill.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { appTexts } from "../../../texts/app-texts.ts";
import { artifactTexts } from "../../../texts/artifact-texts.ts";
import { examGateNames, questionLabel } from "../../../texts/exam-labels.ts";
import { examMessages } from "../../../texts/exam-messages.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";
import { examViolationText } from "../../../texts/exam-violations.ts";
import { isJobRunning } from "../../jobs/job-status.ts";
import { useAcknowledge } from "../use-acknowledge.ts";

const unverified = { tone: "warn", text: "Chưa kiểm chứng đáp án" } as const;
const verifyBadges: Partial<Record<VerifyState, { tone: PillTone; text: string }>> = {
  verified: { tone: "teal", text: "Đã kiểm chứng đáp án" },
  partial: { tone: "warn", text: "Kiểm chứng chưa đủ" },
  rejected: unverified,
  failed: unverified,
  stopped: unverified,
};

export function CheckPanel({ exam, onOpenQuestion }: { exam: ExamView; onOpenQuestion: (id: string) => void }) {
  const { acknowledge, busyKey, error } = useAcknowledge(exam);
  const badge = exam.model.verify && verifyBadges[exam.model.verify.state];

  const { panel, notePress } = useAckFocus(exam);

  function confirm(violation: GateViolation) {
    notePress();
    acknowledge(violation);
  }

  return (
    <section ref={panel} className="lx-check" tabIndex={-1}>
      <VersionCard version={exam.version} stamp={exam.stamp}>
        {badge && <Pill tone={badge.tone}>{badge.text}</Pill>}
      </VersionCard>
      <ExamAiNote exam={exam} />
      {error && <Banner tone="error">{error}</Banner>}
      <ExamViolationList exam={exam} busyKey={busyKey} onOpenQuestion={onOpenQuestion} onConfirm={confirm} />
      <ApproveExamButton exam={exam} />
      <ExamGateTable gates={exam.gates} />
    </section>
  );
}

function ExamAiNote({ exam }: { exam: ExamView }) {
  if (exam.model.questions.length === 0 || !exam.model.verify) return null;
  return exam.export.reasons.includes("sample") ? (
    <SampleNote />
  ) : (
    <Banner tone="info" live={false}>
      {artifactTexts.aiNote}
    </Banner>
  );
}

const anchorViolationKinds: ExamViolationKind[] = ["anchor_missing", "anchor_wrong_topic", "topic_no_yccd"];

function ExamViolationList({
  exam,
  busyKey,
  onOpenQuestion,
  onConfirm,
}: {
  exam: ExamView;
  busyKey: string | null;
  onOpenQuestion: (id: string) => void;
  onConfirm: (violation: GateViolation) => void;
}) {
  const {
    model,
    gates: { violations },
  } = exam;
  if (violations.length === 0) return null;
  const unanchored = violations.flatMap(({ kind, acked, questionId }) =>
    anchorViolationKinds.includes(kind) && !acked && questionId ? [questionLabel(model, questionId)] : [],
  );
  const isEditable = !exam.readOnly && exam.version.status === "draft";

  return (
    <>
      {unanchored.length > 0 && (
        <p className="lx-check__note">{examMessages.anchors(unanchored.length, unanchored.join(", "))}</p>
      )}
      <ViolationList
        violations={violations}
        text={(violation) => examViolationText(model, violation)}
        actions={(violation) => {
          const { key, questionId, ackable, acked } = violation;
          return (
            questionId && (
              <>
                <Button variant="ghost" size="sm" onClick={() => onOpenQuestion(questionId)}>
                  Mở câu
                </Button>
                {ackable && !acked && isEditable && (
                  <AckButton
                    busy={busyKey === key}
                    waiting={busyKey !== null || isJobRunning(exam)}
                    onClick={() => onConfirm(violation)}
                  />
                )}
              </>
            )
          );
        }}
      />
    </>
  );
}

const ApproveExamButton = ({ exam }: { exam: ExamView }) => (
  <ApproveButton
    view={exam}
    jobLock={isJobRunning(exam) ? appTexts.jobRunning : null}
    approve={() => savesOf(exam.artifact).send(exam.version, (base) => callCommand("approveExam", base))}
  />
);

const gateNotes: Record<ExamGateNote, string> = {
  html_renderer: artifactTexts.gateNoteHtml,
  figures_off: examScreenTexts.gateNoteFigures,
};

const ExamGateTable = ({ gates }: { gates: GateReport }) => (
  <GateTable
    rows={gates.rows.map((row) => ({ ...row, name: examGateNames[row.code], note: row.note && gateNotes[row.note] }))}
  />
);
