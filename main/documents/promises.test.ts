/** What the teacher is promised about her documents, seen from outside: in what the backend receives and answers. */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { range } from "#core/base/lists.ts";
import type { CommandInput, CommandName, CommandOutput } from "#core/commands.ts";
import { examSetup, matrixOf } from "#core/testing/exam.ts";
import { testFolder } from "#data/testing/store.ts";
import { startDevBackend } from "#dev/backend/server.ts";
import { readDocument } from "#worker/read-document.ts";
import { pdfFile } from "#worker/testing/pdf-files.ts";
import { composeApp } from "../compose-app.ts";
import { AppPaths } from "../host/app-paths.ts";
import { dispatchCommand } from "../host/command-host.ts";
import type { ShellServices } from "../host/shell-services.ts";
import { editOf } from "../testing/artifacts.ts";
import { CHAT, writes } from "../testing/assistant.ts";
import { scriptedWorkers } from "../testing/document-worker.ts";
import { testInputs } from "../testing/inputs.ts";

/**
 * For `vi.waitFor`, which repeats a check every 20 ms until it passes or 30 seconds are over.
 */
const PATIENCE = { timeout: 30_000, interval: 20 };

/** A line that begins with "#" is a heading; "|" parts the cells of a table. */
const page = (...lines: string[]) =>
  lines
    .flatMap((line, row) =>
      line.split("|").map((text, column) => {
        const size = text.startsWith("#") ? 14 : 10;
        // Cells of a line share their height and stand 140 points apart; lines go down by 22. An
        // empty line still takes its place and so leaves a gap between paragraphs. A header and
        // thirty rows reach down to 740 - 660 = 80.
        return `BT /F ${size} Tf ${40 + 140 * column} ${740 - 22 * row} Td «${text.replace("#", "")}» Tj ET`;
      }),
    )
    .join("\n");

const rows = (name: string) =>
  range(30).map(
    (row) => `${name} số ${row + 1}|lớp mười một ban tự nhiên|đã nộp bài đúng hạn|chưa có ghi chú nào khác`,
  );

/** Every animal in it is marked "not for AI" by the teacher. */
const ANIMALS = /khủng long|cá voi|hà mã|tê giác|lạc đà|chim ưng|sư tử|gấu trúc|hải cẩu/i;
/**
 * Page 1 draws only an image and holds no text, so it must be recognised. The animals stand in a
 * question and its choices, a heading, a paragraph, and the header and rows of a table. The last
 * page goes on with that table without a header of its own, and its rows stay open.
 */
const EXAM_PAPER = pdfFile([
  "q 600 0 0 800 0 0 cm /I Do Q",
  page(
    "#Chương 1. Các câu hỏi",
    "#Câu 1. Loài nào sống cùng thời với khủng long?",
    ...["A. Cá voi", "B. Hà mã", "C. Tê giác", "D. Lạc đà"],
    "#Câu 2. Sông nào chảy qua thành phố Huế?",
    ...["A. Sông Hương", "B. Sông Hồng", "C. Sông Đà", "D. Sông Mã"],
    "#Chương 2. Ghi chú về chim ưng",
    "Học sinh không được dùng tài liệu trong 45 phút làm bài.",
    "",
    "Đáp án của câu cuối cùng là con sư tử ở trên đồng cỏ.",
  ),
  page("Họ và tên|Điểm gấu trúc|Bài làm|Nhận xét", ...rows("Hải cẩu")),
  page(...rows("Học sinh")),
]);

/** The scanned cover. Its heading renumbers every section behind them. */
const COVER = [
  "Phần I. Đề kiểm tra giữa học kỳ",
  "Các em đọc kỹ đề rồi làm bài vào giấy thi của trường.",
  "Thời gian làm bài là một tiết học của buổi sáng.",
  "Khi hết giờ, các em nộp bài cho thầy cô coi thi rồi ra về.",
  "Kết quả sẽ được báo cho gia đình vào cuối tuần sau.",
  "Chúc các em bình tĩnh và làm bài thật tốt trong hôm nay.",
];
/**
 * Each line is one TSV word in a block of its own, in pixels of the 1000 by 1000 picture below.
 * The first is 20 high and the others 14, which sets it apart as a heading.
 */
const COVER_TSV = COVER.map((line, row) =>
  [5, 1, row + 1, 1, 1, 1, 100, 100 + 40 * row, 600, row === 0 ? 20 : 14, 90, line].join("\t"),
).join("\n");

