/** Deck pages are never written to disk: the newest few are kept here, and frames get them by address. */
import { randomUUID } from "node:crypto";
import { isDeckUrl, parseDeckUrl } from "#core/teach/deck-url.ts";

/** Written into every deck page and sent with it: scripts run, and reach nothing outside the page. */
export const deckContentSecurityPolicy = [
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  "font-src data:",
  "img-src data: blob:",
  "connect-src 'none'",
  "media-src 'none'",
  "frame-src 'none'",
  "worker-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

/** A page lives until `capacity` newer ones came; reading it does not keep it longer. */
export function DeckDocStore(capacity = 8) {
  const pages = new Map<string, string>();
  return {
    /** The address of a new entry, also for a page that is stored already. */
    put(page: string) {
      const address = `lx-deck://doc/${randomUUID()}`;
      pages.set(address, page);
      for (const oldest of pages.keys()) {
        if (pages.size <= capacity) break;
        pages.delete(oldest);
      }
      return address;
    },
    get: (address: string) => pages.get(parseDeckUrl(address) ?? ""),
  };
}
export type DeckDocStore = ReturnType<typeof DeckDocStore>;

/** Answers every address of the scheme "lx-deck". */
export function serveDeckScheme(docs: Pick<DeckDocStore, "get">) {
  return (address: string) => {
    const page = docs.get(address);
    const headers: [string, string][] = [
      ["content-security-policy", deckContentSecurityPolicy],
      ["content-security-policy", "sandbox allow-scripts"],
      ["x-content-type-options", "nosniff"],
      ["content-type", `text/${page === undefined ? "plain" : "html"}; charset=utf-8`],
    ];
    return { status: page === undefined ? 404 : 200, headers, body: page ?? "" };
  };
}

/** A frame may be pointed at a deck page once, and then only load that same page again. */
export function isAllowedDeckNavigation(current: string, target: string) {
  const page = parseDeckUrl(target);
  return page !== null && (!isDeckUrl(current) || parseDeckUrl(current) === page);
}
