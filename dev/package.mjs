/** `npm run package`: the builds that a teacher installs. `package/command.ts` tells its options. */
import { continueWith } from "./dependencies.mjs";

await continueWith("package/command.ts");
