/**
 * Joins the work on source documents. A stored reading is cut into chunks and sends its document on to page
 * preparation, and prepared pages send it back to be read again; the round ends when nothing is new.
 */
import type { Level } from "#core/base/vocabularies.ts";
import { insertProject } from "#data/projects/records.ts";
import { type AppCore, auditActor } from "../host/app-core.ts";
import { recordDiag } from "../host/diagnostics.ts";
import { documentCommands, pageImageCommands } from "./commands.ts";
import { PageWindowClient } from "./engine/page-window-client.ts";
import { pageWindowAssets, resolveDocumentResources } from "./engine/resources.ts";
import { type SpawnWorker, spawnDocumentWorker, WorkerPool } from "./engine/worker-pool.ts";
import { PagePreparation } from "./ocr/preparation.ts";
import { PageImages } from "./page-images.ts";
import { DocumentsService } from "./reading/service.ts";
import type { Retrieval } from "./retrieval/compose.ts";

/** Text recognition keeps a core busy for minutes; it leaves the first seconds of a start to the teacher. */
const OCR_START_DELAY_MS = 10_000;

interface DocumentNeeds {
  core: AppCore;
  retrieval: Retrieval;
  documentWorker?: SpawnWorker;
  /** Hears of each reading that was stored and cut. */
  onRead?(documentId: string): void;
}

export function composeDocuments({ core, retrieval, documentWorker, onRead }: DocumentNeeds) {
  const resources = () => resolveDocumentResources(core);
  const reader = WorkerPool({ spawn: documentWorker ?? ((heapMb) => spawnDocumentWorker(resources(), heapMb)) });
  const renderer = PageWindowClient({
    open: () => core.shell.openPageWindow(),
    assets: () => pageWindowAssets(resources()),
  });
  const preparation = PagePreparation({ core, renderer, reader, onPrepared: (id) => documents.applyOcr(id) });
  const documents: DocumentsService = DocumentsService({
    core,
    reader,
    async onRead(documentId) {
      await (await retrieval.service()).cut(documentId);
      preparation.enqueue(documentId);
      onRead?.(documentId);
    },
  });
  let ocrSweep: NodeJS.Timeout | undefined;

  function createProject(level: Level, name: string) {
    const { id } = insertProject(core.store.db(), { level, name }, auditActor(core, level));
    core.emit("projects");
    return id;
  }

  /** What the store cannot list now stays in it, and is taken up at the next start. */
  function takeUp(step: "resume" | "sweepOcr") {
    try {
      documents[step]();
    } catch (error) {
      recordDiag(core, { area: "documents", step, error });
    }
  }

  function resume(delayMs: number) {
    takeUp("resume");
    retrieval.sweep();
    preparation.resume({ delayMs });
    clearTimeout(ocrSweep);
    ocrSweep = setTimeout(takeUp, delayMs, "sweepOcr").unref();
  }

  async function stopAll() {
    clearTimeout(ocrSweep);
    await documents.stopAll();
    await retrieval.stopAll();
    await preparation.stopAll();
  }

  return {
    documents,
    preparation,
    commands: [
      documentCommands({ documents, createProject }),
      pageImageCommands({ pageImages: PageImages({ core, renderer }) }),
    ],
    start: () => resume(OCR_START_DELAY_MS),
    beforeSignOut: stopAll,
    async stop() {
      await stopAll();
      renderer.close();
      await reader.close();
    },
    /** Before a project is deleted; `resumeWork` undoes it when the deletion fails. */
    async stopProject(projectId: string) {
      await documents.stopProject(projectId);
      await retrieval.stopProject(projectId);
      await preparation.stopProject(projectId);
    },
    resumeWork: () => resume(0),
  };
}
