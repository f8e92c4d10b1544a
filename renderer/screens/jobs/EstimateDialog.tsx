/**
 * The gate through which every AI job starts. It asks what the run would cost and, unless there is something to decide,
 * starts it without showing itself.
 */
import "./EstimateDialog.css";
import { type ReactNode, useEffect, useRef, useState } from "react";
import type { CostEstimate } from "#core/ai/backend.ts";
import type { CommandReply } from "#core/base/errors.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Dialog } from "../../kit/Dialog.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { keyGuard } from "../../shell/key-guards.ts";
import { type ErrorText, useCommandAction } from "../../shell/use-command-action.ts";
import type { QueryError } from "../../shell/use-command-query.ts";
import { artifactTexts } from "../../texts/artifact-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { formatDecimal, formatMoneyRounded, roundDecimalString } from "../../texts/formats.ts";
import { alwaysEstimate } from "./always-estimate.ts";

const estimateRange = (lower: string | null, upper: string | null) =>
  lower === null || upper === null
    ? null
    : `${formatDecimal(roundDecimalString(lower))} đến ${formatMoneyRounded(upper)}`;

export const rangeText = ({ lower, upper }: Pick<CostEstimate, "lower" | "upper">) =>
  estimateRange(lower, upper) ?? artifactTexts.estimateUnknown;

export const countCalls = (steps: { calls: number }[]) => steps.reduce((sum, { calls }) => sum + calls, 0);

export type EstimateOptions = {
  regenerate: boolean;
  errorText?: ErrorText;
  /** Another way on, offered when the estimate or the start has failed. */
  fallback?: { label: string; run: () => void };
  /** Shown while the start is on its way. */
  busyText?: string;
  /** The start may take long, and the teacher may leave it. */
  closeWhileBusy?: boolean;
  onCancel: () => void;
};

/** What one kind of job says about its estimate. */
type Description = { head: string; parts: ReactNode; overBudgetText?: string };

export function EstimateDialog<Estimate extends CostEstimate, Started>({
  query,
  describe,
  run,
  onStarted,
  regenerate,
  errorText = errorMessage,
  fallback,
  busyText,
  closeWhileBusy = false,
  onCancel,
}: EstimateOptions & {
  query: { data: Estimate | undefined; error: QueryError | undefined; reload: () => void };
  describe: (estimate: Estimate) => Description;
  run: () => Promise<CommandReply<Started>>;
  onStarted: (started: Started) => void;
}) {
  const { data: estimate } = query;
  const failure = estimate ? undefined : query.error;
  const starting = useCommandAction(errorText);
  /** Once a start has failed the dialog stays, also while the next one is tried. */
  const [hasFailed, setHasFailed] = useState(false);

  async function start() {
    const reply = await starting.run(run);
    if (reply?.ok) onStarted(reply.data);
    else if (reply) setHasFailed(true);
  }

  const autoStart = !regenerate && !alwaysEstimate();
  const isDue = autoStart && estimate?.overBudget === false;
  const hasStarted = useRef(false);
  useEffect(() => {
    if (!isDue || hasStarted.current) return;
    hasStarted.current = true;
    start();
  });
  if (autoStart && !hasFailed && !failure && !estimate?.overBudget) return null;

  const isHeld = starting.busy && !closeWhileBusy;
  return (
    <Dialog
      title="Ước tính chi phí"
      blocking={isHeld}
      onClose={onCancel}
      footer={
        <>
          {fallback && !starting.busy && (starting.error || failure) && (
            <Button variant="secondary" onClick={fallback.run}>
              {fallback.label}
            </Button>
          )}
          <Button variant="secondary" aria-disabled={isHeld} onClick={onCancel}>
            Huỷ
          </Button>
          <Button busy={starting.busy} disabled={!estimate} onKeyDown={keyGuard} onClick={start}>
            Chạy
          </Button>
        </>
      }
    >
      {!estimate && !failure && <Loading />}
      {failure && <ErrorState message={errorText(failure.code, failure)} onRetry={query.reload} />}
      {estimate && <EstimateBody estimate={estimate} regenerate={regenerate} {...describe(estimate)} />}
      {starting.busy && busyText && <Loading label={busyText} />}
      {starting.error && <Banner tone="error">{starting.error}</Banner>}
    </Dialog>
  );
}

function EstimateBody({
  estimate,
  regenerate,
  head,
  parts,
  overBudgetText,
}: Description & { estimate: CostEstimate; regenerate: boolean }) {
  const range = estimateRange(estimate.lower, estimate.upper);
  return (
    <>
      <div className="lx-estimate">
        <p className="lx-estimate__note">{head}</p>
        <p className={range ? "lx-estimate__range" : undefined}>{rangeText(estimate)}</p>
        {parts}
        {estimate.budgetRemaining !== null && (
          <p className="lx-estimate__note">Ngân sách tháng còn {formatMoneyRounded(estimate.budgetRemaining)}</p>
        )}
      </div>
      {estimate.overBudget && <Banner tone="warning">{overBudgetText ?? artifactTexts.estimateOverBudget}</Banner>}
      {regenerate && <Banner tone="info">{artifactTexts.regenerateConfirm(range ?? "?")}</Banner>}
    </>
  );
}
