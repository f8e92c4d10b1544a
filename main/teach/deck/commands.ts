import { CodedError } from "#core/base/coded-error.ts";
import type { SignOutState } from "../../app/session-commands.ts";
import { wrapCommands } from "../../host/command-host.ts";
import type { DeckEdits } from "./edits.ts";
import type { DeckFrames } from "./frames.ts";
import type { DeckJobs } from "./jobs.ts";
import type { DeckService } from "./service.ts";

export const deckCommands = ({ decks, frames }: { decks: DeckService; frames: DeckFrames }) =>
  wrapCommands({
    getDeck: ({ artifactId, versionId }) => decks.view(artifactId, versionId),
    saveDeckSetup: decks.saveSetup,
    saveDeckSlide: decks.saveSlide,
    saveDeckBody: decks.saveSlides,
    ackDeckWarning: decks.ack,
    approveDeck: decks.approve,
    deckFrameUrl: async (request) => ({ url: await frames.url(request) }),
  });

export const deckJobCommands = ({ deckJobs }: { deckJobs: DeckJobs }) => wrapCommands({ startDeckJob: deckJobs.start });

export const deckEditCommands = ({ deckEdits, signOutState }: { deckEdits: DeckEdits; signOutState: SignOutState }) =>
  wrapCommands({
    editDeck(request) {
      if (signOutState.running) throw new CodedError("SIGN_OUT_RUNNING");
      return deckEdits.edit(request);
    },
    applyDeckEdit: deckEdits.apply,
  });
