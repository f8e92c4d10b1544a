import { readdirSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { saveDocumentReading } from "#data/documents/readings.ts";
import { removeProject } from "#data/project-removal.ts";
import { insertProject, queryProjects } from "#data/projects/records.ts";
import { testBlock, testPage, testReading, testSection } from "#data/testing/documents.ts";
import { testFolder } from "#data/testing/store.ts";
import type { ReadInput } from "#worker/messages.ts";
import { auditActor } from "../host/app-core.ts";
import { AppPaths } from "../host/app-paths.ts";
import { dispatchCommand, mergeHandlerTables } from "../host/command-host.ts";
import type { ShellServices } from "../host/shell-services.ts";
import { testCore } from "../testing/core.ts";
import { type ScriptedThread, scriptedWorkers } from "../testing/document-worker.ts";
import { pageWindowError } from "../windows/page-window.ts";
import { composeDocuments } from "./compose.ts";
import { composeRetrieval } from "./retrieval/compose.ts";

// `void` matters: vitest calls a function returned from `beforeEach` as a cleanup, and a spy is a
// function.
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));

const PAGES = [1, 2, 3, 4, 5, 6];
/**
 * Of these two words only "chữ" turns up as a block in the tests below; "mờ", with 20 where the
 * other has 90, does not. A recognised page therefore adds exactly one block.
 */
const TSV = "5\t1\t1\t1\t1\t1\t0\t0\t1\t1\t90\tchữ\n5\t1\t1\t1\t2\t1\t0\t0\t1\t1\t20\tmờ";

/** Answers a read as the worker does for six pages, of which those in `scans` have text only when it is handed in. */
const readingWith =
  (scans: number[]) =>
  ({ documentId, ocr = [] }: ReadInput, { say }: ScriptedThread) => {
    const pages = PAGES.map((pageNo) => {
      const lines = ocr.find((page) => page.pageNo === pageNo)?.lines;
      // A page in `scans` has three states: without an entry in `ocr` it is pending, with an entry
      // that has no lines it is `ok_flagged`, and with lines it counts as read. An empty list is
      // truthy, which is what tells the first two apart below.
      const isRead = !scans.includes(pageNo) || lines?.length;
      return testPage({ pageNo, ...(!isRead && { route: "needs_ocr", status: lines ? "ok_flagged" : "pending" }) });
    });
    const blocks = ocr.flatMap(({ pageNo, lines }) =>
      lines.map(({ text }, at) => testBlock(documentId, pageNo, at + 1, { source: "ocr", text })),
    );
    say({ type: "result", value: testReading({ pages, blocks }) });
  };

/** One start of the application on a data folder. `failing` names the error with which a page fails; 0 is the check page. */
function start(
  options: {
    folder?: string;
    read?: ReturnType<typeof readingWith>;
    failing?: Record<number, string>;
    appVersion?: string;
  } = {},
) {
  const { folder = testFolder(), read = readingWith([]), failing = {}, appVersion = "1.0.0" } = options;
  const [reads, drawn]: [ReadInput[], number[]] = [[], []];
  const { spawn } = scriptedWorkers((request, thread) => {
    // `push` answers the new length, so the index one below it is the input just recorded. A read
    // is thus noted even when the script never answers it.
    if (request.op === "read") return read(reads[reads.push(request.input) - 1]!, thread);
    thread.say({
      type: "result",
      value: request.op === "inspect" ? { kind: "pdf", ext: "pdf", pages: 6, tree: null } : TSV,
    });
  });
  const showOpenDialog = vi.fn<ShellServices["showOpenDialog"]>();
  const openPageWindow: ShellServices["openPageWindow"] = () => ({
    async call(method, [key, page]) {
      if (method !== "renderPdf") return undefined;
      const pageNo = key === "lessora-check-page" ? 0 : (page as number);
      // Noted before the failure is thrown, so `drawn` lists attempts and not successes.
      drawn.push(pageNo);
      if (failing[pageNo]) throw pageWindowError(`${failing[pageNo]}: no`);
      return { width: 1, height: 1, gray: Uint8Array.of(0), jpeg: Uint8Array.of(0) };
    },
    alive: () => true,
    close() {},
  });
  const core = testCore({ paths: AppPaths(folder), appVersion, shell: { showOpenDialog, openPageWindow } as never });
  const sources = composeDocuments({ core, retrieval: composeRetrieval({ core }), documentWorker: spawn });
  // An application that `restart` has ended is stopped a second time here, with its store already
  // closed, so `stop` has to bear both.
  onTestFinished(sources.stop);
  const db = core.store.db();
  // A later start on the same folder finds the project of the first one again; only a fresh folder
  // gets a new "Toán".
  const { id: projectId } =
    queryProjects(db, { status: "active" }).rows[0] ??
    insertProject(db, { level: "k12", name: "Toán" }, auditActor(core, "k12"));
  // The content defaults to the name, so files with different names are different documents. Pass
  // the same `content` twice to get a duplicate.
  const file = (name: string, content = name) => {
    writeFileSync(join(folder, name), content);
    return join(folder, name);
  };
  const handlers = mergeHandlerTables(sources.commands);
  return {
    ...{ folder, core, db, sources, projectId, reads, drawn, showOpenDialog, file, handlers },
    add: (name = "sgk.pdf", content?: string) => sources.documents.importFile(projectId, file(name, content)),
    /** The newest document, once reading and preparation have stopped handing it to each other. */
    async settled() {
      // Reading can find pages without text, preparation recognises them, and their text then
      // calls for another read. One wait for each would return in the middle of that exchange,
      // hence the rounds.
      for (let round = 0; round < 3; round++) await sources.documents.idle().then(sources.preparation.idle);
      return sources.documents.list(projectId)[0]!;
    },
  };
}
type App = ReturnType<typeof start>;