/** The whole main process with the real reader. The paper is imported and marked; its cover waits for `recognise`. */
async function projectWithMarkedPaper() {
  // `recognition` is settled by the test, so the cover stays unread for as long as a test needs.
  const [folder, backend, recognition] = [testFolder(), await startDevBackend(), Promise.withResolvers<void>()];
  // Inspection gets a fixed answer, reading runs the real reader in this process, and recognition
  // waits for the test. `slice` gives every reading its own bytes, so the paper shared by the
  // tests cannot be changed by one.
  const { spawn } = scriptedWorkers(async (request, { say }) => {
    if (request.op === "inspect") say({ type: "result", value: { kind: "pdf", ext: "pdf", pages: 4, tree: null } });
    else if (request.op === "read")
      say({ type: "result", value: await readDocument({ ...request.input, bytes: EXAM_PAPER.slice() }) });
    else say({ type: "result", value: await recognition.promise.then(() => COVER_TSV) });
  });
  // What it shows does not matter, as the text comes from `COVER_TSV`; its size does, because the
  // places of the lines are divided by it.
  const picture = {
    width: 1000,
    height: 1000,
    gray: new Uint8Array(1000 * 1000),
    jpeg: Uint8Array.of(0),
  };
  const shell: Partial<ShellServices> = {
    showOpenDialog: async () => join(folder, "đề.pdf"),
    openPageWindow: () => ({ call: async () => picture, alive: () => true, close() {} }),
  };
  const app = composeApp({
    ...testInputs(AppPaths(folder)),
    env: { BACKEND_URL: backend.url },
    shell: shell as ShellServices,
    documentWorker: spawn,
  });
  // Written before the start, so that the app has it from its first request.
  app.core.secrets.write("deviceToken", backend.account.deviceToken);
  app.start();
  // The app stops before the backend closes, so it does not lose its server while still at work.
  onTestFinished(async () => void (await app.stop().then(backend.close)));

  // Goes through the same dispatch as a command from outside. A refused command throws with its
  // name and code, so a test fails at the step that went wrong.
  async function call<Name extends CommandName>(name: Name, input: CommandInput<Name>) {
    const reply = await dispatchCommand(app.handlers, name, input);
    if (!reply.ok) throw new Error(`${name}: ${reply.code}`);
    return reply.data as CommandOutput<Name>;
  }

  writeFileSync(join(folder, "đề.pdf"), EXAM_PAPER);
  const { projectId, artifactId } = await call("createExam", { projectId: null, prefill: null, from: "dialog" });
  const documentId = (await call("importDocument", { projectId })).documentId!;
  const view = () => call("getDocument", { documentId });
  // The import returns before the document is read; its blocks can be marked once the genre is
  // known.
  await vi.waitFor(async () => expect((await view()).document.genre).toBe("exam"), PATIENCE);
  // Fetches the document anew on each call and takes the first block with these words in its text
  // or its table cells.
  const blockWith = async (words: string) =>
    (await view()).blocks.find((block) => JSON.stringify([block.text, block.cells]).includes(words))!;
  const hide = (targetId: string) => call("setNotForAi", { documentId, targetId, excluded: true });
  // Marks the whole section, so the four choices are covered along with the question. The marks
  // after it are on single blocks.
  await hide((await blockWith("khủng long")).sectionId!);
  for (const words of ["chim ưng", "sư tử", "gấu trúc"]) await hide((await blockWith(words)).id);

  const send = (text: string, more: Partial<CommandInput<"sendMessage">> = {}) =>
    call("sendMessage", {
      conversationId: null,
      projectId,
      screen: "project",
      text,
      context: [],
      commands: [],
      ...more,
    });
  const answerTo = ({ conversationId }: { conversationId: number }) =>
    vi.waitFor(async () => {
      const { messages, liveCallId } = await call("getConversation", { id: conversationId });
      // While a call is live the last message may be unfinished, so this throws and the wait goes
      // on.
      expect(liveCallId).toBeNull();
      return messages.at(-1)!.text;
    }, PATIENCE);

  return {
    backend,
    call,
    projectId,
    artifactId,
    view,
    blockWith,
    hide,
    send,
    answerTo,
    recognise: recognition.resolve,
  };
}

