/** Has the assistant write the text for one of the boxes of the project space. */
import type { ProjectRow } from "#core/app/project.ts";
import { INSTRUCTIONS_MAX, MEMORY_MAX, type ProjectTextKind } from "#core/assistant/project-space.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { isBlank } from "#core/base/plain-text.ts";
import { LEVEL_LABELS } from "#core/base/vocabularies.ts";
import { readProjectSpace } from "#data/assistant/project-space.ts";
import { listDocuments } from "#data/documents/records.ts";
import { recordDiag } from "../../host/diagnostics.ts";
import { clip, instructionsItem, itemOf, memoryItem, projectItem, textToFacts } from "../facts.ts";
import { type OneShotNeeds, oneShotChat } from "../one-shot.ts";
import { suggestPrompt } from "./messages.ts";

const DOCUMENTS_NAMED = 20;

/** `text` is what stands in the box now, `title` the name of a schedule. */
type Box = { kind: ProjectTextKind; text: string; title?: string };

export async function suggestText(needs: OneShotNeeds, project: ProjectRow, { kind, text, title }: Box) {
  const db = needs.core.store.db();
  const { memory, instructions } = readProjectSpace(db, project.id);
  const names = listDocuments(db, project.id)
    .slice(0, DOCUMENTS_NAMED)
    .map(({ name }) => name);
  const context = [
    ...projectItem(project, [
      { id: "project.info", text: `Dự án "${project.name}", cấp ${LEVEL_LABELS[project.level]}.` },
      ...(names.length > 0 ? [{ id: "project.documents", text: `Tài liệu nguồn: ${names.join("; ")}.` }] : []),
    ]),
    // The box's own stored text is left out: the draft has taken its place.
    ...(kind === "memory" ? [] : memoryItem(project.id, memory.text)),
    ...(kind === "instructions" ? [] : instructionsItem(project.id, instructions)),
    ...itemOf("ban_nhap", "Bản nháp của thầy cô", textToFacts("ban_nhap", text)),
  ];
  const answer = await oneShotChat(needs, { message: suggestPrompt(kind, !isBlank(text), title), context });
  if (answer.ok) return clip(answer.text, kind === "memory" ? MEMORY_MAX : INSTRUCTIONS_MAX);
  recordDiag(needs.core, { area: "chat", step: "suggest", code: answer.code });
  throw new CodedError(answer.code);
}