/**
 * Options are not inherited: `read`, `failing` and `appVersion` fall back to their defaults unless
 * they are passed again. Unlike `start`, this also calls `resumeWork`, so a test that needs it in
 * its first start calls it itself.
 */
async function restart(app: App, options: Parameters<typeof start>[0]) {
  await app.sources.stop();
  app.core.store.close();
  const next = start({ folder: app.folder, ...options });
  next.sources.resumeWork();
  return next;
}

const storedFiles = ({ core }: App) =>
  readdirSync(core.paths.storeDir, { recursive: true, encoding: "utf8" }).filter((name) => /\.(pdf|json)$/.test(name));

test("a document during whose reading the application died twice is read again only when the teacher asks", async () => {
  // Never answers, so the reading is still open whenever the application ends.
  const read = () => {};
  let app = start({ read });
  const { documentId } = await app.add();
  // The first round ends the first start and the second round the second, each during a read. The
  // third start could read normally, yet its `reads` stay empty until the command asks.
  for (const next of [{ read }, {}]) {
    await vi.waitFor(() => expect(app.reads).toHaveLength(1));
    // Nothing of the end reaches the store, as after a kill.
    app.core.store.close();
    app = await restart(app, next);
  }
  expect(await app.settled()).toMatchObject({ status: "reading", readError: "READING_CRASHED" });
  expect(app.reads).toEqual([]);
  await dispatchCommand(app.handlers, "readDocumentAgain", { documentId });
  expect(await app.settled()).toMatchObject({ status: "read_not_mapped", readError: null });
});

test("a file is imported once, even when it is added twice at the same time", async () => {
  const app = start();
  const [first, second] = await Promise.all([app.add("a.pdf", "x"), app.add("b.pdf", "x")]);
  // Which of the two imports wins is not fixed, so the outcomes are sorted; both must answer the
  // same document id.
  expect([[first.outcome, second.outcome].sort(), first.documentId]).toEqual([
    ["duplicate", "imported"],
    second.documentId,
  ]);
  expect(await app.settled()).toMatchObject({ status: "read_not_mapped", pagesRead: 6, readError: null });
  expect(app.reads).toMatchObject([{ tree: null }]);
});

