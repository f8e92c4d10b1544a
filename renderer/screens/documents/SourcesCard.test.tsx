// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { RetrievalResult } from "#core/documents/retrieval.ts";
import type { PassageRow } from "#core/documents/retrieval-commands.ts";
import type { BlockView, DocumentRow, SectionView } from "#core/documents/view.ts";
import { WithAssistant } from "../../testing/assistant.tsx";
import { installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeProject } from "../../testing/fake-projects.ts";
import { sourceTexts } from "../../texts/source-texts.ts";
import { SourcesCard } from "./SourcesCard.tsx";
import { SourceViewer } from "./viewer/SourceViewer.tsx";

afterEach(cleanup);

const project = fakeProject(1, { status: "active" });
/**
 * Also the stem of the ids below: sections add `:s1`, blocks `:p11:b1`, the passage `:c1`.
 */
const id = "0a1b2c3d-0000-4000-8000-00000000000f";
/**
 * The counts agree with each other: 12 pages, all read as text, and the three blocks made below.
 */
const document: DocumentRow = {
  ...{ id, projectId: project.id, name: "quy chế.pdf", kind: "pdf", bytes: 1, sha256: "0".repeat(64), status: "ok" },
  ...{ pageCount: 12, pagesRead: 12, routes: { text_ok: 12, converted: 0, mixed: 0, needs_ocr: 0 }, blockCount: 3 },
  ...{ pagesUnread: 0, pagesPrepared: 0, pagesPrepRefused: 0, pagesPrepFailed: 0, objectsUnread: 0, readError: null },
  pagesWithoutText: 0,
  ...{ genre: "regulation", genreSource: "detected", createdAt: project.createdAt, updatedAt: project.createdAt },
};
/**
 * The level follows from the parent: 1 without one, 2 with one. Both sections claim pages 11 to
 * 12, whatever page their own blocks are on.
 */
const section = (number: number, numbering: string, parentId: string | null): SectionView => ({
  ...{ id: `${id}:s${number}`, numbering, title: "", level: parentId ? 2 : 1, parentId, firstPage: 11, lastPage: 12 },
});
/**
 * There is one block to a page, so the page number is enough to make its id unique.
 */
const block = (pageNo: number, text: string, sectionId: string | null): BlockView => ({
  ...{
    id: `${id}:p${pageNo}:b1`,
    pageNo,
    text,
    sectionId,
    type: "paragraph",
    level: null,
    cells: null,
    sectionPath: "",
  },
  ...{ source: "pdf_text", continuesFrom: null, continuesTo: null, docxPath: null },
  ...{ bbox: { x: 0, y: 0, w: 1, h: 0.1 }, bboxQuality: "exact" },
});
const article = section(1, "Điều 1", null);
const clause = section(2, "Khoản 1", article.id);
/**
 * The first block belongs to no section: it is the text before the first heading. The other two
 * lie on pages 11 and 12, one in the article and one in its clause.
 */
const blocks = [block(1, "Lời mở", null), block(11, "Phạm vi", article.id), block(12, "Mọi học sinh", clause.id)];
/**
 * Covers the blocks from the second on, so it takes in the clause's block along with the
 * article's.
 */
const passage: PassageRow = {
  ...{ id: `${id}:c1`, sectionId: article.id, order: 1, unit: "article", label: "Điều 1", path: "Điều 1", chars: 20 },
  ...{ blockIds: blocks.slice(1).map((each) => each.id), rows: null, firstPage: 11, lastPage: 12, excluded: false },
};
/**
 * Serves as both sides of a search result, the ranked one and the one to send.
 */
const NOTHING: RetrievalResult = { header: [], passages: [], usedChars: 0, droppedCandidates: 0, excludedSkipped: 0 };

function installDocument() {
  // Belongs to one call, so a test does not inherit the mark set by another.
  let marked = false;
  return installFakeBridge({
    listDocuments: () => ({ rows: [document] }),
    getDocument: () => ({
      document,
      aiOff: false,
      pages: [],
      sections: [article, clause],
      blocks,
      unresolved: [],
      report: null,
    }),
    // Once marked, `exclusions` names just the article, where the mark was set, while the locked
    // lists name all that it covers: both sections and both blocks of the passage.
    getDocumentPassages: () => ({
      ...{ documentId: id, genre: "regulation", genreSource: "detected", passages: [passage], g10: null },
      exclusions: marked ? [article.id] : [],
      lockedSections: marked ? [article.id, clause.id] : [],
      lockedBlocks: marked ? passage.blockIds : [],
    }),
    // Does not look at which section was meant: any switch marks the article.
    setNotForAi({ excluded }) {
      marked = excluded;
      return { changed: true };
    },
    getPageImage: ({ pageNo }) => ({
      image: { pageNo, width: 100, height: 140, dataUrl: "data:image/jpeg;base64,AA==" },
    }),
  });
}

