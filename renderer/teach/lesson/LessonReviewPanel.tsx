/*
 * Shows the AI's review of a stored lesson plan and offers to ask for it again. The review arrives
 * with the view, and its items are matched to the fixed criteria by position, so both must keep
 * the same order. A review that carries a reason shows a warning, and the items appear only in the
 * state "done". The panel also compares the fingerprint kept in the review with that of the stored
 * plan, and notes when they differ.
 */
import "./LessonReviewPanel.css";
import { useId, useMemo } from "react";
import { lessonBodyFingerprint } from "#core/teach/lesson-body.ts";
import { LESSON_REVIEW_CRITERIA } from "#core/teach/lesson-checks.ts";
import type { LessonBody } from "#core/teach/lesson-model.ts";
import type { LessonView } from "#core/teach/view.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Card } from "../../kit/Card.tsx";
import { inPlace } from "../../kit/in-place.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { useAiLock } from "../../shell/ai-lock.tsx";
import { keyGuard } from "../../shell/key-guards.ts";
import { teachCheckTexts } from "../../texts/teach-check-texts.ts";
import { reviewFailureText } from "../../texts/teach-labels.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { reviewLockReason } from "../view.ts";

/** What the AI thinks of the stored plan, criterion by criterion. */
export function LessonReviewPanel({
  view,
  stored,
  dirty,
  onReview,
}: {
  view: LessonView;
  stored: LessonBody;
  dirty: boolean;
  onReview: () => void;
}) {
  const { review } = view.model;
  // Taken from the stored plan and not from the text being typed, so typing alone does not make
  // the review stale. Unsaved edits act through `dirty` on the lock instead.
  const fingerprint = useMemo(() => lessonBodyFingerprint(stored), [stored]);
  // Null means that the button is free; otherwise this is the text of the reason. `useAiLock` is a
  // hook and stands here as an argument so that it runs on every draw.
  const lock = reviewLockReason(view, useAiLock(teachTexts.offlineGenerate), dirty);
  // Ties the reason's paragraph to the button for screen readers; the button refers to it only
  // while that paragraph exists.
  const lockId = useId();
  return (
    <Card
      title="Thẩm định ngữ nghĩa"
      headingLevel={3}
      className="lx-review"
      actions={<Pill tone="info">{teachTexts.reviewLabel}</Pill>}
    >
      {review?.reason && (
        <Banner tone="warning">{teachCheckTexts.reviewMissing(reviewFailureText(review.reason))}</Banner>
      )}
      {review?.state === "done" && (
        <ol aria-label="Tiêu chí thẩm định">
          {inPlace(review.items, ({ dat, ghiChu }, index) => (
            <li>
              <p>
                {LESSON_REVIEW_CRITERIA[index]}
                {ghiChu && <small>{ghiChu}</small>}
              </p>
              <Pill tone={dat ? "good" : "warn"}>{dat ? "Đạt" : "Chưa đạt"}</Pill>
            </li>
          ))}
        </ol>
      )}
      <footer>
        <Button
          variant="secondary"
          size="sm"
          leftIcon="refresh"
          aria-disabled={lock !== null}
          aria-describedby={lock ? lockId : undefined}
          onKeyDown={keyGuard}
          onClick={onReview}
        >
          Thẩm định lại
        </Button>
        <div>
          {review && review.fingerprint !== fingerprint && <p>{teachTexts.reviewStale}</p>}
          {lock && <p id={lockId}>{lock}</p>}
        </div>
      </footer>
    </Card>
  );
}
