/** How exams join the application. */
import { EXAM_COMMANDS, EXAM_JOB_COMMANDS } from "#core/exam/commands.ts";
import type { JobNeeds } from "../artifact/jobs.ts";
import type { ArtifactContext } from "../artifact/versions.ts";
import { onDemand } from "../host/on-demand.ts";

export const composeExams = (needs: ArtifactContext & JobNeeds) =>
  onDemand({ ...EXAM_COMMANDS, ...EXAM_JOB_COMMANDS }, async () => {
    const { ExamService } = await import("./service.ts");
    const { ExamJobs } = await import("./jobs.ts");
    const { examCommands, examJobCommands } = await import("./commands.ts");
    const exams = ExamService(needs);
    const examJobs = ExamJobs({ ...needs, exams });
    return { exams, handlers: { ...examCommands({ ...needs, exams }), ...examJobCommands({ examJobs }) } };
  });
