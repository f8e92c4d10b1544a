/** How the slide checker and the teacher's templates join the application. The deck services are built on the two. */
import { join } from "node:path";
import { removeTreeQuietly } from "#data/base/disk.ts";
import type { PrintAssets } from "../../export/print-assets.ts";
import type { AppCore } from "../../host/app-core.ts";
import { DeckTemplates, deckTemplateCommands } from "../templates/service.ts";
import { SlideChecker } from "./checker.ts";

export function composeSlides({ core, assets }: { core: AppCore; assets: PrintAssets }) {
  const tempDir = join(core.paths.userData, "cache", "deck-check");
  const checker = SlideChecker({ assets: assets.deckAssets, tempDir, open: core.shell.openDeckCheckWindow });
  const templates = DeckTemplates({ core });
  return {
    checker,
    templates,
    commands: [deckTemplateCommands({ core, templates })],
    // The page of a check that a crash interrupted.
    start: () => removeTreeQuietly(tempDir),
  };
}
