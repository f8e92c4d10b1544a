/** How exams join the application. */
import type { JobNeeds } from "../artifact/jobs.ts";
import type { ArtifactContext } from "../artifact/versions.ts";
import { examCommands, examJobCommands } from "./commands.ts";
import { ExamJobs } from "./jobs.ts";
import { ExamService } from "./service.ts";

export function composeExams(needs: ArtifactContext & JobNeeds) {
  const exams = ExamService(needs);
  const examJobs = ExamJobs({ ...needs, exams });
  return { exams, commands: [examCommands({ ...needs, exams }), examJobCommands({ examJobs })] };
}
