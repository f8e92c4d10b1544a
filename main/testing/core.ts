/** A real core over a store in a temporary folder, for tests of services. */
import { onTestFinished } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { type CoreInputs, createAppCore } from "../host/app-core.ts";
import { AppPaths } from "../host/app-paths.ts";
import { testInputs } from "./inputs.ts";

/** Its store is closed and removed when the test ends. */
export function testCore(inputs: Partial<CoreInputs> = {}) {
  const core = createAppCore({ ...testInputs(inputs.paths ?? AppPaths(testFolder())), ...inputs });
  onTestFinished(() => core.store.close());
  return core;
}
