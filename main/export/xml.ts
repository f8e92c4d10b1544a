/** Text on its way into the XML of an Office package. */

/** With the flag `u` a surrogate matches only where it stands alone. */
const FORBIDDEN = /[\0-\x08\v\f\x0e-\x1f\ufffe\uffff\ud800-\udfff]/gu;

/** XML has no way to write these characters, escaped or not. */
export const stripInvalidXml = (text: string) => text.replace(FORBIDDEN, "");

const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

/** Fit for an element's content and for an attribute in double quotes. */
export const escapeXml = (text: string) => stripInvalidXml(text).replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);

export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
