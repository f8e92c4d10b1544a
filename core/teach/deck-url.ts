/** The address of a slide deck's page: "lx-deck://doc/" and a UUID. Only the application itself knows and serves it. */

const UUID_PATH = /^\/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

const parse = (text: string) => (URL.canParse(text) ? new URL(text) : null);

/** The canonical address, without a fragment, or null for a text that is none. */
export function parseDeckUrl(text: string): string | null {
  const url = parse(text);
  if (url?.protocol !== "lx-deck:" || url.host !== "doc" || url.search !== "" || !UUID_PATH.test(url.pathname))
    return null;
  return `lx-deck://doc${url.pathname}`;
}

/** Whether the text has the scheme at all, whatever it names. */
export const isDeckUrl = (text: string) => parse(text)?.protocol === "lx-deck:";

/**
 * What a frame's `src` must be to show the page: the window's browser does not know the scheme. Each page has a host of
 * its own, and with it a process: a slide in an endless loop freezes no other frame.
 */
export const deckFrameSource = (deckUrl: string) =>
  deckUrl.replace(/^lx-deck:\/\/doc\/([\w-]+)/, "https://$1.doc.lx-deck.invalid/$1");
