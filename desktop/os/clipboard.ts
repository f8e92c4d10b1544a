import type { Session } from "../protocol.ts";

/**
 * Puts a text on the system's clipboard, as if the user had copied it in the page. So it works on every system without
 * a program that would have to stay alive for the text to remain.
 */
export async function copyText(page: Session, text: string) {
  // A page may only write while it has the focus. The user may have gone to another window meanwhile.
  await page.send("Emulation.setFocusEmulationEnabled", { enabled: true });
  try {
    const expression = `navigator.clipboard.writeText(${JSON.stringify(text)})`;
    const { exceptionDetails } = await page.send("Runtime.evaluate", { expression, awaitPromise: true });
    if (exceptionDetails) throw new Error(`Not copied: ${exceptionDetails.exception?.description}`);
  } finally {
    page.tell("Emulation.setFocusEmulationEnabled", { enabled: false });
  }
}
