/** Where a window is on the screens: put there at its start, followed while the user moves it. */
import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { Session } from "./protocol.ts";

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where a window is, or where it returns to when it is no longer maximized. */
export interface Placement extends Bounds {
  maximized: boolean;
}

export interface PlacementOptions {
  /** Chooses the window's place from the work areas of all displays, the primary one first. */
  place?: (areas: Bounds[]) => Placement;
  /** A window that the user made smaller grows back to this, as far as its display allows. */
  minimum?: { width: number; height: number };
  onPlaced?: (placement: Placement) => void;
  onFullScreen?: (on: boolean) => void;
}

/** The height of a title bar, at most. */
const TITLE_BAR = 37;
/** On Linux the window manager draws it above a window's bounds, elsewhere it is within them. */
const aboveBounds = process.platform === "linux";

const contains = (area: Bounds, { x, y }: Pick<Bounds, "x" | "y">) =>
  x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height;

/** At the very top of a display nobody could reach a title bar above the bounds, to move or to close the window. */
export function belowTitleBar<P extends Bounds>(placement: P, areas: readonly Bounds[]): P {
  const area = areas.find((one) => contains(one, placement));
  if (placement.y !== area?.y) return placement;
  const height = Math.min(placement.height, area.height - TITLE_BAR);
  return { ...placement, y: area.y + TITLE_BAR, height };
}

/** How long the size must have been too small before it is mended: not while the user still drags the edge. */
const SETTLED_MS = 400;
const LAST_LOOK_MS = 1000;

export function WindowPlacement(browser: Session, page: Session, targetId: string, options: PlacementOptions) {
  const about = browser.send("Browser.getWindowForTarget", { targetId });
  // Whoever asks for the window later hears that there is none.
  about.catch(() => {});
  let placement: Placement = { x: 0, y: 0, width: 0, height: 0, maximized: false };
  let fullScreen = false;
  let tooSmall: NodeJS.Timeout | undefined;

  async function set(bounds: Protocol.Browser.Bounds) {
    const { windowId } = await about;
    await browser.send("Browser.setWindowBounds", { windowId, bounds });
  }
  async function get() {
    const { windowId } = await about;
    return (await browser.send("Browser.getWindowBounds", { windowId })).bounds;
  }

  async function workAreas() {
    const { screenInfos } = await page.send("Emulation.getScreenInfos").catch(ownScreen);
    return screenInfos
      .toSorted((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
      .map((s): Bounds => ({ x: s.availLeft, y: s.availTop, width: s.availWidth, height: s.availHeight }));
  }

  /** Browsers before version 141 tell only of the display that the window is on. */
  async function ownScreen() {
    const expression =
      "(({ availLeft, availTop, availWidth, availHeight }) => ({ availLeft, availTop, availWidth, availHeight }))(screen)";
    const { result } = await page.send("Runtime.evaluate", { expression, returnByValue: true });
    return { screenInfos: [result.value as Protocol.Emulation.ScreenInfo] };
  }

  async function growToMinimum({ x, y, width, height }: Bounds, minimum: { width: number; height: number }) {
    const areas = await workAreas();
    const area = areas.find((one) => contains(one, { x, y })) ?? areas[0]!;
    const titleBar = aboveBounds ? TITLE_BAR : 0;
    await set({
      width: Math.max(width, Math.min(minimum.width, area.width)),
      height: Math.max(height, Math.min(minimum.height, area.height - titleBar)),
    });
  }

  function keepMinimum(now: Bounds) {
    clearTimeout(tooSmall);
    const { minimum } = options;
    if (!minimum || (now.width >= minimum.width && now.height >= minimum.height)) return;
    // A window that is closed by then has no size to mend.
    tooSmall = setTimeout(() => void growToMinimum(now, minimum).catch(() => {}), SETTLED_MS);
  }

  function note(now: Omit<Protocol.Browser.Bounds, "windowState"> & { windowState?: string }) {
    if (now.windowState === "normal") {
      placement = { x: now.left!, y: now.top!, width: now.width!, height: now.height!, maximized: false };
      keepMinimum(placement);
    } else if (now.windowState === "maximized") placement = { ...placement, maximized: true };
    else return;
    options.onPlaced?.(placement);
  }

  return {
    async start() {
      if (!options.place) return;
      const areas = await workAreas();
      const wanted = options.place(areas);
      const { maximized, x, y, width, height } = process.platform === "linux" ? belowTitleBar(wanted, areas) : wanted;
      placement = { maximized, x, y, width, height };
      let now = await get();
      // The browser remembers that the window was maximized, but not from where. Only a normal one can be placed.
      if (now.windowState !== "normal") {
        await set({ windowState: "normal" });
        now = await get();
      }
      if (now.left !== x || now.top !== y || now.width !== width || now.height !== height) {
        await set({ left: x, top: y, width, height });
      }
      if (maximized) await set({ windowState: "maximized" });
    },

    /** Takes what the page saw: its outer bounds and whether it fills the screen. */
    async follow([x, y, width, height]: [number, number, number, number], isFullScreen: boolean) {
      if (isFullScreen !== fullScreen) {
        fullScreen = isFullScreen;
        options.onFullScreen?.(fullScreen);
      }
      const normal = !placement.maximized && !fullScreen;
      // A window that is just closing can no longer be asked; then the page's own last look counts.
      const now = await get().catch(() => ({
        left: x,
        top: y,
        width,
        height,
        windowState: normal ? "normal" : "gone",
      }));
      note(now);
    },

    /** Asks once more where the window is, but does not wait long for a browser that may be the reason for closing. */
    lastLook: () => Promise.race([get().then(note, () => {}), sleep(LAST_LOOK_MS, undefined, { ref: false })]),

    isFullScreen: () => fullScreen,

    /** Brings the window back from the task bar and before all others. */
    async focus() {
      if ((await get()).windowState === "minimized") await set({ windowState: "normal" });
      await page.send("Page.bringToFront");
    },
    minimize: () => set({ windowState: "minimized" }),
    async toggleMaximized() {
      await set({ windowState: (await get()).windowState === "maximized" ? "normal" : "maximized" });
    },
  };
}
export type WindowPlacement = ReturnType<typeof WindowPlacement>;
