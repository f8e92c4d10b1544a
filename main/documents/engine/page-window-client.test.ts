/*
 * Drives the page window client against a fake window that logs its calls, and compares the log. A
 * fake clock lets the time limits run out without waiting. One test follows a window through two
 * files until it idles; the other spoils page 5 in several ways, then asks for page 6.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PageWindowGone, pageWindowError } from "../../windows/page-window.ts";
import { type PageSource, PageWindowClient } from "./page-window-client.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const file = (key: string, size = 1): PageSource => ({ key, kind: "pdf", bytes: () => new Uint8Array(size) });
const IMAGE = { width: 2, height: 1, jpeg: Uint8Array.of(1), gray: Uint8Array.of(0, 255) };

/** `drawPage5` answers for that page; every other page is drawn. */
function testClient(drawPage5: () => unknown = () => IMAGE) {
  const calls: string[] = [];
  const client = PageWindowClient({
    assets: async () => [["font", new Uint8Array()]],
    open: () => ({
      async call(method, [name, pageNo]) {
        calls.push(`${method} ${name}`);
        return pageNo === 5 ? drawPage5() : IMAGE;
      },
      alive: () => true,
      close: () => void calls.push("close"),
    }),
  });
  return { client, calls };
}

test("a window gets its assets once and a file once, in pieces, and closes when it is idle", async () => {
  const { client, calls } = testClient();
  // All three are asked at once but run in turn. 7 MiB goes in pieces of 6 MiB, so `a` takes two
  // puts; its second page needs none, and the empty `b` still gets one.
  await Promise.all([client.view(file("a", 7 * 2 ** 20), 1), client.ocr(file("a"), 2), client.view(file("b", 0), 1)]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(calls.join(", ")).toBe(
    "asset font, put a, put a, renderPdf a, renderPdf a, drop a, put b, renderPdf b, close",
  );
});

test.each<[string, () => unknown, string, boolean]>([
  ["hangs", () => new Promise(() => {}), "PageWindowLate", false],
  ["crashes", () => Promise.reject(new PageWindowGone("crashed")), "PageWindowGone", false],
  ["is closed", () => Promise.reject(new PageWindowGone("closed")), "PageWindowGone", true],
  ["refuses", () => Promise.reject(pageWindowError("PageRefused: no")), "PageRefused", true],
  ["answers too wide", () => ({ ...IMAGE, width: 3601 }), "PageAnswerOutOfBounds", true],
  ["answers a wild skew", () => ({ ...IMAGE, transform: { skew: 16 } }), "PageAnswerOutOfBounds", true],
  ["answers too few pixels", () => ({ ...IMAGE, height: 2 }), "Error", true],
])("a window that %s is replaced", async (_, draw, name, isTriedAgain) => {
  const { client, calls } = testClient(draw);
  const ask = async (pageNo: number) => {
    calls.length = 0;
    const answer = client.ocr(file("a"), pageNo).catch((error) => error);
    // Long enough for the client's limit of 60 seconds to end a call that hangs.
    await vi.advanceTimersByTimeAsync(60_000);
    return answer;
  };
  expect(await ask(5)).toMatchObject({ name });
  await ask(5);
  // A page that hung or crashed the window is refused before one is opened, which leaves the log
  // empty.
  expect(calls.length > 0).toBe(isTriedAgain);
  // Page 6 of the same file is still drawn, and the assets and file sent anew show that the failed
  // window was closed.
  expect([(await ask(6)).transform, calls[0], calls[1]]).toEqual([{ quad: null, skew: 0 }, "asset font", "put a"]);
});
