/** Finished work to look at before any AI is used: a test, a lesson plan and a deck on one topic, in a project of their own. */
import type { DatabaseSync } from "node:sqlite";
import type { ArtifactKind, StandardsStamp } from "#core/artifact/record.ts";
import { examShortTitle } from "#core/exam/titles.ts";
import { teachTitle } from "#core/teach/setup-rules.ts";
import { insertArtifact } from "#data/artifact/versions.ts";
import type { AuditActor } from "#data/base/audit.ts";
import { insertProject } from "#data/projects/records.ts";
import { sampleDeckModel } from "./deck.ts";
import { sampleExamModel } from "./exam.ts";
import { showcaseLesson } from "./lesson.ts";

/** Belongs in a transaction. Answers the project's id. */
export function insertSampleProject(db: DatabaseSync, standards: StandardsStamp[], actor: AuditActor) {
  const { id: projectId } = insertProject(db, { level: "k12", name: "Mẫu: Toán 10", isSample: true }, actor);
  const insert = (kind: ArtifactKind, title: string, model: unknown) =>
    insertArtifact(db, { projectId, kind, title, model, standards, isSample: true }, actor);
  const [exam, lesson, deck] = [sampleExamModel(), showcaseLesson(actor.at), sampleDeckModel()];
  insert("exam", examShortTitle(exam.setup), exam);
  insert("lesson", teachTitle("lesson", lesson.setup), lesson);
  insert("deck", teachTitle("deck", deck.setup), deck);
  return projectId;
}
