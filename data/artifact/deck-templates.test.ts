import { expect, test } from "vitest";
import { insertProject } from "../projects/records.ts";
import { deckModel } from "../testing/models.ts";
import { testStore } from "../testing/store.ts";
import {
  countDeckTemplateUses,
  findDeckTemplate,
  insertDeckTemplate,
  listActiveDeckTemplates,
  markDeckTemplateRemoved,
} from "./deck-templates.ts";
import { insertArtifact, insertVersion } from "./versions.ts";

const at = new Date("2026-01-05T07:00:00Z");
const [first, second, third] = ["1", "2", "3"].map((digit) => `${digit}a1b2c3d-0000-0000-0000-00000000000f`) as [
  string,
  string,
  string,
];
const look = { ten: "Trường", mau: ["#112233"], phong: { tieuDe: "Lora", than: "Lora" }, logo: null };
const template = (id: string) => ({ id, look: { ...look, nen: { anh: null, mau: null } }, at });

test("a removed template is no longer offered, but found for the decks made with it", () => {
  const db = testStore();
  const [one] = [first, second, third].map((id) => insertDeckTemplate(db, template(id)));
  expect(() => insertDeckTemplate(db, template(first))).toThrow("input: id");
  expect(() => insertDeckTemplate(db, { ...template(first), look: look as never })).toThrow("input: look");
  expect([markDeckTemplateRemoved(db, first, at), markDeckTemplateRemoved(db, first, at)]).toEqual([true, false]);
  expect(listActiveDeckTemplates(db).map(({ id }) => id)).toEqual([third, second]);
  expect(findDeckTemplate(db, first)).toEqual(one);
  db.prepare("UPDATE deck_template SET look_json = '{}' WHERE id = ?").run(third);
  expect([listActiveDeckTemplates(db).length, findDeckTemplate(db, third)]).toEqual([1, null]);
});

test("uses of a template are counted by deck, not by version", () => {
  const db = testStore();
  const actor = { at, profiles: ["GVPT" as const] };
  const { id: projectId } = insertProject(db, { level: "k12", name: "Lớp 10A" }, actor);
  const addDeck = (...templates: string[]) => {
    const input = { projectId, kind: "deck" as const, title: "Bài 1", standards: [] };
    const { artifact } = insertArtifact(db, { ...input, model: deckModel() }, actor);
    for (const mauId of templates) {
      const version = { artifactId: artifact.id, source: "edited" as const, parentId: null, standards: [] };
      insertVersion(db, { ...version, model: deckModel(mauId) }, actor);
    }
  };
  addDeck(first, first, second);
  addDeck(first);
  expect([first, second, third].map((id) => countDeckTemplateUses(db, id))).toEqual([2, 1, 0]);
});
