/** Opens the application from the sources. */

import { main } from "#main/entry.ts";
import { userDataFolder } from "#main/host/app-paths.ts";
import { startDevBackend } from "./backend/server.ts";
import { buildPages, ensureBrowser } from "./prepare.ts";

const obstacle = ensureBrowser() ?? buildPages();
if (obstacle) {
  console.error(`\n${obstacle}`);
  process.exit(1);
}

/** About as long as a teacher needs to see that a job runs. */
const PACE_MS = 1200;

const backend = process.env.BACKEND_URL?.trim() ? undefined : await startDevBackend({ paceMs: PACE_MS });
if (backend) {
  console.log(`[Lessora] The development backend answers in place of an AI: its content is made up, for demonstration.
For real answers, choose "claude" or "codex" under Cài đặt > Nguồn AI,
or start with BACKEND_URL and LESSORA_ACCESS_TOKEN of a real service.`);
}
await main({ userData: userDataFolder(), backend });
