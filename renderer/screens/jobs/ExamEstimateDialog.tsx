import { savesOf } from "../../artifact/saves.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { skillLabel } from "../../texts/labels.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { countCalls, EstimateDialog, type EstimateOptions } from "./EstimateDialog.tsx";

export type ExamJobRequest = {
  versionId: string;
  revision: number;
  regenerate: boolean;
  retry: boolean;
  verifyOnly: boolean;
};

/** Starts the writing or the checking of an exam. `subject` is its subject and grade in words. */
export function ExamEstimateDialog({
  artifactId,
  versionId,
  revision,
  regenerate,
  retry,
  verifyOnly,
  subject,
  onStarted,
  ...options
}: ExamJobRequest &
  EstimateOptions & {
    artifactId: string;
    subject: string;
    onStarted: (jobId: string) => void;
  }) {
  const job = { artifactId, versionId, regenerate, ...(verifyOnly && { verifyOnly }) };
  const query = useCommandQuery("estimateExamJob", job, { domains: [] });
  return (
    <EstimateDialog
      {...options}
      query={query}
      regenerate={regenerate}
      run={() =>
        savesOf({ id: artifactId }).send({ id: versionId, revision }, (base) =>
          callCommand("startExamJob", { ...job, ...base, ...(retry && { retry }) }),
        )
      }
      onStarted={({ jobId }) => onStarted(jobId)}
      describe={({ steps }) => ({
        head: teachTexts.estimateTitle(
          `${verifyOnly ? "Kiểm chứng lại" : "Sinh câu hỏi"} ${subject}`,
          countCalls(steps),
        ),
        parts: (
          <ul className="lx-estimate__parts">
            {steps.map(({ skillId, calls }) => (
              <li key={skillId}>
                {skillLabel(skillId)}
                {skillId === "k12.exam.items" && ` · ${calls} lượt`}
              </li>
            ))}
          </ul>
        ),
      })}
    />
  );
}
