/** How decks join the application, and with them bundles and the export of plans and decks. */
import { BUNDLE_COMMANDS, TEACH_EXPORT_COMMANDS } from "#core/teach/commands.ts";
import { DECK_COMMANDS, DECK_EDIT_COMMANDS, DECK_JOB_COMMANDS } from "#core/teach/deck-commands.ts";
import type { SignOutState } from "../../app/session-commands.ts";
import type { JobNeeds } from "../../artifact/jobs.ts";
import type { ArtifactContext } from "../../artifact/versions.ts";
import type { Retrieval } from "../../documents/retrieval/compose.ts";
import type { ExportContext } from "../../export/save-export.ts";
import { onDemand } from "../../host/on-demand.ts";
import type { DeckDocStore } from "../../windows/deck-docs.ts";
import type { LessonJobs } from "../lesson/jobs.ts";
import type { LessonService } from "../lesson/service.ts";
import type { SlideChecker } from "../slides/checker.ts";
import type { DeckTemplates } from "../templates/service.ts";
import { LiveDeckEdits } from "./live-edits.ts";
import { DeckEditProposals } from "./proposals.ts";

const CONTRACT = {
  ...DECK_COMMANDS,
  ...DECK_JOB_COMMANDS,
  ...DECK_EDIT_COMMANDS,
  ...TEACH_EXPORT_COMMANDS,
  ...BUNDLE_COMMANDS,
};

interface DeckNeeds extends ArtifactContext, JobNeeds, ExportContext {
  checker: SlideChecker;
  templates: DeckTemplates;
  docs: DeckDocStore;
  signOutState: SignOutState;
  retrieval: Pick<Retrieval, "service">;
  lessonServices(): Promise<{ lessons: LessonService; lessonJobs: LessonJobs }>;
  assistantServices(): Promise<{ chat: { liveCallId(conversationId: number): string | null } }>;
}

/** `liveEdits` is the side of the conversations on which deck edits answer. */
export function composeDecks(given: DeckNeeds) {
  const proposals = DeckEditProposals();
  const liveEdits = LiveDeckEdits({ ...given, proposals });
  const domain = onDemand(CONTRACT, async () => {
    const { DeckService } = await import("./service.ts");
    const { DeckFrames } = await import("./frames.ts");
    const { SlideWriter } = await import("./slide-writer.ts");
    const { DeckJobs } = await import("./jobs.ts");
    const { DeckEdits } = await import("./edits.ts");
    const { deckCommands, deckEditCommands, deckJobCommands } = await import("./commands.ts");
    const { exportTeachCommands, TeachExporter } = await import("../exporter.ts");
    const { bundleCommands } = await import("../bundle.ts");
    const { chat } = await given.assistantServices();
    const chatBusy = (conversationId: number) => chat.liveCallId(conversationId) !== null;
    const { lockedBlocks } = await given.retrieval.service();
    const needs = { ...given, ...(await given.lessonServices()), chatBusy, lockedBlocks, proposals, liveEdits };

    const decks = DeckService({ ...needs, running: (artifactId) => needs.kit.runningFor(artifactId) !== null });
    const frames = DeckFrames({ ...needs, decks, assets: needs.assets.deckAssets });
    const writer = SlideWriter(needs);
    const deckJobs = DeckJobs({ ...needs, decks, writer });
    const deckEdits = DeckEdits({ ...needs, decks, writer });
    const exporter = TeachExporter({ ...needs, decks });
    const handlers = {
      ...deckCommands({ decks, frames }),
      ...deckJobCommands({ deckJobs }),
      ...deckEditCommands({ ...needs, deckEdits }),
      ...exportTeachCommands({ exporter }),
      ...bundleCommands({ ...needs, decks, deckJobs }),
    };
    return { decks, handlers };
  });
  return { ...domain, liveEdits, beforeSignOut: proposals.clear };
}
