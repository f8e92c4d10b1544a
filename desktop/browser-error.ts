/** Why no window can be opened. Whoever shows it to the user words it by its reason. */
export class BrowserError extends Error {
  override name = "BrowserError";
  /**
   * Its type comes from the keys of `REASONS`, so a new reason needs an entry there and nothing
   * else here.
   */
  reason: keyof typeof REASONS;
  constructor(reason: keyof typeof REASONS, detail = "") {
    // A detail follows the sentence: "old" with "Chrome/120" gives "The browser of this computer
    // is too old. Chrome/120".
    super(detail ? `${REASONS[reason]} ${detail}` : REASONS[reason]);
    this.reason = reason;
  }
}

/**
 * Declared after the class that reads it, which works because the constructor runs only once this
 * module has loaded.
 */
const REASONS = {
  missing: "There is no Chromium, Chrome or Edge on this computer.",
  policy:
    "The administrator of this computer forbids to drive its browsers: policy RemoteDebuggingAllowed or DeveloperToolsAvailability.",
  blocked: "The administrator of this computer forbids the address of the page: policy URLBlocklist.",
  display: "There is no display to open a window on.",
  old: "The browser of this computer is too old.",
  busy: "Another program still uses the browser's profile folder.",
  silent: "The browser does not answer.",
  ended: "The browser ended as soon as it was started.",
};
