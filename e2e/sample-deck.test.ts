/*
 * Runs the slide checker in a hidden window over every slide of the sample deck and compares its
 * findings with those stored in the sample.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { sampleDeckModel } from "#main/sample/deck.ts";
import { SlideChecker } from "#main/teach/slides/checker.ts";
import { deckAssets } from "#main/testing/slides.ts";
import { hiddenShell } from "./hidden-shell.ts";

const shell = hiddenShell();

/** Each editable text's number, with its first letters. */
const marks = (html: string) => [...html.matchAll(/data-lx-t="(\d+)"[^>]*>(.{3})/g)].map(([, n, text]) => n! + text);

test("the checker finds of each sample slide what is stored with it", { timeout: 120_000 }, async () => {
  const checker = SlideChecker({
    assets: deckAssets,
    tempDir: join(testFolder(), "check"),
    open: shell.openDeckCheckWindow,
  });
  const { giaoDien, slides } = sampleDeckModel();
  for (const slide of slides) {
    const { check, html } = await checker.checkSlide({ slide, look: giaoDien, template: null });
    // The texts are compared by number and first three characters, so text 3 reading "Slide"
    // counts as "3Sli". Renumbered or moved texts fail even when the findings agree.
    expect([check, marks(html)]).toEqual([slide.kiemTra, marks(slide.html)]);
  }
});
