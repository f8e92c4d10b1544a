/**
 * An application's own URL schemes. The browser knows only its own, so in a page `scheme://host/path` is written
 * `https://host.scheme.invalid/path`, an address that exists nowhere else. Everything on this side sees the first form.
 * A label before the host is left out of it: a frame that is written `https://label.host.scheme.invalid/path` gets a process
 * of its own, so that it cannot freeze the others.
 */

/** The address that a page meant. */
export function ownAddress(url: string, schemes: readonly string[]) {
  const [, host, scheme, rest] =
    /^https:\/\/(?:[\w-]+\.)?([\w-]+)\.([a-z][a-z0-9-]*)\.invalid(?=[/?#]|$)(.*)$/s.exec(url) ?? [];
  return scheme && schemes.includes(scheme) ? `${scheme}://${host}${rest}` : url;
}
