/** Opens the application from the sources. */

import { main } from "#main/entry.ts";
import { userDataFolder } from "#main/host/app-paths.ts";
import { buildInterface, ensureBrowser } from "./prepare.ts";

const obstacle = ensureBrowser() ?? buildInterface();
if (obstacle) {
  console.error(`\n${obstacle}`);
  process.exit(1);
}
// The development backend starts here, unless BACKEND_URL names another one.
await main({ userData: userDataFolder() });
