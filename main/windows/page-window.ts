/** The hidden page that draws PDF pages and pictures, called by the names of its methods. */
import type { PageWindow } from "../host/shell-services.ts";
import type { HiddenWindow, OpenHiddenWindow } from "./hidden-window.ts";

/** The window was closed or its process ended; nothing that was asked of it will be answered. */
export class PageWindowGone extends Error {
  override name = "PageWindowGone";
  reason: string;
  constructor(reason: string) {
    super(`the page window ended: ${reason}`);
    this.reason = reason;
  }
}

/** What a page rejected with, as an error of the same name. */
export function pageWindowError(rejection: unknown): Error {
  if (rejection instanceof Error) return rejection;
  const text = typeof rejection === "string" ? rejection : "";
  const line = text.split("\n", 1)[0]!.trim().slice(0, 500);
  const [, name, message] = /^([A-Za-z][A-Za-z0-9]{0,63}): (.*)$/.exec(line) ?? [];
  const error = new Error(name ? message : line || "the page window failed");
  error.name = name ?? "Error";
  return error;
}

/**
 * Runs in the page: it may use nothing from around it. The answer of a method as JSON, with its byte arrays as Base64.
 * A rejection is an answer too, so that it can be told from a failure of the window.
 */
async function callMethod(method: string, args: unknown[]) {
  const toBase64 = (bytes: Uint8Array & { toBase64?(): string }) => {
    if (bytes.toBase64) return bytes.toBase64();
    let text = "";
    // Browsers older than `toBase64` take a limited number of arguments at once; a multiple of 3 needs no filling.
    for (let at = 0; at < bytes.length; at += 24_576)
      text += btoa(String.fromCharCode(...bytes.subarray(at, at + 24_576)));
    return text;
  };
  const replacer = (_: string, value: unknown) => {
    if (value instanceof ArrayBuffer) return { base64Bytes: toBase64(new Uint8Array(value)) };
    if (!ArrayBuffer.isView(value)) return value;
    return { base64Bytes: toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) };
  };
  try {
    const service = (globalThis as unknown as { lxPages: Record<string, (...args: unknown[]) => unknown> }).lxPages;
    return JSON.stringify({ value: await service[method]!(...args) }, replacer);
  } catch (error) {
    return JSON.stringify({ rejection: String(error) });
  }
}

const readBytes = (_: string, value: unknown) =>
  typeof value === "object" && value !== null && "base64Bytes" in value
    ? new Uint8Array(Buffer.from(value.base64Bytes as string, "base64"))
    : value;

/** `page` is the HTML file of the page; its scripts lie beside it. */
export const openPageWindow = (open: OpenHiddenWindow, page: string) => (): PageWindow => {
  let window: HiddenWindow | undefined;
  let end: PageWindowGone | undefined;
  let reject: (error: PageWindowGone) => void;
  const ended = new Promise<never>((_, refuse) => {
    reject = refuse;
  });
  // Each call races with it; with no call waiting, the end is nobody's failure.
  ended.catch(() => {});
  const finish = (reason: string) => {
    if (end) return;
    end = new PageWindowGone(reason);
    reject(end);
  };

  async function start() {
    window = await open({ width: 800, height: 600 });
    if (end) window.destroy();
    window.ended.then(finish);
    await window.loadFile(page, { withFolder: true });
    if ((await window.evaluate("globalThis.lxPagesReady === true")) !== true) {
      throw new Error("the page window did not start");
    }
    return window;
  }
  const ready = Promise.race([start(), ended]);
  ready.catch(() => {});

  return {
    async call(method, args) {
      if (!/^[A-Za-z]+$/.test(method)) throw new Error("not a method of the page window");
      if (end) throw end;
      const running = await ready;
      const answer = running.evaluate(`(${callMethod})(${JSON.stringify(method)}, ${JSON.stringify(args)})`);
      const { value, rejection } = JSON.parse((await Promise.race([answer, ended])) as string, readBytes);
      if (rejection !== undefined) throw pageWindowError(rejection);
      return value;
    },
    alive: () => end === undefined,
    close() {
      finish("closed");
      window?.destroy();
    },
  };
};
