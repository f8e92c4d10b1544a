import type { CommandInput } from "#core/commands.ts";
import { useNoteJob } from "../../assistant/store.ts";
import { jobTitle } from "../../screens/jobs/job-status.ts";
import { TeachEstimateDialog } from "../../screens/jobs/TeachEstimateDialog.tsx";
import { callCommand } from "../../shell/bridge.ts";

/** What is to be created, with its subject and grade and its lesson in words. */
export type NewWork = { input: CommandInput<"createBundle">; subject: string; name: string };

/** Creates a lesson plan and a deck together and starts both, once their cost is settled. */
export function BundleEstimate({
  work: { input, subject, name },
  here,
  onStarted,
  onCancel,
}: {
  work: NewWork;
  /** The jobs are noted in the conversation on screen. */
  here: boolean;
  onStarted: (bundle: { projectId: string; lessonId: string }) => void;
  onCancel: () => void;
}) {
  const noteJob = useNoteJob();

  async function run() {
    const reply = await callCommand("createBundle", input);
    if (!reply.ok) return reply;
    const { projectId } = reply.data;
    for (const loai of ["lesson", "deck"] as const) {
      const [artifactId, jobId] = [reply.data[`${loai}Id`], reply.data[`${loai}JobId`]];
      // One after the other: the first note may start the conversation that the second belongs in.
      if (jobId) await noteJob({ projectId, loai, artifactId, jobId, text: jobTitle(loai, {}, name) }, { here });
    }
    return reply;
  }

  return (
    <TeachEstimateDialog
      request={{ part: "bundle", projectId: input.projectId }}
      title={`Sinh cả bộ ${subject}`}
      regenerate={false}
      run={run}
      onStarted={onStarted}
      onCancel={onCancel}
    />
  );
}