test("a chosen file makes a project, which stays when the file is refused", async () => {
  const app = start();
  const pick = (path: string | null, level: string) => {
    app.showOpenDialog.mockResolvedValue(path);
    return dispatchCommand(app.handlers, "importDocumentNewProject", { level });
  };
  const large = app.file("Đại số.pdf");
  // Lengthens the file to one byte above 12 MiB without writing that much. The level "k12" refuses
  // it, while "course" takes it.
  truncateSync(large, 12 * 2 ** 20 + 1);
  expect(await pick(null, "k12")).toMatchObject({ data: { outcome: "cancelled", projectId: null } });
  expect(await pick(large, "k12")).toEqual({ ok: false, code: "DOCUMENT_TOO_LARGE", params: { count: 12 } });
  expect(await pick(large, "course")).toMatchObject({ data: { outcome: "imported" } });
  expect(await pick(`${large}.gone`, "k12")).toEqual({ ok: false, code: "DOCUMENT_UNREADABLE" });
  const names = queryProjects(app.db, { status: "active" }).rows.map(({ name }) => name);
  // "Toán" comes from `start`. The refused and the accepted import each made a "Đại số", the
  // missing "Đại số.pdf.gone" lost only its last extension, and the cancelled dialog made nothing.
  expect(names.sort()).toEqual(["Toán", "Đại số", "Đại số", "Đại số.pdf"]);
});

test.each([
  [[2, 3, 5], { readError: null, pagesRead: 6 }],
  [[2, 3, 5, 6], { readError: "DOCUMENT_UNREADABLE", status: "partial", pagesUnread: 6 }],
])("a worker that dies on the pages %j", async (deadly, row) => {
  const app = start({
    failing: { 1: "FileUnreadable" },
    read(input, thread) {
      const page = deadly.find((pageNo) => !input.skip?.includes(pageNo));
      if (!page) return readingWith([])(input, thread);
      // The worker names the page before it dies, and that page joins `skip` in the next read.
      thread.say({ type: "start", page });
      thread.die();
    },
  });
  await app.add();
  expect(await app.settled()).toMatchObject(row);
  // Both rows take four reads. With 2, 3 and 5 deadly, the fourth gets through; with 6 deadly too,
  // the fourth dies as well and no fifth follows, which leaves all six pages unread.
  expect(app.reads.map(({ skip }) => skip)).toEqual([[], [2], [2, 3], [2, 3, 5]]);
});

test.each([
  ["breaks the schema", () => ({ pages: "none" })],
  ["breaks a constraint", (id: string) => testReading({ blocks: [testBlock(id, 1, 1), testBlock(id, 1, 1)] })],
])("a reading that %s leaves a placeholder", async (_, reading) => {
  const app = start({
    failing: { 1: "FileUnreadable" },
    read: ({ documentId }, { say }) => say({ type: "result", value: reading(documentId) }),
  });
  await app.add();
  // The broken reading supplies no usable pages, so the count of 6 rests on what `inspect`
  // answered.
  expect(await app.settled()).toMatchObject({ status: "partial", readError: "INTERNAL_ERROR", pagesPrepFailed: 6 });
});

test("a read that the end of the application cut off shows its progress, and is done at the next start", async () => {
  // Reports progress up to 6 of 6 but never a result. The row then stays at 5 pages with the
  // status "reading", and `settled` cannot be used before the restart because this read does not
  // end.
  const app = start({ read: (_, { say }) => PAGES.map((done) => say({ type: "progress", done, total: 6 })) });
  await app.add();
  await expect
    .poll(() => app.sources.documents.list(app.projectId))
    .toMatchObject([{ status: "reading", pagesRead: 5 }]);
  expect(await (await restart(app, {})).settled()).toMatchObject({ status: "read_not_mapped" });
});

test("reading goes on after a sign-out", async () => {
  const app = start({ read: readingWith([2]) });
  await app.sources.beforeSignOut();
  await app.add();
  expect(await app.settled()).toMatchObject({ pagesRead: 6, blockCount: 1 });
});

test("a project that is deleted in the middle leaves nothing behind, and holds nobody up", async () => {
  // Only a file of one byte is ever answered. "hangs.pdf" holds its own name and so blocks its
  // read, while "other.pdf" with the content "1" can finish.
  const app = start({ read: (input, thread) => input.bytes.length === 1 && readingWith([])(input, thread) });
  const other = insertProject(app.db, { level: "k12", name: "Văn" }, auditActor(app.core, "k12"));
  await app.add("hangs.pdf");
  await app.sources.documents.importFile(other.id, app.file("other.pdf", "1"));
  const importing = app.add("waits.pdf");
  await app.sources.stopProject(app.projectId);
  // Nothing is awaited between this call and the removal, so the import is under way when its
  // project disappears. It must fail with a clear code, whereas the one begun before `stopProject`
  // still reports "imported".
  const late = app.add("late.pdf");
  removeProject(app.db, app.projectId, auditActor(app.core, "k12"));
  expect(await importing).toMatchObject({ outcome: "imported" });
  await expect(late).rejects.toMatchObject({ code: "PROJECT_NOT_FOUND" });
  await app.sources.documents.idle();
  // The one stored file left belongs to the other project, whose document was read to the end
  // despite the hanging read before it.
  expect([app.sources.documents.list(other.id), storedFiles(app).length]).toMatchObject([[{ pagesRead: 6 }], 1]);
});

