/** How exports join the application. The exporter of each room is built on its `assets` and `registry`. */
import { RESEARCH_COMMANDS } from "#core/assistant/research.ts";
import type { AppCore } from "../host/app-core.ts";
import { onDemand } from "../host/on-demand.ts";
import { PrintAssets } from "./print-assets.ts";
import { sweepPrintCache } from "./print-cache.ts";
import { ExportRegistry } from "./save-export.ts";

export function composeExports({ core }: { core: AppCore }) {
  const context = { core, assets: PrintAssets(core), registry: ExportRegistry(core.shell) };
  const answerFiles = onDemand({ saveAnswerFile: RESEARCH_COMMANDS.saveAnswerFile }, async () => {
    const { answerFileCommands } = await import("./answer-file.ts");
    return { handlers: answerFileCommands(context) };
  });
  return {
    assets: context.assets,
    registry: context.registry,
    commands: answerFiles.commands,
    start: () => sweepPrintCache(core.paths),
  };
}
