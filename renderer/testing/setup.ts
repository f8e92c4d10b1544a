/** Runs before every test file, and prepares those that draw screens. */
import { beforeEach } from "vitest";

if (typeof document !== "undefined") {
  // What a screen is waited for may take more than the usual second on a busy machine.
  (await import("@testing-library/react")).configure({ asyncUtilTimeout: 15_000 });
  // What one test left unsaved would be taken up by the next.
  beforeEach(() => localStorage.clear());
}
