/** Every request of every page of a browser ends here: it is answered from memory or refused. */
import type { Session } from "./protocol.ts";

export interface PageRequest {
  url: string;
  /** Set when the request would show a page: in which frame, and which page the frame shows now. */
  page?: { frame: string; current: string };
}

export interface PageAnswer {
  status: number;
  headers: [name: string, value: string][];
  body: string | Uint8Array;
}

/** Nothing refuses the request: a frame then stays on the page that it shows. */
export type AnswerRequest = (request: PageRequest) => PageAnswer | undefined | Promise<PageAnswer | undefined>;

export function answerRequests(browser: Session, answer: AnswerRequest) {
  const shown = new Map<string, string>();
  browser.on("Fetch.requestPaused", async ({ requestId, request, frameId, resourceType }) => {
    const url = request.url + (request.urlFragment ?? "");
    const isPage = resourceType === "Document";
    const found = await Promise.resolve()
      .then(() => answer({ url, page: isPage ? { frame: frameId, current: shown.get(frameId) ?? "" } : undefined }))
      // A page cannot be told more than that there is nothing; whoever answers reports its own faults.
      .catch(() => undefined);
    if (!found) {
      // "Aborted" leaves a frame as it is, any other reason would show an error page in it.
      browser.tell("Fetch.failRequest", { requestId, errorReason: isPage ? "Aborted" : "BlockedByClient" });
      return;
    }
    if (isPage) shown.set(frameId, url);
    browser.tell("Fetch.fulfillRequest", {
      requestId,
      responseCode: found.status,
      responseHeaders: found.headers.map(([name, value]) => ({ name, value })),
      body: Buffer.from(found.body).toString("base64"),
    });
  });
  return browser.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
}
