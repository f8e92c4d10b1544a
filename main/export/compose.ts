/** How exports join the application. Later exporters are built on the same `assets` and `registry`. */
import { RESEARCH_COMMANDS } from "#core/assistant/research.ts";
import { EXAM_EXPORT_COMMANDS } from "#core/exam/commands.ts";
import type { ExamService } from "../exam/service.ts";
import type { AppCore } from "../host/app-core.ts";
import { onDemand } from "../host/on-demand.ts";
import { PrintAssets } from "./print-assets.ts";
import { sweepPrintCache } from "./print-cache.ts";
import { ExportRegistry } from "./save-export.ts";

export function composeExports(needs: { core: AppCore; examServices: () => Promise<{ exams: ExamService }> }) {
  const { core, examServices } = needs;
  const context = { core, assets: PrintAssets(core), registry: ExportRegistry(core.shell) };
  const exams = onDemand(EXAM_EXPORT_COMMANDS, async () => {
    const { ExamExporter, examExportCommands } = await import("./exam-exporter.ts");
    return { handlers: examExportCommands(ExamExporter({ ...context, ...(await examServices()) })) };
  });
  const answerFiles = onDemand({ saveAnswerFile: RESEARCH_COMMANDS.saveAnswerFile }, async () => {
    const { answerFileCommands } = await import("./answer-file.ts");
    return { handlers: answerFileCommands(context) };
  });
  return {
    assets: context.assets,
    registry: context.registry,
    commands: [...exams.commands, ...answerFiles.commands],
    start: () => sweepPrintCache(core.paths),
  };
}
