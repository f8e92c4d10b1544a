/*
 * Checks the two JSON files of the application, the machine settings and the app state, by writing
 * good and damaged content to a test folder and reading it back. Reading falls back to defaults
 * member by member, while writing refuses a wrong value. How long chats are kept gets its own
 * test, since a default there could lead to chats being deleted.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "../testing/store.ts";
import { isChatRetentionKnown, readMachineSettings, writeMachineSettings } from "./machine-settings.ts";
import { readAppState, writeAppState } from "./state.ts";

test("machine settings: valid members count, others have their defaults", () => {
  const path = join(testFolder(), "new", "machine-settings.json");
  const defaults = readMachineSettings(path);
  expect(defaults).toMatchObject({ theme: "system", aiSource: "server", chatRetentionDays: 90 });

  expect(writeMachineSettings(path, { aiSource: "codex", theme: undefined })).toEqual({
    ...defaults,
    aiSource: "codex",
  });
  expect(Object.keys(JSON.parse(readFileSync(path, "utf8")))).toEqual(Object.keys(defaults));
  const bad = { zoom: 2, theme: "pink", storeDir: "" } as never;
  expect(() => writeMachineSettings(path, bad)).toThrow("invalid input: theme, storeDir, zoom");

  // A leading byte order mark must not break the parse. Only theme falls back to its default; the
  // valid aiSource stays, and the unknown zoom is dropped.
  writeFileSync(path, `\uFEFF${JSON.stringify({ theme: "pink", aiSource: "claude", zoom: 2 })}`);
  expect(readMachineSettings(path)).toEqual({ ...defaults, aiSource: "claude" });
});

test.each([
  ["missing", undefined, true],
  ["silent on it", "{}", true],
  ["cut off", '{"chatRetentionDays": nu', false],
  ["of a newer release", '{"chatRetentionDays": 365}', false],
])("no chat is deleted for its age when the settings file does not tell the age: %s", (_, content, known) => {
  const path = join(testFolder(), "machine-settings.json");
  if (content !== undefined) writeFileSync(path, content);
  expect(isChatRetentionKnown(path)).toBe(known);
  expect(readMachineSettings(path).chatRetentionDays).toBe(90);
  // With the age unknown, a write of another member stores null instead of the default 90. Null is
  // a valid value, so from then on the age counts as known.
  expect(writeMachineSettings(path, { theme: "dark" }).chatRetentionDays).toBe(known ? 90 : null);
  expect(isChatRetentionKnown(path)).toBe(true);
});

test("a settings file that cannot be read at all", () => {
  const path = join(testFolder(), "machine-settings.json");
  // A folder in the file's place makes the read fail with an error other than not found, so it is
  // not taken for a missing file.
  mkdirSync(path);
  expect(isChatRetentionKnown(path)).toBe(false);
  expect(readMachineSettings(path).theme).toBe("system");
});

test("app state: each writer changes its own member", () => {
  const path = join(testFolder(), "new", "app-state.json");
  const window = { x: 0, y: -5, width: 400, height: 300, maximized: false };
  expect(readAppState(path)).toEqual({ window: null, server: null });
  writeAppState(path, { window });
  expect(writeAppState(path, { server: { level: 1 } })).toEqual({ window, server: { level: 1 } });
  // The least width is 400. On writing, 300 throws; read from the file below, it costs only the
  // window, and server is kept.
  expect(() => writeAppState(path, { window: { ...window, width: 300 } })).toThrow("invalid input: window.width");
  expect(writeAppState(path, { window: null })).toEqual({ window: null, server: { level: 1 } });

  writeFileSync(path, JSON.stringify({ window: { ...window, width: 300 }, server: 7 }));
  expect(readAppState(path)).toEqual({ window: null, server: 7 });
  writeFileSync(path, "{}");
  expect(readAppState(path)).toEqual({ window: null, server: null });
  writeFileSync(path, "[]");
  expect(readAppState(path)).toEqual({ window: null, server: null });
});
