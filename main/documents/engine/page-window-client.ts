/**
 * The only caller of the page window. It opens the window when a page is wanted, sends it the file, asks for one page at
 * a time under a time limit, and closes it after any failure and when it has nothing to do.
 */
import type { PageMode } from "#core/documents/page-image.ts";
import { readLargeFile } from "#data/base/files.ts";
import type { DocumentRecord } from "#data/documents/records.ts";
import type { PageWindow } from "../../host/shell-services.ts";
import type { StoreHandle } from "../../host/store-handle.ts";
import { PageWindowGone } from "../../windows/page-window.ts";
import { checkOcrAnswer, checkViewAnswer } from "./page-answers.ts";
import type { PageWindowAsset } from "./resources.ts";

export interface PageSource {
  /** Names the file in the window. */
  key: string;
  kind: "pdf" | "image";
  /** Asked only when the window does not hold the file. */
  bytes(): Uint8Array | Promise<Uint8Array>;
}

/** Null for a document whose pages cannot be drawn. */
export const pageSourceOf = (store: StoreHandle, { sha256, kind }: DocumentRecord): PageSource | null =>
  kind === "pdf" || kind === "image" ? { key: sha256, kind, bytes: () => readLargeFile(store.db(), sha256) } : null;

class PageWindowLate extends Error {
  override name = "PageWindowLate";
  constructor() {
    super("the page window did not answer");
  }
}

const CHUNK_BYTES = 6 * 1024 * 1024;

export const toBase64 = (bytes: Uint8Array) =>
  Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString("base64");

/** A window, whether it has its assets, and the one file that it holds. */
interface OpenWindow {
  window: PageWindow;
  ready: boolean;
  key?: string;
}

async function sendFile(held: OpenWindow, { key, bytes }: PageSource) {
  if (held.key !== undefined) await held.window.call("drop", [held.key]);
  held.key = undefined;
  const file = await bytes();
  for (let at = 0; at === 0 || at < file.length; at += CHUNK_BYTES) {
    await held.window.call("put", [key, toBase64(file.subarray(at, at + CHUNK_BYTES)), at === 0]);
  }
  held.key = key;
}

export function PageWindowClient(options: {
  open: () => PageWindow;
  assets: () => Promise<PageWindowAsset[]>;
  callMs?: number;
  idleMs?: number;
}) {
  const { open, assets, callMs = 60_000, idleMs = 30_000 } = options;
  /** Pages that hung the window or ended it. They would only do it again. */
  const failedPages = new Set<string>();
  let current: OpenWindow | undefined;
  let idleTimer: NodeJS.Timeout | undefined;
  let lastCall: Promise<unknown> = Promise.resolve();

  function close() {
    clearTimeout(idleTimer);
    current?.window.close();
    current = undefined;
  }

  async function draw(held: OpenWindow, source: PageSource, pageNo: number, mode: PageMode) {
    if (!held.ready)
      for (const [name, bytes] of await assets()) await held.window.call("asset", [name, toBase64(bytes)]);
    held.ready = true;
    if (held.key !== source.key) await sendFile(held, source);
    return source.kind === "pdf"
      ? held.window.call("renderPdf", [source.key, pageNo, mode])
      : held.window.call("decodeImage", [source.key, mode]);
  }

  async function pageCall<Image>(
    source: PageSource,
    pageNo: number,
    mode: PageMode,
    check: (answer: unknown) => Image,
  ) {
    const page = `${source.key}:${pageNo}`;
    if (failedPages.has(page)) throw new Error("the page window failed on this page earlier in this run");
    clearTimeout(idleTimer);
    if (!current?.window.alive()) close();
    current ??= { window: open(), ready: false };
    const held = current;
    const late = Promise.withResolvers<never>();
    const limit = setTimeout(() => late.reject(new PageWindowLate()), callMs);
    try {
      const image = check(await Promise.race([draw(held, source, pageNo, mode), late.promise]));
      idleTimer = setTimeout(close, idleMs).unref();
      return image;
    } catch (error) {
      const crashed = error instanceof PageWindowGone && error.reason !== "closed";
      if (held.ready && (crashed || error instanceof PageWindowLate)) failedPages.add(page);
      close();
      throw error;
    } finally {
      clearTimeout(limit);
    }
  }

  function inTurn<Image>(call: () => Promise<Image>) {
    const answer = lastCall.then(call);
    // Its caller hears of a failure; the next call only waits.
    lastCall = answer.catch(() => {});
    return answer;
  }

  return {
    ocr: (source: PageSource, pageNo: number) => inTurn(() => pageCall(source, pageNo, "ocr", checkOcrAnswer)),
    view: (source: PageSource, pageNo: number) => inTurn(() => pageCall(source, pageNo, "view", checkViewAnswer)),
    /** A later call opens a new window. */
    close,
  };
}
export type PageWindowClient = ReturnType<typeof PageWindowClient>;
