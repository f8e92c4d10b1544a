/**
 * An application's own URL schemes. The browser knows only its own, so in a page `scheme://host/path` is written
 * `https://host.scheme.invalid/path`, an address that exists nowhere else. Everything on this side sees the first form.
 */

/** What a page writes for an address of an application's scheme. */
export const pageAddress = (address: string) =>
  address.replace(/^([a-z][a-z0-9-]*):\/\/([^/?#]+)/, "https://$2.$1.invalid");

/** The address that a page meant. */
export function ownAddress(url: string, schemes: readonly string[]) {
  const [, host, scheme, rest] = /^https:\/\/([^/?#@:]+)\.([a-z][a-z0-9-]*)\.invalid(?=[/?#]|$)(.*)$/s.exec(url) ?? [];
  return scheme && schemes.includes(scheme) ? `${scheme}://${host}${rest}` : url;
}
