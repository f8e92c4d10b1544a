/** Ticks the first steps on the home screen when the teacher really takes them, wherever in the application that is. */
import { GENERATION_JOB_KINDS } from "#core/ai/job-kinds.ts";
import type { CommandInput, CommandName, CommandOutput } from "#core/commands.ts";
import { readOnboardingState, writeOnboardingState } from "#data/app/onboarding.ts";
import { findArtifact } from "#data/artifact/records.ts";
import { findProject } from "#data/projects/records.ts";
import type { AppCore } from "../host/app-core.ts";
import type { HandlerTable } from "../host/command-host.ts";
import { reportOnConsole } from "../host/diagnostics.ts";
import { type QuickStartEvent, quickStartStep } from "./quick-start-step.ts";

/** A tick that is missed must not fail what the teacher has just done. */
function quietly<Result>(work: () => Result) {
  try {
    return work();
  } catch {
    return undefined;
  }
}

/** None of its operations throws. */
export function QuickStartRecorder({ core }: { core: AppCore }) {
  const { db } = core.store;
  return {
    record(event: QuickStartEvent) {
      const step = quickStartStep(event);
      if (!step) return;
      quietly(() => {
        const state = readOnboardingState(db(), GENERATION_JOB_KINDS);
        const { hidden, done } = state.quickStart;
        if (done.includes(step)) return;
        writeOnboardingState(db(), { ...state, quickStart: { hidden, done: [...done, step] } }, core.clock());
        core.emit("onboarding");
      });
    },
    isSample: (projectId: string) => quietly(() => findProject(db(), projectId)?.isSample) ?? false,
    isSampleArtifact: (artifactId: string) => quietly(() => findArtifact(db(), artifactId)?.isSample) ?? false,
  };
}
type QuickStartRecorder = ReturnType<typeof QuickStartRecorder>;

export const jobQuickStartEvent = (job: { jobKind: string; status: string }, sample: boolean): QuickStartEvent => ({
  kind: "job_done",
  generation: job.status === "done" && GENERATION_JOB_KINDS.includes(job.jobKind),
  sample,
});

/** What the success of a command means, if anything. */
type Meaning<Name extends CommandName> = (
  input: CommandInput<Name>,
  data: CommandOutput<Name>,
) => QuickStartEvent | null;

const inNewProject = ({ projectId }: { projectId: string | null }): QuickStartEvent | null =>
  projectId === null ? { kind: "project_created", sample: false } : null;

const savedFile = ({ format }: { format: string }, { saved }: { saved: boolean }): QuickStartEvent | null =>
  saved ? { kind: "exported", format } : null;

/** The same table, in which the commands that can complete a step also tell the recorder. Replies pass unchanged. */
export function recordQuickStartSteps(handlers: HandlerTable, recorder: QuickStartRecorder): HandlerTable {
  function watch<Name extends CommandName>(name: Name, meaning: Meaning<Name>): HandlerTable {
    const handler = handlers[name];
    if (!handler) return {};
    return {
      async [name](input) {
        const reply = await handler(input);
        try {
          // The handler has checked both.
          const event = reply.ok && meaning(input as CommandInput<Name>, reply.data as CommandOutput<Name>);
          if (event) recorder.record(event);
        } catch (error) {
          reportOnConsole("Bắt đầu nhanh failed", error, name);
        }
        return reply;
      },
    };
  }

  return {
    ...handlers,
    ...watch("createProject", (_, { isSample }) => ({ kind: "project_created", sample: isSample })),
    ...watch("createExam", inNewProject),
    ...watch("createTeach", inNewProject),
    ...watch("createBundle", inNewProject),
    ...watch("getExam", (_, { artifact }) => ({
      kind: "artifact_opened",
      artifact: "exam",
      sample: recorder.isSampleArtifact(artifact.id),
    })),
    ...watch("exportExam", savedFile),
    ...watch("exportTeach", savedFile),
  };
}
