/** Opens the application from the sources. */

import { main } from "#main/entry.ts";
import { userDataFolder } from "#main/host/app-paths.ts";
import { buildPages, ensureBrowser } from "./prepare.ts";

const obstacle = ensureBrowser() ?? buildPages();
if (obstacle) {
  console.error(`\n${obstacle}`);
  process.exit(1);
}
// The development backend starts here, unless BACKEND_URL names another one.
await main({ userData: userDataFolder() });