test("pages that were recognised in an earlier start keep their text", async () => {
  const read = readingWith([2, 4]);
  const first = start({ read, failing: { 4: "Error" } });
  const { documentId } = await first.add();
  // Page 2 got its text and page 4 failed with a plain error, so one page stays unread and is
  // tried again at the next start. By the third start both have text, and even a sweep causes no
  // read.
  expect(await first.settled()).toMatchObject({ pagesUnread: 1, pagesPrepFailed: 1 });
  const second = await restart(first, { read });
  expect(await second.settled()).toMatchObject({ pagesUnread: 0, pagesPrepared: 2 });
  expect(second.sources.documents.view(documentId).blocks).toMatchObject(
    [2, 4].map((pageNo) => ({ pageNo, text: "chữ" })),
  );
  const third = await restart(second, { read });
  third.sources.documents.sweepOcr();
  await third.settled();
  expect(third.reads).toEqual([]);
});

test("a page that was given up waits no longer, and gets its text when an update manages it", async () => {
  const read = readingWith([2]);
  const first = start({ read, failing: { 2: "PageRefused" } });
  first.sources.resumeWork();
  await first.add();
  // A refused page counts as done without text, unlike one that failed with "Error", which stays
  // in `pagesUnread`.
  expect(await first.settled()).toMatchObject({ pagesUnread: 0, pagesWithoutText: 1 });
  const updated = await restart(first, { read, appVersion: "1.1.0" });
  await expect.poll(updated.settled).toMatchObject({ pagesUnread: 0, pagesWithoutText: 0, blockCount: 1 });
});

test("a stored page that waits for nothing is settled at the next start, and only then", async () => {
  const pages = PAGES.map((pageNo) => testPage({ pageNo, route: "mixed", status: "pending" }));
  let app = start();
  const { documentId } = await app.add();
  await app.settled();
  // Written straight into the store over the finished reading: the pages are pending, but none is
  // marked as needing recognition. The next start clears this with one read and no drawing, and
  // the start after that reads nothing.
  saveDocumentReading(app.db, documentId, testReading({ pages, status: "partial" }), new Date());
  for (const reads of [1, 0]) {
    app = await restart(app, {});
    app.sources.documents.sweepOcr();
    expect(await app.settled()).toMatchObject({ status: "read_not_mapped", pagesUnread: 0 });
    expect([app.reads.length, app.drawn]).toEqual([reads, []]);
  }
});

test("a page gets one attempt a start and three in all; an update gives it, and a refused one, another", async () => {
  const options = { read: readingWith([1, 2]), failing: { 1: "Error", 2: "PageRefused" } };
  let app = start(options);
  app.sources.resumeWork();
  await app.add();
  const attempts = [];
  // Each version is that of the next start: the first attempts belong to the 1.0.0 of `start`, and
  // the last restart is never looked at.
  for (const appVersion of ["1.0.0", "1.0.0", "1.0.0", "1.1.0", "1.1.0", "1.1.0"]) {
    await app.settled();
    attempts.push(app.drawn.filter(Boolean));
    app = await restart(app, { ...options, appVersion });
  }
  // Page 1 fails in three starts and is left alone in the fourth, while page 2 is refused once and
  // not repeated. The update to 1.1.0 draws each once more, and the sixth start draws neither.
  // Page 0 was filtered out.
  expect(attempts).toEqual([[1, 2], [1], [1], [], [2, 1], []]);
});

test("starts in which the machine cannot recognise at all cost a page none of its attempts", async () => {
  const read = readingWith([1]);
  const broken = { read, failing: { 0: "Error", 1: "Error" } };
  let app = start(broken);
  app.sources.resumeWork();
  await app.add();
  // Together with the first start this makes four broken ones, more than the three attempts a page
  // has. Page 1 still gets its text in the last start, so none of them was charged to it.
  for (const options of [broken, broken, broken, { read }]) {
    await app.settled();
    app = await restart(app, options);
  }
  expect(await app.settled()).toMatchObject({ pagesUnread: 0, blockCount: 1 });
});

