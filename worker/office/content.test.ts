import { expect, test } from "vitest";
import { descriptionOf } from "./content.ts";

test.each([
  ["C:\\Users\\Lan Anh\\AppData\\Local\\Temp\\h1.PNG", ""],
  ["https://example.com/images?q=te-bao", ""],
  ["image1.png", ""],
  ["Screenshot 2024-05-01 at 10.20.png", ""],
  ["Description: C:\\Bài giảng\\h1.jpg", ""],
  ["A picture containing text\n\nDescription automatically generated", ""],
  [" Tế bào, theo https://example.com ", "Tế bào, theo https://example.com"],
  ["Tế bào, theo https://example.com/1.png", "Tế bào, theo https://example.com/1.png"],
])("the description %j of a picture is read as %j", (description, text) => {
  expect(descriptionOf(undefined, description)).toBe(text);
});
