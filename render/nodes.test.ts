import { expect, test } from "vitest";
import { br, inlineText, strong, textRun, textToInlines } from "./nodes.ts";

test.each([
  ["một — hai", [textRun("một, hai")]],
  ["một\n\nhai\n", [textRun("một"), br, br, textRun("hai"), br]],
  ["Cho $x$$$y$$", [textRun("Cho "), { t: "math", tex: "x" }, { t: "math", tex: "y", display: true }]],
])("the nodes of %j", (text, nodes) => expect(textToInlines(text)).toStrictEqual(nodes));

test("the plain text of nodes", () => expect(inlineText([strong("A.", br), ...textToInlines("$x^2$")])).toBe("A. x^2"));
