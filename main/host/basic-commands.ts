import type { AppCore } from "./app-core.ts";
import { wrapCommands } from "./command-host.ts";

export const basicCommands = ({ platform, shell }: Pick<AppCore, "platform" | "shell">) =>
  wrapCommands({
    ping: ({ text }) => ({ echo: text }),
    copyText: async ({ text }) => {
      await shell.copyText(text);
      return {};
    },
    /** A Mac has its menu at the top of the screen. */
    showAppMenu: (at) => {
      if (platform !== "darwin") shell.showAppMenu(at);
      return {};
    },
  });
