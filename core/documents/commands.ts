/** The commands by which the interface has the main process import, list and open source documents. */
import { z } from "zod";
import { type CommandEntry, EmptyRecord } from "../base/command.ts";
import { Uuid } from "../base/values.ts";
import { Level } from "../base/vocabularies.ts";
import { DocumentRow, DocumentView } from "./view.ts";

/** "cancelled": the teacher closed the file dialog. "duplicate": the project holds the same file already. */
export const IMPORT_OUTCOMES = ["cancelled", "imported", "duplicate"] as const;
export const ImportOutcome = z.enum(IMPORT_OUTCOMES);
export type ImportOutcome = z.infer<typeof ImportOutcome>;

export const DOCUMENT_COMMANDS = {
  /** Opens the file dialog. The document is the new one or the one that was there. */
  importDocument: {
    input: z.strictObject({ projectId: Uuid }),
    output: z.strictObject({ outcome: ImportOutcome, documentId: Uuid.nullable() }),
  },
  /** Creates a project named after the file, once one is chosen. */
  importDocumentNewProject: {
    input: z.strictObject({ level: Level }),
    output: z.strictObject({ outcome: ImportOutcome, projectId: Uuid.nullable(), documentId: Uuid.nullable() }),
  },
  /** For one that was given up with "READING_CRASHED". */
  readDocumentAgain: { input: z.strictObject({ documentId: Uuid }), output: EmptyRecord },
  /** Newest first. */
  listDocuments: {
    input: z.strictObject({ projectId: Uuid }),
    output: z.strictObject({ rows: z.array(DocumentRow) }),
  },
  getDocument: { input: z.strictObject({ documentId: Uuid }), output: DocumentView },
} satisfies Record<string, CommandEntry>;
