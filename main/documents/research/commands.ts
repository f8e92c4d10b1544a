/** The commands that keep answers of the assistant as reports of a project. */
import { AssistantBlock } from "#core/assistant/blocks.ts";
import { RESEARCH_TITLE_MAX } from "#core/assistant/research.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { findMessage, listMessages, type MessageRecord } from "#data/assistant/messages.ts";
import {
  findReportOfMessage,
  findResearchReport,
  insertResearchReport,
  listProjectResearch,
  type ResearchReportRecord,
  removeResearchReport,
  renameResearchReport,
} from "#data/assistant/research-reports.ts";
import { findProjectOrThrow } from "#data/projects/records.ts";
import type { AppCore } from "../../host/app-core.ts";
import { wrapCommands } from "../../host/command-host.ts";
import { findActiveProject } from "../reading/import.ts";
import type { DocumentsService } from "../reading/service.ts";
import type { RetrievalService } from "../retrieval/service.ts";
import { buildResearchReport, citationSourceLookup } from "./build.ts";
import { withWordFile } from "./word-file.ts";

export type ResearchNeeds = {
  core: AppCore;
  documents: Pick<DocumentsService, "importFile">;
  retrieval: Pick<RetrievalService, "lockedBlocks">;
};

const researchReportView = ({ sourceMessageId: _, ...report }: ResearchReportRecord) => report;

export function researchCommands({ core, documents, retrieval }: ResearchNeeds) {
  const db = () => core.store.db();

  /** The answer that a report was saved from tells of it. */
  function tellOfReports() {
    core.emit("projects");
    core.emit("conversation");
  }

  function storedReport(id: string) {
    const report = findResearchReport(db(), id);
    if (!report) throw new CodedError("NOT_FOUND");
    return report;
  }

  const questionBefore = (answer: MessageRecord) =>
    listMessages(db(), answer.conversationId)
      .findLast(({ role, seq }) => role === "user" && seq < answer.seq)
      ?.text.trim();

  return wrapCommands({
    saveResearch({ messageId, projectId }) {
      findActiveProject(db(), projectId);
      const answer = findMessage(db(), messageId);
      if (!answer) throw new CodedError("CONVERSATION_NOT_FOUND");
      // A screen that is opened meanwhile offers it again.
      const saved = findReportOfMessage(db(), messageId);
      if (saved?.projectId === projectId) return { researchId: saved.id };
      const blocks = answer.blocks.flatMap((block) => AssistantBlock.safeParse(block).data ?? []);
      const body = buildResearchReport(blocks, citationSourceLookup(db()));
      if (!body) throw new CodedError("INVALID_INPUT");
      const title = truncateText(questionBefore(answer) || body.tieuDe, RESEARCH_TITLE_MAX);
      const { id } = insertResearchReport(
        db(),
        {
          projectId,
          title,
          report: { ...body, tieuDe: title },
          kieu: answer.kieu ?? undefined,
          sourceMessageId: messageId,
        },
        core.clock(),
      );
      tellOfReports();
      return { researchId: id };
    },
    listResearch({ projectId }) {
      findProjectOrThrow(db(), projectId);
      const reports = listProjectResearch(db(), projectId);
      return {
        rows: reports.map(({ id, title, kieu, report, updatedAt }) => ({
          id,
          title,
          kieu,
          sections: report.muc.length,
          updatedAt,
        })),
      };
    },
    getResearch: ({ id }) => researchReportView(storedReport(id)),
    renameResearch({ id, title }) {
      const renamed = renameResearchReport(db(), storedReport(id).id, title, core.clock());
      core.emit("projects");
      return researchReportView(renamed);
    },
    deleteResearch({ id }) {
      const deleted = removeResearchReport(db(), id);
      if (deleted) tellOfReports();
      return { deleted };
    },
    async researchToDocument({ id }) {
      const { projectId, title, report } = storedReport(id);
      // The new document has no marks, and goes to the AI for its summary at once. The report's own words stay.
      const locked = retrieval.lockedBlocks(
        projectId,
        report.nguon.map(({ ma }) => ma),
      );
      const nguon = report.nguon.map((source) => (locked.has(source.ma) ? { ...source, trich: "" } : source));
      const { documentId } = await withWordFile({ title, report: { ...report, nguon } }, (path) =>
        documents.importFile(projectId, path),
      );
      return { documentId };
    },
  });
}
