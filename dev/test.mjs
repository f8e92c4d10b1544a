/** `npm test`: types, lint and all tests. Words after `--` choose test files, as in `npm test -- desktop`. */
import { continueWith } from "./dependencies.mjs";

await continueWith("check.ts");
