/*
 * Makes two releases, 1.0.0 and 1.1.0, with one key, unpacks the older one anew for each test and
 * drives it through its launcher as a teacher would. A server on this machine serves the folder
 * that `newest` names, so a test publishes the update by assigning that variable. The helpers
 * build on each other: a run is started, brought to a downloaded update and then quit, and what
 * happens on that quit or at the next start is what the update tests look at. They read the
 * outcome from the application's update state and from the installation's files.
 */
import { execFileSync } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import { once } from "node:events";
import {
  createReadStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import sharp from "sharp";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { publicKeyOf, writeRelease } from "#dev/package/release.ts";
import { filesIn } from "#dev/package/tools.ts";
import { packageParts } from "#main/testing/office-package.ts";
import { Installation, storeCopyFile } from "#main/updates/installation.ts";
import { printedPage } from "#worker/testing/printed-page.ts";
import { command } from "./exam.ts";
import { PATIENTLY, TestDesktop } from "./installed.ts";

const MINUTES = 60_000;

/**
 * The scan test searches for the beginning of the third line. The phrase it expects lies within
 * that one line, so it does not depend on how lines are joined.
 */
const NOTICE = [
  "Nhà trường thông báo tới các thầy cô giáo",
  "kế hoạch kiểm tra giữa học kỳ của năm học.",
  "Các tổ chuyên môn gửi đề kiểm tra và đáp án",
  "về văn phòng trước ngày hai mươi tháng mười.",
  "Học sinh có mặt tại phòng thi lúc bảy giờ sáng",
  "và mang theo thẻ học sinh cùng đồ dùng học tập.",
];

/**
 * Makes a PDF whose one page holds a picture and no text, so the words can reach the application
 * only by being read from the picture.
 */
async function scannedNotice() {
  const { width, height, data } = await printedPage(NOTICE);
  // Raw pixels carry no header, so sharp has to be told their size and that there is one channel.
  const picture = await sharp(data, { raw: { width, height, channels: 1 } })
    .jpeg()
    .toBuffer();
  const scan = await PDFDocument.create();
  // Two pixels go to a point: a picture 1000 pixels high becomes 500 points. PDF measures y from
  // the bottom, so with its lower edge at 300 such a picture just fills the page up to 800.
  scan
    .addPage([width / 2, 800])
    .drawImage(await scan.embedJpg(picture), { y: 300, width: width / 2, height: height / 2 });
  return scan.save();
}

// The archive that is unpacked below is the one for linux-x64, so on other machines the whole
// block is skipped.
describe.runIf(process.platform === "linux" && process.arch === "x64")(
  "the build for Linux",
  { timeout: 10 * MINUTES },
  () => {
    let releases: string;
    /** The version whose folder the feed serves. */
    let newest: string;
    // `newest` is read at each request, so a new value counts from the next request on, without a
    // restart of the server.
    const feed = createServer((request, response) =>
      createReadStream(join(releases, newest, request.url!)).pipe(response),
    );

    beforeAll(async () => {
      releases = mkdtempSync(join(tmpdir(), "lessora-releases-"));
      // The system picks the port. It must be known before the releases are written, because the
      // feed's address is among their settings.
      await once(feed.listen(0, "127.0.0.1"), "listening");
      // Both releases share the key pair: the public half is in the settings of 1.0.0, and 1.1.0
      // is written with the matching private half.
      const key = generateKeyPairSync("ed25519").privateKey;
      const settings = {
        backendAddress: "http://127.0.0.1:9",
        updateFeedAddress: `http://127.0.0.1:${(feed.address() as AddressInfo).port}/`,
        updatePublicKey: publicKeyOf(key),
      };
      for (const appVersion of ["1.0.0", "1.1.0"]) {
        const folder = join(releases, appVersion);
        await writeRelease({ folder, targets: ["linux"], settings: { ...settings, appVersion }, key, compression: 1 });
      }
    }, 15 * MINUTES);

    afterAll(() => {
      feed.close();
      rmSync(releases, { recursive: true, force: true });
    });

    let folder: string;
    let installation: Installation;
    let desktop: ReturnType<typeof TestDesktop>;

    // Every test gets its own installation and its own home, and the feed is back at 1.0.0, so a
    // test that does not publish 1.1.0 is offered nothing newer.
    beforeEach(() => {
      newest = "1.0.0";
      // The blanks and Vietnamese letters are there to be met by whatever handles a path: the
      // launcher, the unpacking, the dialogs.
      folder = join(testFolder(), "Máy của cô Hạnh");
      mkdirSync(folder);
      execFileSync("tar", ["-xzf", join(releases, "1.0.0/lessora-1.0.0-linux-x64.tar.gz"), "-C", folder]);
      installation = Installation(join(folder, "Lessora"));
      desktop = TestDesktop(join(folder, "home"));
    }, 5 * MINUTES);

    afterEach(() => desktop.close());

    type Run = Awaited<ReturnType<typeof desktop.start>>;
    const stateOf = ({ page }: Run) => command(page, "getUpdateState", {});

    // Returns only when the process is gone. The tests rely on that: right after it they read or
    // change files of the installation, or start the application again.
    async function quit({ pid, ended }: Run) {
      process.kill(pid, "SIGTERM");
      await ended();
    }

    /** The interface looks for a release by itself. */
    async function startAndDownload() {
      // Has to come before the start, since the running application asks the feed unprompted.
      newest = "1.1.0";
      return download(await desktop.start(installation.launcher));
    }

    // Waits for the offer before it asks for the download, and for the finished download before it
    // returns. The release is not yet installed then; that happens on quit or on `installUpdate`.
    async function download(run: Run) {
      await expect.poll(() => stateOf(run), PATIENTLY).toMatchObject({ status: "available", version: "1.1.0" });
      await command(run.page, "downloadUpdate", {});
      await expect.poll(() => stateOf(run), PATIENTLY).toMatchObject({ status: "downloaded" });
      return run;
    }

    /** It migrates the store, and then fails. */
    function breakRelease() {
      // Call it after a run with a downloaded update has quit, when the folder of 1.1.0 is in
      // place. It changes that unpacked folder alone; the archive in the feed stays whole.
      const { folder: release } = installation.version("1.1.0");
      writeFileSync(join(release, "resources/migrations/999_later.sql"), "CREATE TABLE later (id INTEGER);");
      writeFileSync(join(release, "resources/migrations/1000_broken.sql"), "CREATE NOTHING;");
    }

    test("holds the licences of what it ships, and nothing that only developers need", async () => {
      const files = await filesIn(installation.version("1.0.0").folder);
      // The end of the name is matched, so `a.mts` and `lora.woff` are caught while `lora.woff2`
      // passes. A name with `.test.` in it is caught anywhere.
      expect(files.filter((file) => /\.([cm]?ts|tsx|map|woff)$|\.test\./.test(file))).toEqual([]);
      for (const name of ["node/", "react@", "pdfjs-dist@", "@fontsource/lora@", "@img/sharp-libvips"]) {
        expect(files).toContainEqual(expect.stringContaining(`licenses/${name}`));
      }
    });

    test("reads a scanned page", async () => {
      const run = await desktop.start(installation.launcher);
      writeFileSync(join(folder, "thông báo.pdf"), await scannedNotice());
      desktop.choose(join(folder, "thông báo.pdf"));
      const { documentId } = await command(run.page, "importDocumentNewProject", { level: "k12" });
      // Blocks are joined by a blank, so the phrase is found even if it was split between two of
      // them. The poll leaves time for text that comes after the import has answered.
      const text = async () =>
        (await command(run.page, "getDocument", { documentId: documentId! })).blocks.map(({ text }) => text).join(" ");
      await expect.poll(text, { timeout: 5 * MINUTES, interval: 250 }).toContain("Các tổ chuyên môn gửi đề kiểm tra");
      await quit(run);
    });

    test("exports the sample's test and deck", async () => {
      const run = await desktop.start(installation.launcher);
      const { page } = run;
      const { projectId, examId } = await command(page, "createSampleProject", {});
      const { rows } = await command(page, "listTeach", { projectId });
      const deckId = rows.find(({ kind }) => kind === "deck")!.artifactId;
      const exam = {
        artifactId: examId!,
        versionId: (await command(page, "getExam", { artifactId: examId! })).version.id,
      };
      const deck = {
        artifactId: deckId,
        versionId: (await command(page, "getDeck", { artifactId: deckId })).version.id,
      };
      // Takes the command as a function, so that it is not sent before the path for the save
      // dialog is set. Gives back the bytes of the file that was written.
      async function saved(name: string, save: () => Promise<{ saved: boolean }>) {
        desktop.choose(join(folder, name));
        expect(await save()).toMatchObject({ saved: true });
        return readFileSync(join(folder, name));
      }

      const pdf = await saved("đề.pdf", () =>
        command(page, "exportExam", { ...exam, format: "pdf", document: "codes" }),
      );
      expect((await PDFDocument.load(pdf)).getPageCount()).toBeGreaterThan(0);
      const docx = await saved("đề.docx", () =>
        command(page, "exportExam", { ...exam, format: "docx", document: "codes" }),
      );
      // Shows that formulas arrive as Office's own maths and not merely as text or pictures.
      expect(packageParts(docx)["word/document.xml"]).toContain("<m:oMath");
      const pptx = await saved("bài giảng.pptx", () => command(page, "exportTeach", { ...deck, format: "pptx" }));
      expect(packageParts(pptx)["ppt/slides/slide1.xml"]).toContain("<a:t>");
      await quit(run);
    });

    test("updates itself from its feed, and starts again as the new version with the teacher's work", async () => {
      const old = await startAndDownload();
      await command(old.page, "createProject", { level: "k12", name: "Toán 10A1" });
      // The window may be gone before the answer is here.
      await command(old.page, "installUpdate", {}).catch(() => {});

      // Nothing is launched here: the application must start again by itself. `window` removed the
      // port file of the first run, so the one it now waits for is from the new start.
      const updated = await desktop.window();
      await expect.poll(() => stateOf(updated), PATIENTLY).toMatchObject({ appVersion: "1.1.0", status: "current" });
      expect((await command(updated.page, "listProjects", {})).rows).toMatchObject([{ name: "Toán 10A1" }]);
      await expect.poll(() => readdirSync(installation.versions), PATIENTLY).toEqual(["1.1.0"]);
      await quit(updated);
    });

    test("killed while it installs on quit, it starts as it was, says so, and installs on the next quit", async () => {
      const killed = await startAndDownload();
      // From here on the application finds a `tar` that only waits, which keeps the installation
      // from finishing until the kill.
      const release = desktop.holdUp("tar");
      process.kill(killed.pid, "SIGTERM");
      // Once this path exists the installation has begun, so the kill lands in the middle of it.
      await expect.poll(() => existsSync(installation.unpacking), PATIENTLY).toBe(true);
      process.kill(killed.pid, "SIGKILL");
      await killed.ended();
      // Takes the waiting `tar` away, so the system's own is found again. Without this the next
      // quit could not install.
      release();

      const old = await desktop.start(installation.launcher);
      expect(await stateOf(old)).toMatchObject({ appVersion: "1.0.0", status: "error", failure: "install" });
      await quit(old);
      expect(readFileSync(installation.nextFile, "utf8")).toBe("1.1.0");
    });

    test("outlives a release that makes the store itself and cannot start", async () => {
      await quit(await startAndDownload());
      // The store goes after the quit and before the next launch, so 1.1.0 meets no store and has
      // to make one.
      rmSync(join(desktop.userData, "store"), { recursive: true });
      breakRelease();

      // `launch` and not `start`, because the first start is expected to fail. The window is
      // looked for only after the refusal is on disk, so that it is the one of 1.0.0.
      desktop.launch(installation.launcher);
      await expect.poll(() => existsSync(installation.refusedFile), PATIENTLY).toBe(true);
      const old = await desktop.window();
      expect(await stateOf(old)).toMatchObject({ appVersion: "1.0.0", failure: "start" });
      await quit(old);
    });

    test("outlives a release that migrates the store and cannot start, says so, and takes an update again", async () => {
      const first = await startAndDownload();
      await command(first.page, "createProject", { level: "k12", name: "Toán 10A1" });
      await quit(first);
      breakRelease();

      desktop.launch(installation.launcher);
      await expect.poll(() => existsSync(installation.refusedFile), PATIENTLY).toBe(true);
      const old = await desktop.window();
      expect(await stateOf(old)).toMatchObject({ appVersion: "1.0.0", status: "error", failure: "start" });
      // The broken release had already changed the store when it failed, so this shows that the
      // old version has its data back.
      expect((await command(old.page, "listProjects", {})).rows).toMatchObject([{ name: "Toán 10A1" }]);
      await expect.poll(() => readdirSync(installation.versions), PATIENTLY).toEqual(["1.0.0"]);
      await quit(old);

      // The same release is not offered again, unless the teacher asks.
      const again = await desktop.start(installation.launcher);
      await expect.poll(() => stateOf(again), PATIENTLY).toMatchObject({ failure: "start" });
      await command(again.page, "checkForUpdate", {});
      // This download brings the whole release from the feed, without the broken migrations, which
      // is why 1.1.0 can start below.
      await download(again);
      await quit(again);
      const updated = await desktop.start(installation.launcher);
      expect(await stateOf(updated)).toMatchObject({ appVersion: "1.1.0" });
      await quit(updated);

      // As a kill at the very end of the trial leaves it.
      const copy = storeCopyFile(join(desktop.userData, "store"), "1.1.0");
      writeFileSync(copy, "");
      const later = await desktop.start(installation.launcher);
      await expect.poll(() => existsSync(copy), PATIENTLY).toBe(false);
      await quit(later);
    });
  },
);
