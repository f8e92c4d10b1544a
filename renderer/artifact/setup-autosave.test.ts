// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CommandReply, IpcErrorCode } from "#core/base/errors.ts";
import { UnsavedCopy } from "../shell/unsaved-work.ts";
import { errorMessage } from "../texts/error-messages.ts";
import { ArtifactSaves } from "./saves.ts";
import { SetupAutosave, setupAutosaveDelay } from "./setup-autosave.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const view = (revision: number, setup: string, id = "v1") => ({ version: { id, revision }, model: { setup } });

function open(first = view(1, "")) {
  const sent: [string, number][] = [];
  const saves = ArtifactSaves("a");
  const waiting: ((reply: CommandReply<ReturnType<typeof view>>) => void)[] = [];
  const autosave = SetupAutosave(
    first,
    {
      save(setup, { revision }) {
        sent.push([setup, revision]);
        return new Promise((resolve) => waiting.push(resolve));
      },
    },
    UnsavedCopy({ id: "a", projectId: "p" }, "setup"),
    saves,
  );
  async function answer(outcome: number | IpcErrorCode) {
    await pause(0);
    waiting.shift()!(
      typeof outcome === "number" ? { ok: true, data: view(outcome, "") } : { ok: false, code: outcome },
    );
    await pause(0);
  }
  return { autosave, saves, sent, answer };
}
const pause = (ms = setupAutosaveDelay) => vi.advanceTimersByTimeAsync(ms);

test("typing saves after a pause; what is typed meanwhile waits for that save, and goes before what is asked then", async () => {
  const { autosave, saves, sent, answer } = open();
  autosave.change("H");
  await pause(setupAutosaveDelay - 1);
  autosave.change("Hà");
  await pause();
  autosave.change("Hàm");
  await pause();
  const beforeGenerating = autosave.flush();
  const approved = saves.settled({ id: "v1", revision: 1 });
  expect(sent).toEqual([["Hà", 1]]);
  await answer(2);
  expect(sent).toEqual([
    ["Hà", 1],
    ["Hàm", 2],
  ]);
  await answer(3);
  expect(await beforeGenerating).toEqual({ versionId: "v1", revision: 3 });
  expect(await approved).toMatchObject({ revision: 3 });
  expect(autosave.shown().pending).toBe(false);
});

test("a reload takes away neither a pending change nor the blank at the end of a saved one", async () => {
  const { autosave, sent, answer } = open();
  autosave.change("Hàm ");
  autosave.follow(view(2, "khác"));
  await pause();
  expect(sent).toEqual([["Hàm ", 2]]);
  await answer(3);
  autosave.follow(view(3, "Hàm"));
  expect(autosave.shown().setup).toBe("Hàm ");
  autosave.follow(view(4, "từ nơi khác"));
  expect(autosave.shown().setup).toBe("từ nơi khác");
});

test("a stale save stops its own generation only, and the stored setup comes back", async () => {
  const { autosave, answer } = open();
  autosave.change("của tôi");
  const first = autosave.flush();
  await answer("VERSION_STALE");
  expect(await first).toBeNull();
  autosave.follow(view(1, "đã lưu", "v2"));
  expect(autosave.shown().setup).toBe("đã lưu");
  expect(await autosave.flush()).toEqual({ versionId: "v2", revision: 1 });
});

test("another refusal keeps the change for the next flush, and tries nothing by itself", async () => {
  const { autosave, sent, answer } = open();
  autosave.change("a");
  await pause();
  await answer("STORE_FAILED");
  await pause(60_000);
  expect(autosave.shown()).toMatchObject({ setup: "a", error: errorMessage("STORE_FAILED") });
  autosave.flush();
  await answer(2);
  expect(sent).toEqual([
    ["a", 1],
    ["a", 1],
  ]);
  expect(autosave.shown().error).toBeNull();
});

test.each([
  ["the save in flight was lost", view(1, ""), [["Hàm", 1]]],
  ["the save in flight was stored", view(2, "Hà"), [["Hàm", 2]]],
  ["all was stored", view(3, "Hàm"), []],
  ["another version has come", view(1, "", "v2"), []],
])("after a window has closed on a change, when %s", async (_, stored, saves) => {
  const closed = open().autosave;
  closed.change("Hà");
  await pause();
  closed.change("Hàm");

  const { autosave, sent, answer } = open(stored);
  autosave.resume();
  await pause(0);
  expect(sent).toEqual(saves);
  if (sent.length > 0) await answer(4);
  expect(localStorage).toHaveLength(0);
});