test("nothing marked not for AI leaves the machine, before or after the document is read again", {
  timeout: 90_000,
}, async () => {
  const { backend, call, projectId, artifactId, view, send, answerTo, recognise } = await projectWithMarkedPaper();
  const exam = () => call("getExam", { artifactId });
  await call("saveExamSetup", { ...editOf(await exam()), setup: examSetup({ matrix: matrixOf([4, 0, 0, 0]) }) });

  // Tries the ways by which text can leave: passages attached to a message, a request to read the
  // whole document, and an exam job. Then it checks that the open text did go out.
  async function takeEveryRoad(regenerate: boolean) {
    // Only what arrives from here on is checked for the open text, so the second round cannot pass
    // on the requests of the first.
    const from = backend.received().length;
    for (const query of ["khủng long, cá voi hay sông Hương", "sư tử, tài liệu", "học sinh số 30"]) {
      // Even passages that the teacher found with her own eyes, locked ones among them, and kept on the message.
      const { ranked } = await call("tryRetrieve", { projectId, query });
      // The search on the machine does find marked passages. Without this, the final check could
      // pass merely because none was ever offered for sending.
      expect(JSON.stringify(ranked)).toMatch(ANIMALS);
      await answerTo(
        await send("Giải thích", { passages: ranked.passages.map(({ chunkId, stamp }) => ({ id: chunkId, stamp })) }),
      );
    }
    await answerTo(await send("Đọc hết tài liệu này"));
    await call("startExamJob", { ...editOf(await exam()), regenerate });
    await vi.waitFor(async () => expect((await exam()).job?.status).toBe("done"), PATIENCE);
    const sent = JSON.stringify(backend.received().slice(from));
    // Guards against a hollow success: a request without any text of the document would hold no
    // animals either.
    for (const open of ["Sông Hương", "[mục không gửi]", "Học sinh số 30", '"toanVan"', "ĐỀ CƯƠNG TÀI LIỆU"])
      expect(sent).toContain(open);
  }

  const before = await view();
  // The table of the last page continues a block whose header is marked, so its open rows must go
  // out without that header.
  expect(before.blocks.at(-1)).toMatchObject({ type: "table", continuesFrom: expect.any(String) });
  await takeEveryRoad(false);
  recognise();
  await vi.waitFor(async () => expect((await view()).overview).toBeTruthy(), PATIENCE);
  // Shows that the cover has really joined the document and moved its sections, so the second
  // round tests marks that had to survive a new reading.
  expect((await view()).sections[0]!.title).not.toBe(before.sections[0]!.title);
  await takeEveryRoad(true);
  // Looks through the requests of both rounds and all between them. On a failure the message names
  // the word that got out.
  expect(JSON.stringify(backend.received()).match(ANIMALS)?.[0]).toBeUndefined();
});

test("a citation is shown only when its block was sent, is still allowed and holds the quotation", {
  timeout: 90_000,
}, async () => {
  const { backend, blockWith, hide, send, answerTo, recognise } = await projectWithMarkedPaper();
  // Such hooks run in reverse order, so the cover is released before the app is stopped and no
  // recognition is left hanging.
  onTestFinished(() => recognise());
  const [rule, river, secret] = await Promise.all(["45 phút", "thành phố Huế", "sư tử"].map(blockWith));
  // One case a line: a true quotation, one with 15 in place of 45, a block marked before the
  // question, and one marked while the answer is on its way.
  const lines = [
    `Đúng: “không được dùng tài liệu trong 45 phút” [b:${rule!.id}]`,
    `Sai số: “không được dùng tài liệu trong 15 phút” [b:${rule!.id}]`,
    `Không gửi [b:${secret!.id}]`,
    `Vừa khoá [b:${river!.id}]`,
  ];
  const held = backend.hold(CHAT, writes(...lines));
  const question = await send("Đọc hết tài liệu này");
  // The block about the river has to be sent before it is marked. Marked earlier, it would only
  // repeat the case of the block that was not sent.
  await held.arrived;
  await hide(river!.id);
  held.release();
  // The sentences all stay; the last three merely lose their citation marks.
  expect((await answerTo(question)).trim().split(/\n+/)).toEqual([
    lines[0],
    ...lines.slice(1).map((line) => line.replace(/ \[b:.*/, "")),
  ]);

  // The answer saw what is locked now, so it does not go back to the AI as an earlier turn.
  await answerTo(await send("Nói tiếp", { conversationId: question.conversationId }));
  // Those words occur only in the earlier answer, so their absence shows that the answer was left
  // out of this request.
  expect(JSON.stringify(backend.received(CHAT).at(-1))).not.toContain("Vừa khoá");
});
