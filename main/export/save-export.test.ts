/*
 * Saves exports over a file that already exists in a real folder and then looks at all that the
 * folder holds. Disk failures are staged by overriding single calls of node:fs/promises, while the
 * tests themselves read and write through node:fs, which stays real. So both the kept old file and
 * a forgotten temporary one would show.
 */
import * as fs from "node:fs";
import * as disk from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { CodedError } from "#core/base/coded-error.ts";
import { testCore } from "../testing/core.ts";
import { exportDesktop } from "../testing/exports.ts";
import { printTimeoutText } from "../windows/print-services.ts";
import { ExportRegistry, saveExport } from "./save-export.ts";

// With `spy` the functions keep their real behaviour until a test overrides one.
vi.mock("node:fs/promises", { spy: true });

function overOldFile() {
  const desktop = exportDesktop();
  const core = testCore({ shell: desktop.shell });
  const registry = ExportRegistry(desktop.shell);
  const target = join(desktop.folder, "de.docx");
  fs.writeFileSync(target, "cũ");
  onTestFinished(() => void vi.resetAllMocks());
  return {
    desktop,
    registry,
    target,
    logged: vi.spyOn(core.diag, "record").mockImplementation(() => {}),
    save: (produce = async () => Buffer.from("mới")) =>
      saveExport({ core, registry }, { area: "exam", format: "docx", defaultName: "de.docx", produce }),
    // The contents of every file in the folder, so a leftover makes the list longer than one.
    files: () => fs.readdirSync(desktop.folder).map((name) => fs.readFileSync(join(desktop.folder, name), "utf8")),
  };
}

test("a saved file replaces the old one, and only its id shows it", async () => {
  const { desktop, registry, target, save, files } = overOldFile();
  const outcome = await save();
  expect([outcome.fileName, files()]).toEqual(["de.docx", ["mới"]]);
  expect(desktop.showSaveDialog).toHaveBeenCalledWith({
    defaultName: "de.docx",
    filterName: "Word",
    extensions: ["docx"],
  });
  expect([registry.reveal(outcome.exportId!), registry.reveal(target)]).toEqual([true, false]);
  expect(desktop.showItemInFolder.mock.calls).toEqual([[target]]);
});

test("a closed dialog produces nothing", async () => {
  const { desktop, save, files } = overOldFile();
  desktop.showSaveDialog.mockResolvedValue(null);
  // Calling produce would throw here, so the outcome also proves that it was not called.
  expect([await save(() => expect.unreachable()), files()]).toEqual([{ saved: false }, ["cũ"]]);
});

const failing = (code: string) => Object.assign(new Error(code), { code });

test("a target that is held for a moment is waited for, and the application goes on meanwhile", async () => {
  const { save, files } = overOldFile();
  const release = () => vi.mocked(disk.rename).mockReset();
  // The release waits in setImmediate, which runs only when the event loop turns. A wait that
  // blocked the loop would never see the rename succeed.
  vi.mocked(disk.rename).mockImplementation(() => {
    setImmediate(release);
    throw failing("EBUSY");
  });
  expect([(await save()).saved, files()]).toEqual([true, ["mới"]]);
});

// The columns are the name, how many diagnostic records are expected, the trouble, and the field
// named in the error. The first two rows only prepare a failing disk call and let produce go on;
// the last two make produce itself reject.
test.each<[string, number, () => unknown, "file"?]>([
  [
    "a full disk",
    1,
    () =>
      vi.mocked(disk.writeFile).mockImplementationOnce(async (path) => {
        // Leaves a half-written file behind before failing, which saveExport has to remove.
        fs.writeFileSync(String(path), "m");
        throw failing("ENOSPC");
      }),
    "file",
  ],
  ["a target that is open in Word", 1, () => vi.mocked(disk.rename).mockRejectedValue(failing("EBUSY")), "file"],
  ["a print that hangs", 1, () => Promise.reject(new Error(printTimeoutText))],
  ["a total that never settles", 0, () => Promise.reject(new CodedError("EXPORT_FAILED"))],
])("%s is a failed export that leaves the old file, and no other", async (_, records, trouble, field) => {
  const { save, files, logged } = overOldFile();
  const produce = async () => {
    await trouble();
    return Buffer.from("mới");
  };
  // Without a field the error must have no params.
  await expect(save(produce)).rejects.toMatchObject({ code: "EXPORT_FAILED", params: field && { field } });
  expect([files(), logged.mock.calls.length]).toEqual([["cũ"], records]);
});
