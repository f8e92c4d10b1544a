import { readdirSync } from "node:fs";
import { expect, test } from "vitest";
import { editOf, versionOf } from "../testing/artifacts.ts";
import { NEW_TEACH, testDeck } from "../testing/decks.ts";
import { exportDesktop } from "../testing/exports.ts";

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
