/** How exams join the application. */
import { EXAM_COMMANDS, EXAM_EXPORT_COMMANDS, EXAM_JOB_COMMANDS } from "#core/exam/commands.ts";
import type { JobNeeds } from "../artifact/jobs.ts";
import type { ArtifactContext } from "../artifact/versions.ts";
import type { ExportContext } from "../export/save-export.ts";
import { onDemand } from "../host/on-demand.ts";
import type { ExamService } from "./service.ts";

export const composeExams = (needs: ArtifactContext & JobNeeds) =>
  onDemand({ ...EXAM_COMMANDS, ...EXAM_JOB_COMMANDS }, async () => {
    // The imports sit inside the callback, so these modules are not loaded until onDemand runs it.
    const { ExamService } = await import("./service.ts");
    const { ExamJobs } = await import("./jobs.ts");
    const { examCommands, examJobCommands } = await import("./commands.ts");
    const exams = ExamService(needs);
    // The jobs are given the same exam service as the commands, so it has to be built first.
    const examJobs = ExamJobs({ ...needs, exams });
    // The service is returned beside the handlers because the exporter needs it too: examServices
    // promises an object with this exams field.
    return { exams, handlers: { ...examCommands({ ...needs, exams }), ...examJobCommands({ examJobs }) } };
  });

/** Apart from the rest, since writing a test needs none of what prints it. */
export const composeExamExport = (needs: ExportContext & { examServices(): Promise<{ exams: ExamService }> }) =>
  onDemand(EXAM_EXPORT_COMMANDS, async () => {
    const { ExamExporter, examExportCommands } = await import("./exporter.ts");
    // Spreading the awaited services adds exams to the context, so the exporter works on the
    // shared service instead of building a second one.
    return { handlers: examExportCommands(ExamExporter({ ...needs, ...(await needs.examServices()) })) };
  });
