/** Where the maker's servers are. The environment may name others, for development and for tests. */

import { backendAddress, updateFeedAddress } from "./build-settings.ts";

type Environment = Readonly<Record<string, string | undefined>>;

/** An HTTP address without the slashes at its end; nothing for any other text. */
function serverAddress(text = "") {
  const address = text.trim();
  const url = URL.parse(address);
  return url && /^https?:$/.test(url.protocol) && url.host !== "" ? address.replace(/\/+$/, "") : undefined;
}

/** The service that answers the AI work. */
export function backendUrl(env: Environment): { url: string; source: "env" | "default" } {
  const url = serverAddress(env.BACKEND_URL);
  return url === undefined ? { url: backendAddress, source: "default" } : { url, source: "env" };
}

/** The folder of the update feed; ends in a slash. */
export function updateFeedUrl(env: Environment) {
  const url = serverAddress(env.UPDATE_FEED_URL);
  return url === undefined ? updateFeedAddress : `${url}/`;
}

/** Warns a developer whose run would use up a real account. */
export function devBackendWarning({
  isPackaged,
  url,
  source,
}: { isPackaged: boolean } & ReturnType<typeof backendUrl>) {
  if (isPackaged || source === "env") return undefined;
  return `[Lessora] This development run talks to the production backend ${url}. Set BACKEND_URL to use a local backend.`;
}
