/*
 * Runs the choice over a folder of empty executables that is both profile and PATH, so the note
 * that one choice writes there is read by the next.
 */
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { BrowserChoice } from "./browser-choice.ts";
import { BrowserError } from "./browser-error.ts";

test.runIf(process.platform === "linux")("each browser is tried once, and the one that served comes first", () => {
  const folder = mkdtempSync(join(tmpdir(), "choice-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [chrome, edge] = [join(folder, "google-chrome-stable"), join(folder, "microsoft-edge")];
  for (const program of [chrome, edge]) writeFileSync(program, "", { mode: 0o755 });
  // A second name for the same program: giving way once must lead past it to Edge.
  symlinkSync(chrome, join(folder, "google-chrome"));
  const choose = () => BrowserChoice(folder, undefined, { PATH: folder });

  const first = choose();
  // The computer that runs this test may have a browser of its own.
  if (first.executable() !== chrome) first.giveWay(new BrowserError("ended"));
  // "busy" would hold for every browser, so it is thrown straight back and the choice stays where
  // it is.
  expect(() => first.giveWay(new BrowserError("busy"))).toThrow("still uses");
  first.giveWay(new BrowserError("old"));
  expect(first.executable()).toBe(edge);
  first.keep();
  // With none left, "old" outranks the later "silent" and is told.
  expect(() => first.giveWay(new BrowserError("silent"))).toThrow("too old");

  expect(choose().executable()).toBe(edge);
});
