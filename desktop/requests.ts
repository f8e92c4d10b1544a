/** Every request of every page of a browser ends here: it is answered from memory or refused. */
import type { Session } from "./protocol.ts";

export interface PageRequest {
  url: string;
  /** The frame that asks. A page's own frame has the id of its target. */
  frame: string;
  /** Set when the frame would show what it asks for: the address that it shows now, or nothing yet. */
  from?: string;
}

export interface PageAnswer {
  status: number;
  headers: [name: string, value: string][];
  body: string | Uint8Array;
}

/** Answers by address. Nothing refuses the request. */
export type Serve = (url: string) => PageAnswer | undefined | Promise<PageAnswer | undefined>;

/** What a page may load when all of it is one text. */
export const servePage =
  (page: string | Uint8Array): Serve =>
  () => ({ status: 200, headers: [["content-type", "text/html; charset=utf-8"]], body: page });

export function answerRequests(
  browser: Session,
  answer: (request: PageRequest) => PageAnswer | undefined | Promise<PageAnswer | undefined>,
) {
  const shown = new Map<string, string>();
  browser.on("Fetch.requestPaused", async ({ requestId, request, frameId: frame, resourceType }) => {
    const url = request.url + (request.urlFragment ?? "");
    const isPage = resourceType === "Document";
    const found = await Promise.resolve({ url, frame, from: isPage ? (shown.get(frame) ?? "") : undefined })
      .then(answer)
      // A page cannot be told more than that there is nothing; whoever answers reports its own faults.
      .catch(() => undefined);
    // "Aborted" leaves a frame on the page that it shows, any other reason would put an error page there.
    const refuse = () =>
      browser.tell("Fetch.failRequest", { requestId, errorReason: isPage ? "Aborted" : "BlockedByClient" });
    if (!found) return refuse();
    if (isPage) shown.set(frame, url);
    const response = {
      requestId,
      responseCode: found.status,
      responseHeaders: found.headers.map(([name, value]) => ({ name, value })),
      body: Buffer.from(found.body).toString("base64"),
    };
    await browser.send("Fetch.fulfillRequest", response).catch(refuse);
  });
  return browser.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
}
