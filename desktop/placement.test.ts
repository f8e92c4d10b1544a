/*
 * Checks the arithmetic that moves a window below its title bar, then the order of the commands
 * that place one, against a fake session that keeps the window's state between calls.
 */
import { expect, test } from "vitest";
import { belowTitleBar, WindowPlacement } from "./placement.ts";
import type { Session } from "./protocol.ts";

const areas = [
  { x: 0, y: 0, width: 1440, height: 900 },
  { x: 1440, y: 30, width: 1920, height: 1050 },
];

// The first row starts at the top of its display, so y becomes 0 + 37 and the height 900 - 37 =
// 863. In the second, 600 already fits into 1050 - 37 and stays.
test.each([
  ["filling a display", [0, 0, 1440, 900], [0, 37, 1440, 863]],
  ["at the top of the second", [1500, 30, 1280, 600], [1500, 67, 1280, 600]],
  ["where its title bar shows", [0, 20, 1440, 880], [0, 20, 1440, 880]],
])("a window %s can be moved", (_, [x, y, width, height], expected) => {
  expect(Object.values(belowTitleBar({ x: x!, y: y!, width: width!, height: height! }, areas))).toEqual(expected);
});

test("a window that the browser opens maximized returns to the place that it was given", async () => {
  const asked: object[] = [];
  let windowState = "maximized";
  /** Like a browser, it moves no window that is maximized. */
  async function send(method: string, { bounds }: { bounds?: { left?: number; windowState?: string } } = {}) {
    if (method === "Emulation.getScreenInfos") {
      return { screenInfos: [{ isPrimary: true, availLeft: 0, availTop: 0, availWidth: 1440, availHeight: 900 }] };
    }
    if (!bounds) return { windowId: 1, bounds: { left: 0, top: 0, width: 1440, height: 900, windowState } };
    if (bounds.left !== undefined && windowState !== "normal") throw new Error("restore it to normal state first");
    windowState = bounds.windowState ?? windowState;
    return asked.push(bounds);
  }
  const session = { send } as unknown as Session;
  // Its y is not the display's top, so the same bounds are expected on Linux too.
  const place = () => ({ x: 50, y: 60, width: 700, height: 500, maximized: true });
  await WindowPlacement(session, session, "", { place }).start();
  // The request left out here is the one that restored the window to normal.
  expect(asked.slice(1)).toEqual([{ left: 50, top: 60, width: 700, height: 500 }, { windowState: "maximized" }]);
});