/**
 * Waits until the element is there, and fails if two share the role and the name.
 */
const click = async (role: string, name: string) => fireEvent.click(await screen.findByRole(role, { name }));

test("the card says that a file is there already, and that a genre must wait for the reading", async () => {
  const bridge = installDocument();
  // Handlers can be exchanged after the bridge is installed. This one answers with success, and
  // the next one refuses.
  bridge.handlers.importDocument = () => ({ outcome: "duplicate", documentId: id });
  bridge.handlers.setDocumentGenre = () => Promise.reject(refusal("JOB_RUNNING"));
  render(<SourcesCard project={project} />, { wrapper: WithAssistant });
  await click("button", "Nạp tài liệu");
  await screen.findByText(sourceTexts.duplicate);
  fireEvent.change(screen.getByLabelText("Loại tài liệu của quy chế.pdf"), { target: { value: "exam" } });
  await screen.findByText(sourceTexts.stillReading);
  // The card shows one notice at a time, so the refusal must have taken the place of the earlier
  // message.
  expect(screen.queryByText(sourceTexts.duplicate)).toBeNull();
});

test("changes of documents during a search make it run once more, with the question that was submitted", async () => {
  const bridge = installDocument();
  // Holds the first search open, so that the changes below fall into its running time. Once it is
  // resolved, the second search is answered at once.
  const first = Promise.withResolvers<void>();
  bridge.handlers.tryRetrieve = () => first.promise.then(() => ({ ranked: NOTHING, send: NOTHING }));
  render(<SourcesCard project={project} />, { wrapper: WithAssistant });
  const field = await screen.findByLabelText(sourceTexts.tryLabel);
  // The blank question must not reach the command: the list expected at the end has no entry for
  // it.
  for (const value of ["  ", "học phí"]) {
    fireEvent.change(field, { target: { value } });
    fireEvent.submit(field);
  }
  // Typed but not submitted, so the repeated search must not pick it up.
  fireEvent.change(field, { target: { value: "khác" } });
  // Three changes ask for one more search, not three: two calls in all.
  for (const _ of [1, 2, 3]) act(() => bridge.emit("documents"));
  await act(async () => first.resolve());
  await screen.findByText(sourceTexts.tryEmpty);
  expect(bridge.inputsOf("tryRetrieve").map(({ query }) => query)).toEqual(["học phí", "học phí"]);
});

test("the viewer starts on the text before the first heading; a clause opens its article, on its own page", async () => {
  installDocument();
  render(<SourceViewer documentId={id} onClose={() => {}} />);
  const content = await screen.findByRole("region", { name: "Nội dung" });
  // Looks only inside the content region, as the same words could stand elsewhere in the viewer.
  // `queryByText` gives null for what is absent, which becomes false.
  expect([within(content).queryByText("Lời mở"), within(content).queryByText("Phạm vi")].map(Boolean)).toEqual([
    true,
    false,
  ]);
  // No page has been chosen yet, so a sentence stands where its image would be.
  await click("button", "Đoạn");
  await screen.findByText(sourceTexts.openForPage);
  // The clause's `firstPage` is 11 but its block is on page 12, so an image of page 12 shows that
  // the block decided.
  await click("button", "Khoản 1");
  await screen.findByRole("img", { name: "Ảnh trang 12", description: "Khối tô đậm trên trang: Mọi học sinh" });
  await click("button", "Trang 11");
  await screen.findByRole("img", { name: "Ảnh trang 11" });
});

test("a citation opens its whole block on its page; what a marked article covers cannot be switched by itself", async () => {
  const { handlers } = installDocument();
  // Taken out before the handler is replaced, since the new one calls it; looked up later, it
  // would find itself.
  const { getDocument } = handlers;
  // Thirty times 13 characters, less the last space: 389. `getByText` compares the whole string,
  // so a shortened block would not be found.
  const text = "Mọi học sinh ".repeat(30).trim();
  // `with` makes a copy, and the blocks shared by the other tests keep their text.
  handlers.getDocument = async (input) => ({
    ...(await getDocument!(input)),
    blocks: blocks.with(2, { ...blocks[2]!, text }),
  });
  render(<SourceViewer documentId={id} initialTab="passages" focusBlock={blocks[2]!.id} onClose={() => {}} />);
  await screen.findByRole("img", { name: "Ảnh trang 12" });
  expect(screen.getByText(text)).toBeDefined();
  await click("switch", "Không gửi cho AI: Điều 1");
  // The mark shows only after the command has answered and the passages were fetched again, hence
  // the polling.
  await expect.poll(() => screen.getAllByText("Theo mục")).toHaveLength(2);
  const switches = screen.getAllByRole<HTMLButtonElement>("switch", { checked: true });
  // All four are on, but only the first can be turned off again; the other three are held by the
  // article's mark.
  expect(switches.map(({ disabled }) => disabled)).toEqual([false, true, true, true]);
});
