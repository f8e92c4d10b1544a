/** `npm start`: opens the application, and on the first start brings all that it needs. */
import { continueWith, giveUp } from "./dependencies.mjs";

if (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  giveUp("There is no display to open a window on. Start Lessora from a terminal of your desktop.");
}
await continueWith("open.ts");
