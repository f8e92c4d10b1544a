/** On this machine nobody can listen in. */
const isSafe = ({ protocol, hostname }: URL) =>
  protocol === "https:" || /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname);

/** A server that sends fewer bytes than this before its time is up counts as silent: no step may take for ever. */
const SIGN_OF_LIFE = 10_000;

/**
 * The bytes of a file on the update feed from the place `from` on, as they arrive. Throws when the server is silent for
 * too long or sends more than `most` bytes.
 */
export async function* feedBytes(address: URL, { from = 0, most, silenceMs }: FeedLimits) {
  if (!isSafe(address)) throw new Error("the update feed is not on a secure server");
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), silenceMs);
  try {
    const response = await fetch(address, {
      signal: silence.signal,
      redirect: "error",
      cache: "no-store",
      headers: from > 0 ? { range: `bytes=${from}-` } : {},
    });
    if (!response.ok || !response.body) throw new Error(`the update feed answers ${response.status}`);
    // A server that cannot begin in the middle sends everything.
    let place = response.status === 206 ? from : 0;
    let heard = 0;
    for await (const bytes of response.body) {
      heard += bytes.length;
      if (heard >= SIGN_OF_LIFE) {
        heard = 0;
        timer.refresh();
      }
      const known = from - place;
      place += bytes.length;
      if (place > most) throw new Error("the update feed sends more than it should");
      if (place > from) yield known > 0 ? bytes.subarray(known) : bytes;
    }
  } finally {
    clearTimeout(timer);
  }
}

interface FeedLimits {
  from?: number;
  most: number;
  silenceMs: number;
}
