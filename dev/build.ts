/** `npm run build`: builds the pages that are stale. */
import { buildPages } from "./prepare.ts";

const obstacle = buildPages();
if (obstacle) {
  console.error(obstacle);
  process.exitCode = 1;
}
