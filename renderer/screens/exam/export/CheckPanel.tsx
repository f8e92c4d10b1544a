/** What stands between a version and its approval, and the button that approves it. */

import { useEffect, useId, useRef, useState } from "react";
import type { ExamGateNote, ExamViolationKind, GateReport, GateViolation } from "#core/exam/gates.ts";
import type { VerifyState } from "#core/exam/model.ts";
import type { ExamView } from "#core/exam/view.ts";
import { GateTable, SampleNote, VersionCard } from "../../../document/checks.tsx";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { ConfirmDialog } from "../../../kit/ConfirmDialog.tsx";
import { Icon } from "../../../kit/icons.tsx";
import { Pill, type PillTone } from "../../../kit/Pill.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { dateTimeLabel } from "../../../shell/dates.ts";
import { isFocusLost } from "../../../shell/focus.ts";
import { repeatGuard } from "../../../shell/key-guards.ts";
import { useCommandAction } from "../../../shell/use-command-action.ts";
import { appTexts } from "../../../texts/app-texts.ts";
import { examGateNames, questionLabel } from "../../../texts/exam-labels.ts";
import { examMessages } from "../../../texts/exam-messages.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";
import { examViolationText } from "../../../texts/exam-violations.ts";
import { isJobRunning } from "../../jobs/job-status.ts";
import { editBase, useAcknowledge } from "../use-acknowledge.ts";

const unverified = { tone: "warn", text: "Chưa kiểm chứng đáp án" } as const;
const verifyBadges: Partial<Record<VerifyState, { tone: PillTone; text: string }>> = {
  verified: { tone: "teal", text: "Đã kiểm chứng đáp án" },
  partial: { tone: "warn", text: "Kiểm chứng chưa đủ" },
  rejected: unverified,
  failed: unverified,
  stopped: unverified,
};

export function CheckPanel({
  exam,
  onOpenQuestion,
  onReload,
}: {
  exam: ExamView;
  onOpenQuestion: (id: string) => void;
  onReload: () => void;
}) {
  const { acknowledge, busyKey, error } = useAcknowledge(exam, onReload);
  const badge = exam.model.verify && verifyBadges[exam.model.verify.state];

  const panel = useRef<HTMLElement>(null);
  const ackButtons = () => [...panel.current!.querySelectorAll("[data-ack]")] as HTMLElement[];
  /** The place, among its kind, of the button that was pressed last. */
  const pressed = useRef<number | null>(null);

  // A pressed button goes with its warning. The one that moves up takes the focus, so that Enter works down the list.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new view is what takes buttons away
  useEffect(() => {
    if (!isFocusLost() && !document.activeElement?.matches('[role="dialog"]')) return;
    const buttons = pressed.current === null ? [] : ackButtons();
    (buttons[pressed.current ?? 0] ?? buttons.at(-1) ?? panel.current!).focus();
    pressed.current = null;
  }, [exam]);

  function confirm(violation: GateViolation) {
    pressed.current = Math.max(0, ackButtons().indexOf(document.activeElement as HTMLElement));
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
      <ApproveExamButton exam={exam} onReload={onReload} />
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
      {examMessages.aiNote}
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
      <ul className="lx-violations" aria-label="Vi phạm và cảnh báo">
        {violations.map((violation) => {
          const { key, level, questionId, ackable, acked, ackedAt } = violation;
          return (
            <li key={key} className={`lx-violations__item lx-violations__item--${acked ? "acked" : level}`}>
              <Icon name={acked ? "check" : "warning"} size={16} />
              <p>
                {examViolationText(model, violation)}
                {acked && ackedAt && <small>{examScreenTexts.acked(dateTimeLabel(ackedAt))}</small>}
              </p>
              {questionId && (
                <Button variant="ghost" size="sm" onClick={() => onOpenQuestion(questionId)}>
                  Mở câu
                </Button>
              )}
              {questionId && ackable && !acked && isEditable && (
                <Button
                  variant="secondary"
                  size="sm"
                  data-ack
                  busy={busyKey === key}
                  aria-disabled={busyKey !== null || isJobRunning(exam)}
                  onKeyDown={repeatGuard}
                  onClick={() => onConfirm(violation)}
                >
                  Xác nhận
                </Button>
              )}
            </li>
          );
        })}
      </ul>
    </>
  );
}

function ApproveExamButton({ exam, onReload }: { exam: ExamView; onReload: () => void }) {
  const [asking, setAsking] = useState(false);
  const { busy, error, run } = useCommandAction();
  const reasonId = useId();
  const {
    version,
    gates: { blockingOutsideP10, unackedWarnings },
  } = exam;
  if (version.status === "approved")
    return exam.export.clean && <Banner tone="success">{examScreenTexts.approvedClean}</Banner>;
  if (exam.readOnly) return null;

  async function approve() {
    const reply = await run(() => callCommand("approveExam", editBase(exam)));
    if (reply) setAsking(false);
    if (reply?.ok) onReload();
  }

  const isBlocked = blockingOutsideP10 > 0 || unackedWarnings > 0;
  const isWaiting = isJobRunning(exam);
  const reason = isWaiting
    ? appTexts.jobRunning
    : isBlocked && examMessages.approveBlocked(blockingOutsideP10, unackedWarnings);
  return (
    <>
      <div className="lx-check__approve">
        <Button
          leftIcon="check"
          disabled={isBlocked}
          aria-disabled={isWaiting}
          aria-describedby={reason ? reasonId : undefined}
          onClick={() => setAsking(true)}
        >
          Duyệt
        </Button>
        {reason && (
          <p id={reasonId} className="lx-check__note">
            {reason}
          </p>
        )}
      </div>
      {error && <Banner tone="error">{error}</Banner>}
      {asking && (
        <ConfirmDialog
          title="Duyệt"
          message={examMessages.approveConfirm(`v${version.seq}`, exam.artifact.title)}
          confirmLabel="Duyệt"
          busy={busy}
          onConfirmKeyDown={repeatGuard}
          onConfirm={approve}
          onCancel={() => setAsking(false)}
        />
      )}
    </>
  );
}

const gateNotes: Record<ExamGateNote, string> = {
  html_renderer: examScreenTexts.gateNoteHtml,
  figures_off: examScreenTexts.gateNoteFigures,
};

const ExamGateTable = ({ gates }: { gates: GateReport }) => (
  <GateTable
    rows={gates.rows.map((row) => ({ ...row, name: examGateNames[row.code], note: row.note && gateNotes[row.note] }))}
  />
);
