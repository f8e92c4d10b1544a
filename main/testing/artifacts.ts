/** Exams, lesson plans and decks as the interface meets them: by their commands, over a real store and the development backend. */

import { vi } from "vitest";
import type { z } from "zod";
import type { COMMANDS, CommandName } from "#core/commands.ts";
import { DEFAULT_SLIDE_CHECK } from "#core/teach/slide.ts";
import { composeRetrieval } from "../documents/retrieval/compose.ts";
import { composeExamExport, composeExams } from "../exam/compose.ts";
import { StandardsPack } from "../exam/standards-pack.ts";
import { composeExports } from "../export/compose.ts";
import { dispatchCommand, mergeHandlerTables } from "../host/command-host.ts";
import { composeLessons } from "../teach/compose.ts";
import { composeDecks } from "../teach/deck/compose.ts";
import type { SlideChecker } from "../teach/slides/checker.ts";
import { composeSlides } from "../teach/slides/compose.ts";
import { DeckDocStore } from "../windows/deck-docs.ts";
import { testAi } from "./ai.ts";

type Input<Name extends CommandName> = z.input<(typeof COMMANDS)[Name]["input"]>;
type Output<Name extends CommandName> = z.output<(typeof COMMANDS)[Name]["output"]>;

type AnyView = { artifact: { id: string }; version: { id: string; revision: number } };

/** How a command names the version of a view, and how an edit does. */
export const versionOf = ({ artifact, version }: AnyView) => ({ artifactId: artifact.id, versionId: version.id });
export const editOf = (view: AnyView) => ({ ...versionOf(view), revision: view.version.revision });

/** Checking the curriculum takes a while, and it is the same for every test. */
let installed: ReturnType<StandardsPack["get"]> | undefined;

/** Needs no browser: a slide passes, unless its markup says "LỖI". */
const markedChecker = () => ({
  checkSlide: vi.fn<SlideChecker["checkSlide"]>(async ({ slide: { html } }) => ({
    html,
    check: html.includes("LỖI")
      ? { ...DEFAULT_SLIDE_CHECK, trangThai: "can_xem", loi: ["Chữ tràn khung"] }
      : { ...DEFAULT_SLIDE_CHECK, trangThai: "dat" },
  })),
});

/** `standardsRoot` is a folder to look for the curriculum in, instead of the one that ships. */
export async function testArtifacts(options?: Parameters<typeof testAi>[0] & { standardsRoot?: string }) {
  const ai = await testAi(options);
  const root = options?.standardsRoot;
  const standards = root ? StandardsPack({ ...ai, root }) : { get: () => (installed ??= StandardsPack(ai).get()) };
  const needs = { ...ai, standards };
  const [exams, lessons] = [composeExams(needs), composeLessons(needs)];
  const exports = composeExports(needs);
  const examExport = composeExamExport({ ...needs, ...exports, examServices: exams.services });
  const deckNeeds = {
    ...composeSlides({ ...needs, assets: exports.assets }),
    checker: markedChecker(),
    docs: DeckDocStore(),
    assistantServices: async () => ({ chat: { liveCallId: () => null } }),
    retrieval: composeRetrieval(needs),
    signOutState: { running: false },
  };
  const decks = composeDecks({ ...needs, ...exports, ...deckNeeds, lessonServices: lessons.services });
  const handlers = mergeHandlerTables([exams, exports, examExport, lessons, decks].flatMap(({ commands }) => commands));

  return {
    ...needs,
    ...deckNeeds,
    decks,
    async call<Name extends CommandName>(name: Name, input: Input<Name>) {
      const reply = await dispatchCommand(handlers, name, input);
      if (!reply.ok) throw new Error(`${name} was refused: ${JSON.stringify(reply)}`);
      return reply.data as Output<Name>;
    },
    /** The code of the refusal, followed by its field if it names one. */
    async refusal<Name extends CommandName>(name: Name, input: Input<Name>) {
      const reply = await dispatchCommand(handlers, name, input);
      return reply.ok ? "accepted" : [reply.code, reply.params?.field].join(" ").trim();
    },
  };
}
