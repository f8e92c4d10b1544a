/*
 * Runs the file dialogs against a shell script that stands first on the PATH under the name
 * `zenity`. Every test starts with a fresh folder that also serves as home, so a test must prepare
 * its answers before it opens a dialog. The script notes its arguments in `asked`, which the tests
 * read back.
 */
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterAll, beforeEach, describe, expect, test, vi } from "vitest";
import { DialogOpen, DialogUnavailable, documentsFolder, showOpenDialog, showSaveDialog } from "./dialogs.ts";

const root = mkdtempSync(join(tmpdir(), "dialogs-"));
const documents = join(root, "Tài liệu của cô Hạnh");
const log = join(root, "asked");
const word = { filterName: "Word | văn bản", extensions: ["docx"] };

/** A `zenity` that chooses the next of `answers` each time, and notes how it was asked. */
function chooses(...answers: string[]) {
  answers.forEach((answer, index) => {
    writeFileSync(join(root, `answer-${index}`), answer);
  });
  // Each call ends its arguments with a line of a single dot, and the count of those lines picks
  // the answer: after the first dot, 1 - 1 gives `answer-0`. An empty or missing answer ends with
  // code 1, as a cancelled dialog does.
  writeFileSync(
    join(root, "bin/zenity"),
    `#!/bin/sh
cd '${root}'
for argument; do echo "$argument"; done >> asked
echo . >> asked
file=answer-$(($(grep -c '^\\.$' asked) - 1))
[ -s $file ] || exit 1
cat $file
echo`,
  );
  chmodSync(join(root, "bin/zenity"), 0o755);
}

beforeEach(() => {
  rmSync(root, { recursive: true, force: true });
  mkdirSync(join(root, "bin"), { recursive: true });
  mkdirSync(documents);
  writeFileSync(
    join(root, "user-dirs.dirs"),
    'XDG_DESKTOP_DIR="$HOME/x"\nXDG_DOCUMENTS_DIR="$HOME/Tài liệu của cô Hạnh"\n',
  );
  vi.stubEnv("HOME", root);
  vi.stubEnv("USERPROFILE", root);
  vi.stubEnv("XDG_CONFIG_HOME", root);
  vi.stubEnv("DISPLAY", ":0");
  // With no bus at this address the desktop's own dialog fails, so it cannot take the place of the
  // script.
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
  // The script itself needs `grep` and `cat` from the system's folders.
  vi.stubEnv("PATH", `${join(root, "bin")}${delimiter}/usr/bin${delimiter}/bin`);
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true, force: true });
});

test("the documents folder is the one of the desktop's settings, if it is there", () => {
  expect(documentsFolder()).toBe(documents);
  rmSync(documents, { recursive: true });
  expect(documentsFolder()).toBe(root);
});

describe.runIf(process.platform === "linux")("dialogs of Linux", () => {
  test("a chosen file keeps its name to the letter; a cancelled dialog gives nothing", async () => {
    const path = join(documents, "-- Đề số 1; $(x) .DOCX");
    chooses(path, "");
    expect(await showOpenDialog(word)).toBe(path);
    expect(readFileSync(log, "utf8")).toContain("--file-filter=Word   văn bản | *.docx *.DOCX\n");
    expect(await showOpenDialog(word)).toBeNull();
  });

  test("a name without its ending gets it, and a file that would be replaced is asked about", async () => {
    writeFileSync(join(documents, "cũ.docx"), "");
    // `cũ` becomes `cũ.docx`, which exists, so the dialog is shown again with that name. `mới`
    // becomes `mới.docx`, which does not, and is returned without a third question.
    chooses(join(documents, "cũ"), join(documents, "mới"));
    expect(await showSaveDialog({ ...word, defaultName: "Giáo án.docx" })).toBe(join(documents, "mới.docx"));
    const offered = readFileSync(log, "utf8").match(/(?<=--filename=).*/g);
    expect(offered).toEqual([join(documents, "Giáo án.docx"), join(documents, "cũ.docx")]);
    expect(readFileSync(log, "utf8")).toContain("--confirm-overwrite");
  });

  test("while one is open there is no second, and afterwards there is", async () => {
    chooses("/a.docx", "/b.docx");
    // Not awaited: the flag is set before this call returns, so the save below is refused before
    // it uses up an answer.
    const first = showOpenDialog(word);
    await expect(showSaveDialog({ ...word, defaultName: "Đề.docx" })).rejects.toThrow(DialogOpen);
    expect([await first, await showOpenDialog(word)]).toEqual(["/a.docx", "/b.docx"]);
  });

  test("without a program or a desktop to show it, the dialog is refused as such", async () => {
    // This folder is empty here, since `chooses` was not called.
    vi.stubEnv("PATH", join(root, "bin"));
    await expect(showOpenDialog(word)).rejects.toThrow(DialogUnavailable);
  });
});
