/*
 * Checks that a picture's program-made descriptions give an empty string.
 */
import { expect, test } from "vitest";
import { descriptionOf } from "./content.ts";

// An address rejects a description only at its start, so the last row survives, trimmed.
test.each([
  ["C:\\Users\\Lan Anh\\AppData\\Local\\Temp\\h1.PNG", ""],
  ["https://example.com/images?q=te-bao", ""],
  ["image1.png", ""],
  ["A picture containing text\n\nDescription automatically generated", ""],
  [" Tế bào, theo https://example.com ", "Tế bào, theo https://example.com"],
])("the description %j of a picture is read as %j", (description, text) => {
  expect(descriptionOf(undefined, description)).toBe(text);
});
