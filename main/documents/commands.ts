/** The commands that import, list and open source documents, and draw their pages. */
import type { Level } from "#core/base/vocabularies.ts";
import { wrapCommands } from "../host/command-host.ts";
import type { PageImages } from "./page-images.ts";
import { projectNameFromFile } from "./reading/import.ts";
import type { DocumentsService } from "./reading/service.ts";

interface DocumentNeeds {
  documents: DocumentsService;
  /** Answers the new project's id. */
  createProject(level: Level, name: string): string;
}

export const documentCommands = ({ documents, createProject }: DocumentNeeds) =>
  wrapCommands({
    importDocument: ({ projectId }) => documents.importDocument(projectId),
    importDocumentNewProject: async ({ level }) => {
      // The file is picked before any project exists, so a cancelled dialog leaves no empty
      // project behind.
      const path = await documents.pickFile();
      if (path === null) return { outcome: "cancelled", projectId: null, documentId: null };
      // The project is made first because the import needs its id. It is not taken back when
      // `importFile` refuses the file, so an empty project can remain.
      const projectId = createProject(level, projectNameFromFile(path));
      return { projectId, ...(await documents.importFile(projectId, path)) };
    },
    readDocumentAgain: ({ documentId }) => {
      // Nothing is awaited here and the answer is empty; how the reading went shows later in the
      // document's row.
      documents.readAgain(documentId);
      return {};
    },
    listDocuments: ({ projectId }) => ({ rows: documents.list(projectId) }),
    getDocument: ({ documentId }) => documents.view(documentId),
  });

export const pageImageCommands = ({ pageImages }: { pageImages: PageImages }) =>
  wrapCommands({
    // `image` is null for a page that cannot be drawn, which the viewer gets as a normal answer
    // and not as an error.
    getPageImage: async ({ documentId, pageNo }) => ({ image: await pageImages.image(documentId, pageNo) }),
  });
