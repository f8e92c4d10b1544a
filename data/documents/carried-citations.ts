/** Answers and reports name blocks by their ids. When a document is read again, those ids follow the text that they meant. */
import type { DatabaseSync } from "node:sqlite";
import { z } from "zod";
import type { MessageBlock } from "#core/assistant/conversation.ts";
import { joinProse, textBlocks } from "#core/assistant/merge.ts";
import { ResearchReportBody } from "#core/assistant/research.ts";
import { CITATION_MARKERS, citationMarker } from "#core/documents/citation-markers.ts";
import { integer, sql, text } from "../base/database.ts";
import { readJson } from "../base/json-column.ts";
import type { CarriedBlockIds } from "./carried-exclusions.ts";

const BlockIds = z.array(z.string());

export function carryCitations(db: DatabaseSync, documentId: string, { seen, cited }: CarriedBlockIds) {
  const recited = (words: string) => words.replace(CITATION_MARKERS, (_, id) => citationMarker(cited(id)));
  /** A marker may lie across the end of a full block, and may grow by a digit: the prose is cut anew. */
  const recitedBlocks = (blocks: MessageBlock[]) =>
    joinProse(blocks).flatMap<MessageBlock>((block) =>
      block.kind === "text" ? textBlocks(recited(block.text)) : block,
    );

  const answers = sql(
    db,
    `SELECT id, text, blocks_json, sent_blocks_json FROM conversation_message
     WHERE role = 'assistant' AND (instr(sent_blocks_json, ?1) OR instr(text, ?1))`,
  ).all(documentId);
  for (const row of answers) {
    const sent = readJson(BlockIds, row.sent_blocks_json, null);
    sql(db, "UPDATE conversation_message SET text = ?, blocks_json = ?, sent_blocks_json = ? WHERE id = ?").run(
      recited(text(row.text)),
      JSON.stringify(recitedBlocks(JSON.parse(text(row.blocks_json)))),
      sent && JSON.stringify(seen(sent)),
      integer(row.id),
    );
  }

  for (const row of sql(db, "SELECT id, report_json FROM research_report WHERE instr(report_json, ?)").all(
    documentId,
  )) {
    const report = ResearchReportBody.parse(JSON.parse(text(row.report_json)));
    const nguon = report.nguon.map((source) => ({ ...source, ma: cited(source.ma) }));
    sql(db, "UPDATE research_report SET report_json = ? WHERE id = ?").run(
      JSON.stringify({ ...report, nguon }),
      text(row.id),
    );
  }
}
