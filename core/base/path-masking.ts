/** Keeps the paths of this machine, and with them its user's name, out of the reports that are sent to the backend. */

/**
 * A path ends at white space, a quotation mark or an angle bracket. Paths that are no user's need a second segment and
 * no brace or dollar sign, so that TeX stays: `$f:\alpha\beta$` names no file.
 */
const FILE_URL = /file:\/\/[^\s"'<>]*/;
const HOME_FOLDER = /\/(?:Users|home)\/[^\s"'<>]*/;
const WINDOWS_USER_FOLDER = /(?<![A-Za-z])[A-Za-z]:[\\/]Users[\\/][^\s"'<>]*/;
const DRIVE_PATH = /(?<![A-Za-z])[A-Za-z]:[\\/](?:[^\s"'<>\\/{}$]+[\\/])+[^\s"'<>\\/{}$]+(?=[\s"'<>]|$)/;
const NETWORK_SHARE = /\\\\[A-Za-z0-9._-]+\\[^\s"'<>\\/{}$]+(?=[\\/\s"'<>]|$)[^\s"'<>]*/;

/** As above, and the user's name may hold blanks when a folder or file follows it. */
const WINDOWS_USER_NAME =
  /(?<![A-Za-z])[A-Za-z]:[\\/]Users(?<separator>[\\/])(?:[^"'<>:{}$\\/\r\n]*[^\s"'<>:{}$\\/]\k<separator>)?[^\s"'<>]*/;

const anyOf = (patterns: RegExp[], flags: string) =>
  new RegExp(patterns.map((pattern) => pattern.source).join("|"), flags);

const PATH_PATTERN = anyOf([FILE_URL, HOME_FOLDER, WINDOWS_USER_FOLDER, DRIVE_PATH, NETWORK_SHARE], "i");
const MASKED_PATTERN = anyOf([FILE_URL, HOME_FOLDER, WINDOWS_USER_NAME, DRIVE_PATH, NETWORK_SHARE], "gi");

export const containsPath = (text: string) => PATH_PATTERN.test(text);

/** Masks every path. What stood before a masked path may only now end like one, so this goes on until none is left. */
export function redactPaths(text: string) {
  let masked = text;
  while (containsPath(masked)) masked = masked.replace(MASKED_PATTERN, "<đường dẫn>");
  return masked;
}

const PATH_HINT_PATTERN = /(?<![A-Za-z])[A-Za-z]:[\\/]|\\\\|file:\/\/|\/Users\/|\/home\//i;

/** Finds more than `containsPath`, TeX too: for lines of a log, which nobody reads again before they are sent. */
export const looksLikePath = (text: string) => PATH_HINT_PATTERN.test(text);
