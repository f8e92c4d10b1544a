/** What the assistant adds to the search before a question leaves the machine. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ASSISTANT_SKILL_ID } from "#core/assistant/input.ts";
import { range } from "#core/base/lists.ts";
import { insertProject } from "#data/projects/records.ts";
import { composeAi } from "#main/ai/compose.ts";
import { composeAssistant } from "#main/assistant/compose.ts";
import { composeDocuments } from "#main/documents/compose.ts";
import { composeRetrieval } from "#main/documents/retrieval/compose.ts";
import { StandardsPack } from "#main/exam/standards-pack.ts";
import { auditActor, createAppCore } from "#main/host/app-core.ts";
import { AppPaths } from "#main/host/app-paths.ts";
import { testInputs } from "#main/testing/inputs.ts";
import { startDevBackend } from "../backend/server.ts";
import { law } from "./reading.ts";
import type { RatioRow, Run } from "./row.ts";

/**
 * Times a question from its search to the moment the backend holds the request, against the search
 * alone. `openProject` composes the main process's services around a temporary folder and the
 * development backend, then waits until the documents are read and analysed. Both runs use the one
 * `project` that the setup leaves, so neither works before it.
 */
const DOCUMENTS = 20;
const PAGES = 20;
const QUESTION = "Khoản 2 Điều 3 quy định gì về trách nhiệm của nhà trường?";

/** A project whose documents are read, cut and summarised. */
async function openProject() {
  const folder = mkdtempSync(join(tmpdir(), "lessora-bench-"));
  const backend = await startDevBackend();
  const env = { BACKEND_URL: backend.url };
  const core = createAppCore({ ...testInputs(AppPaths(folder)), env, borrowedAccount: backend.account });
  const retrieval = composeRetrieval({ core });
  const ai = composeAi({ core });
  const standards = StandardsPack({ core });
  const { chat, analysis } = composeAssistant({ core, ...ai, standards, retrieval, signOutState: { running: false } });
  const sources = composeDocuments({ core, retrieval, onRead: analysis.enqueue });
  const { id: projectId } = insertProject(
    core.store.db(),
    { level: "course", name: "Luật" },
    auditActor(core, "course"),
  );
  for (const number of range(DOCUMENTS)) {
    const file = join(folder, `law-${number}.pdf`);
    writeFileSync(file, law(PAGES + number));
    await sources.documents.importFile(projectId, file);
  }
  // Reading a document enqueues its analysis, so the analysis is waited for only once reading has
  // come to rest; the other way round it could be idle before its work arrives.
  await sources.documents.idle().then(analysis.idle);
  // Fetched once here, so that `search` is a plain call and getting the service isn't measured.
  const { preview } = await retrieval.service();

  async function close() {
    // The sources are stopped before the store closes under them, and the folder goes last.
    await sources.stop();
    ai.client.close();
    core.store.close();
    await backend.close();
    rmSync(folder, { recursive: true });
  }
  return { backend, chat, projectId, search: () => preview(projectId, QUESTION), close };
}

let project: Awaited<ReturnType<typeof openProject>>;

/** As the interface sends: it first waits for the passages of the final text. */
const searchAndSend: Run = async (clock) => {
  const { backend, chat, projectId, search } = project;
  // Queued before the send, so that this request meets it. `arrived` settles when the backend
  // calls `until`, which is after it has checked and admitted the call.
  const { arrived, release } = backend.hold(ASSISTANT_SKILL_ID);
  const passages = search().passages.map(({ chunkId, stamp }) => ({ id: chunkId, stamp }));
  if (passages.length === 0) throw new Error("the question finds nothing");
  await chat.send({
    conversationId: null,
    projectId,
    screen: "project",
    text: QUESTION,
    context: [],
    commands: [],
    passages,
  });
  await arrived;
  clock.stop();
  await chat.stopAll();
  // Settles the promise that the backend's handler waits on; without it that handler would stay
  // pending.
  release();
};

export const assistantRequest: RatioRow[] = [
  {
    name: `from a send until the backend has the request, with ${DOCUMENTS} documents, against the retrieval alone`,
    aim: 2,
    ours: searchAndSend,
    // Wrapped in a function, as `project` is still unset when this list is built.
    baseline: () => project.search(),
    async setup() {
      project = await openProject();
    },
    teardown: () => project.close(),
  },
];