// All six pages need recognition. In the second row the refusal of page 4 breaks the run of
// errors, and only 2, 3 and 5 count as failed. The check page, 0, is drawn where page 1 fails at
// once: if it works, the file is to blame and all six pages fail; if it fails too, work stops with
// one page counted.
test.each([
  ["three failures in a row end a document", { 2: "Error", 3: "Error", 4: "Error" }, [1, 2, 3, 4], 3],
  ["a refusal between them does not", { 2: "Error", 3: "Error", 4: "PageRefused", 5: "Error" }, PAGES, 3],
  ["an unreadable file fails whole", { 1: "FileUnreadable" }, [1, 0], 6],
  ["a machine that cannot draw stops", { 0: "Error", 1: "Error" }, [1, 0], 1],
])("%s", async (_, failing, drawn, pagesPrepFailed) => {
  const app = start({ read: readingWith(PAGES), failing });
  await app.add();
  expect(await app.settled()).toMatchObject({ pagesPrepFailed });
  expect(app.drawn).toEqual(drawn);
});

test("a page is drawn once for the viewer, and one that cannot be drawn is no error", async () => {
  const app = start({ failing: { 2: "Error" } });
  const { documentId } = await app.add();
  const images = [];
  for (const pageNo of [1, 1, 2, 7])
    images.push(await dispatchCommand(app.handlers, "getPageImage", { documentId, pageNo }));
  const image = { pageNo: 1, width: 1, height: 1, dataUrl: "data:image/jpeg;base64,AA==" };
  expect(images).toEqual([image, image, null, null].map((image) => ({ ok: true, data: { image } })));
  // The second request for page 1 is answered without drawing. Page 7 lies beyond the six pages
  // and never reaches the window, while page 2 was tried and failed; both give null.
  expect(app.drawn).toEqual([1, 2]);
});

test("the same page of another document is drawn from that document", async () => {
  const app = start();
  for (const name of ["toan.pdf", "van.pdf"]) {
    // The files differ in content because they differ in name; with equal content the second would
    // be a duplicate and share the document id.
    const { documentId } = await app.add(name);
    await dispatchCommand(app.handlers, "getPageImage", { documentId, pageNo: 1 });
  }
  expect(app.drawn).toEqual([1, 1]);
});

test("the viewer is told where each block stands", async () => {
  const app = start({
    read({ documentId: id }, { say }) {
      const [outer, inner, first, second] = [`${id}:s1`, `${id}:s2`, `${id}:p1:b1`, `${id}:p2:b1`];
      const value = testReading({
        pages: PAGES.map((pageNo) => testPage({ pageNo })),
        sections: [
          testSection(id, 1, first, { numbering: "Chương 2" }),
          testSection(id, 2, first, { parentId: outer, title: "a".repeat(41) }),
        ],
        blocks: [
          testBlock(id, 1, 1, { type: "table", sectionId: inner, continuesTo: second }),
          testBlock(id, 2, 1, { type: "table", sectionId: outer, continuesFrom: first }),
        ],
        nodes: [{ id: `${id}:n1`, kind: "table", label: "Bảng 3", props: {}, evidence: [first] }],
        edges: [{ from: second, to: null, kind: "refers_to", target: "Điều 9", evidence: [], resolvedBy: null }],
      });
      say({ type: "result", value });
    },
  });
  const { documentId } = await app.add();
  await app.settled();
  // The title of 41 letters is cut to 39 and an ellipsis. Only the first block is evidence for
  // "Bảng 3", but the second continues that table and takes its label from there. The unresolved
  // reference comes from the second block and shows its section without the table.
  expect(await dispatchCommand(app.handlers, "getDocument", { documentId })).toMatchObject({
    data: {
      blocks: [{ sectionPath: `Chương 2 › ${"a".repeat(39)}… › Bảng 3` }, { sectionPath: "Chương 2 › Bảng 3" }],
      unresolved: [{ target: "Điều 9", sectionPath: "Chương 2" }],
    },
  });
});
