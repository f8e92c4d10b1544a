import { expect, test } from "vitest";
import { editOf, versionOf } from "../../testing/artifacts.ts";
import { slideStates, testDeck } from "../../testing/decks.ts";

test("a deck is edited, its warnings are acknowledged, and an edit after the approval forks a draft", async () => {
  const { run, call, refusal } = await testDeck();
  const written = await run();
  const slide = { ...written.model.slides[2]!, html: "<p>LỖI</p>" };
  const edited = await call("saveDeckSlide", { ...editOf(written), index: 3, slide });
  expect([slideStates(edited), edited.model.edited]).toEqual(["++!+", [slide.id]]);

  expect(await refusal("approveDeck", editOf(edited))).toBe("APPROVAL_BLOCKED");
  for (const { key, fingerprint } of edited.gates.violations.filter(({ ackable }) => ackable))
    await call("ackDeckWarning", { ...versionOf(edited), key, fingerprint: fingerprint! });
  const approved = await call("approveDeck", editOf(edited));
  expect(approved.export.clean).toBe(true);

  const { giaoDien, slides } = approved.model;
  const fork = await call("saveDeckBody", { ...editOf(approved), giaoDien, slides: slides.slice(0, 2) });
  expect([fork.version.seq, fork.version.status, fork.model.edited]).toEqual([2, "draft", []]);
});

test("what does not fit the deck is refused by its field", async () => {
  const { run, view, call, refusal } = await testDeck();
  expect(await refusal("approveDeck", editOf(await view()))).toBe("APPROVAL_BLOCKED");
  const deck = await run();
  const { setup, giaoDien, slides } = deck.model;
  const at = editOf(deck);
  expect([
    await refusal("saveDeckSetup", { ...at, setup: { ...setup, quiz: [1, 1, 0, 0] } }),
    await refusal("saveDeckSetup", { ...at, setup: { ...setup, lop: 11 } }),
    await refusal("saveDeckSlide", { ...at, index: 2, slide: slides[0]! }),
    await refusal("saveDeckBody", { ...at, giaoDien, slides: [slides[0]!, slides[0]!] }),
  ]).toEqual(["setup.quiz", "setup.scope", "slide", "slides"].map((field) => `DECK_INVALID ${field}`));
  const renamed = await call("saveDeckSetup", { ...at, setup: { ...setup, tenBai: "Tiết 1" } });
  expect(renamed.artifact.title).toBe("Slide · Tiết 1");
});

test("a slide does not overwrite what was saved while it was measured", async () => {
  const { run, call, refusal, checker, view } = await testDeck();
  const deck = await run();
  const { giaoDien, slides } = deck.model;
  checker.checkSlide.mockImplementationOnce(async ({ slide }) => {
    await call("saveDeckBody", { ...editOf(deck), giaoDien, slides: slides.slice(0, 3) });
    return { html: slide.html, check: slide.kiemTra };
  });
  expect(await refusal("saveDeckSlide", { ...editOf(deck), index: 1, slide: slides[0]! })).toBe("VERSION_STALE");
  expect((await view()).model.slides).toHaveLength(3);
});
