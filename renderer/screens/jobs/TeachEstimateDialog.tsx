/*
 * Asks for the estimate of a lesson plan, a deck or both, and hands the shared dialog a function
 * that turns the answer into a head line, a list of parts and, for a bundle, a text about the
 * budget. The query is made on render; the work itself begins only through `run`, which passes
 * through here untouched together with `onStarted`.
 */
import type { CommandReply } from "#core/base/errors.ts";
import type { CommandInput } from "#core/commands.ts";
import type { TeachEstimate, TeachEstimatePart } from "#core/teach/view.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { teachErrorText } from "../../texts/error-messages.ts";
import { formatMoneyRounded } from "../../texts/formats.ts";
import { skillLabel } from "../../texts/labels.ts";
import { teachCheckTexts } from "../../texts/teach-check-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { countCalls, EstimateDialog, type EstimateOptions, rangeText } from "./EstimateDialog.tsx";

/**
 * Typed by the part names, so a new kind of part does not compile until it has a label.
 */
const estimatePartLabels: Record<TeachEstimatePart["part"], string> = {
  lesson: "Giáo án",
  review: "Thẩm định lại",
  deck: "Slide",
};

/** Starts the work on a lesson plan, a deck or both; which command does that is known to `run` alone. */
export function TeachEstimateDialog<Started>({
  request,
  title,
  errorText = teachErrorText,
  ...rest
}: EstimateOptions & {
  request: CommandInput<"estimateTeachJob">;
  title: string;
  run: () => Promise<CommandReply<Started>>;
  onStarted: (started: Started) => void;
}) {
  const query = useCommandQuery("estimateTeachJob", request, { domains: [] });
  // Only a bundle gets the total row and its own text for a budget exceeded; a single part would
  // just repeat its own range.
  const isBundle = request.part === "bundle";

  function describe(estimate: TeachEstimate) {
    const { parts, upper, budgetRemaining } = estimate;
    // The calls are counted over the steps of all parts together, so a bundle's head line covers
    // the lesson and the deck at once.
    return {
      head: teachTexts.estimateTitle(title, countCalls(parts.flatMap(({ steps }) => steps))),
      parts: (
        <ul className="lx-estimate__parts" aria-label="Các phần">
          {parts.map((part) => (
            <li key={part.part}>
              <span>{estimatePartLabels[part.part]}</span>
              <span>{rangeText(part)}</span>
              <small>{part.steps.map(({ skillId }) => skillLabel(skillId)).join(" · ")}</small>
            </li>
          ))}
          {isBundle && (
            <li>
              <b>Cả bộ</b>
              <b>{rangeText(estimate)}</b>
            </li>
          )}
        </ul>
      ),
      overBudgetText:
        isBundle && upper !== null && budgetRemaining !== null
          ? teachCheckTexts.bundleOverBudget(formatMoneyRounded(upper), formatMoneyRounded(budgetRemaining))
          : undefined,
    };
  }

  return <EstimateDialog {...rest} query={query} errorText={errorText} describe={describe} />;
}
