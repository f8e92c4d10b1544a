import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { insertDeckTemplate } from "#data/artifact/deck-templates.ts";
import { editOf, versionOf } from "../testing/artifacts.ts";
import { NEW_TEACH, testDeck } from "../testing/decks.ts";
import { blankPdf, exportDesktop } from "../testing/exports.ts";
import { testTemplate } from "../testing/slides.ts";

async function planAndEmptyDeck() {
  const desktop = exportDesktop();
  const app = await testDeck({ inputs: { shell: desktop.shell } });
  const { artifactId } = await app.call("createTeach", { ...NEW_TEACH, kind: "lesson" });
  const plan = () => app.call("getLesson", { artifactId });
  const request = { ...editOf(await plan()), regenerate: false, reviewOnly: false };
  await app.kit.settled((await app.call("startLessonJob", request)).jobId);
  return { ...app, desktop, plan: await plan() };
}

test("a plan bears the draft mark until it is approved, and each export is audited", async () => {
  const { call, plan, desktop, core } = await planAndEmptyDeck();
  const draft = await call("exportTeach", { ...versionOf(plan), format: "docx" });
  expect(draft).toMatchObject({ saved: true, watermark: true, reasons: ["not_approved"] });
  await call("approveLesson", editOf(plan));
  expect(await call("exportTeach", { ...versionOf(plan), format: "pdf" })).toMatchObject({
    watermark: false,
    reasons: [],
  });
  expect(readdirSync(desktop.folder).join(" ")).toMatch(/^(giao-an-toan-lop10-\d{8})\.docx \1\.pdf$/);
  expect(core.store.db().prepare("SELECT 1 FROM audit_trail WHERE action = 'file_export'").all()).toHaveLength(2);
});

test("what cannot be exported is refused before the dialog", async () => {
  const { refusal, plan, view, desktop } = await planAndEmptyDeck();
  const deck = versionOf(await view());
  expect([
    await refusal("exportTeach", { ...versionOf(plan), format: "pptx" }),
    await refusal("exportTeach", { ...deck, format: "docx" }),
    await refusal("exportTeach", { ...deck, format: "pdf" }),
    await refusal("exportTeach", { ...deck, artifactId: deck.versionId, format: "pdf" }),
  ]).toEqual(["LESSON_INVALID format", "DECK_INVALID format", "EXPORT_FAILED", "ARTIFACT_NOT_FOUND"]);
  expect(desktop.showSaveDialog).not.toHaveBeenCalled();
});

test("a deck keeps its template from the job to the file, also when that has left the list", async () => {
  const desktop = exportDesktop();
  const { call, view, run, core, templates, checker, backend } = await testDeck({ inputs: { shell: desktop.shell } });
  const look = testTemplate({ logo: "data:image/png;base64,AAAA" });
  const { id: mauId } = insertDeckTemplate(core.store.db(), { id: randomUUID(), look, at: core.clock() });
  const empty = await view();
  await call("saveDeckSetup", { ...editOf(empty), setup: { ...empty.model.setup, mauId } });
  const written = await run();
  expect(backend.received("k12.deck2.slide")[0]!.body).toMatchObject({ mau: { mau: look.mau, coLogo: true } });
  expect(checker.checkSlide.mock.calls.map(([{ template }]) => template)).toEqual(Array(4).fill(look));

  templates.remove(mauId);
  let page = "";
  desktop.printToPdf.mockImplementation(async (path) => {
    page = readFileSync(path, "utf8");
    return { pdf: await blankPdf(4), pages: 4 };
  });
  await call("exportTeach", { ...versionOf(written), format: "pdf" });
  expect(page.split(`<img class="lx-logo" src="${look.logo}"`)).toHaveLength(5);
});
