/** A new deck, and the ways to have it written. */
import type { DeckPalette } from "#core/teach/deck-look.ts";
import type { Kieu2OutlineOutput } from "#core/teach/deck-skills.ts";
import type { DeckView } from "#core/teach/view.ts";
import { editOf, testArtifacts } from "./artifacts.ts";

/**
 * Creates a deck through the app's commands and hands back helpers bound to it: one starts a job,
 * one waits for it to settle and reads the deck again, and `run` chains the two. The outline skill
 * is overridden to keep decks short.
 */
export const NEW_TEACH = {
  projectId: null,
  scope: { mon: "toan", lop: 10, chuong: 1, chuDe: 1 } as const,
  prefilled: [],
};

/** A letter for each slide: passed, to be looked at, or not written. */
export const slideStates = ({ model }: DeckView) =>
  model.slides.map(({ kiemTra }) => ({ dat: "+", can_xem: "!", chua_viet: "." })[kiemTra.trangThai]).join("");

/** Its outlines have four slides. */
export async function testDeck(options?: Parameters<typeof testArtifacts>[0]) {
  const app = await testArtifacts(options);
  app.backend.always("k12.deck2.outline", { result: (madeUp) => shortOutline(madeUp) });
  const { artifactId, projectId } = await app.call("createTeach", { ...NEW_TEACH, kind: "deck" });
  const view = () => app.call("getDeck", { artifactId });
  // Reads the view anew for every start, so the edit names the current version and revision, not
  // those from creation.
  const start = async (regenerate = false) =>
    (await app.call("startDeckJob", { ...editOf(await view()), regenerate })).jobId;
  const ended = (jobId: string) => app.kit.settled(jobId).then(view);
  return { ...app, artifactId, projectId, view, start, ended, run: (anew?: boolean) => start(anew).then(ended) };
}

export function shortOutline(madeUp: unknown, palette: Partial<DeckPalette> = {}) {
  const { giaoDien, slides } = madeUp as Kieu2OutlineOutput;
  // `palette` is spread last, so its colours win; with the default `{}` the made-up ones stay.
  const kieu2 = { ...giaoDien.kieu2, mau: { ...giaoDien.kieu2.mau, ...palette } };
  // Six slides become the first four; three stay three.
  return { giaoDien: { ...giaoDien, kieu2 }, slides: slides.slice(0, 4) };
}
