/** Started by `shell.ts` as a process of its own: opens the application, clicks a button, and says when it was heard. */
import { start } from "#main/entry.ts";

const app = await start({ userData: process.argv[2]!, headless: true });
if (!app) throw new Error("The application runs already.");
const { clickFirstButton } = await import("./click.ts");
await clickFirstButton(app.browser);
console.log("clicked");
await app.quit();
process.exit(0);
