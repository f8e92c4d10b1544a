/*
 * Plays the bus of a desktop whose portal loses its owner just after the call, and expects the
 * waiting dialog to reject instead of hanging.
 */
import { expect, test, vi } from "vitest";
import type { BusSignal } from "./dbus.ts";
import { askPortal } from "./portal.ts";

// A bus on which the desktop's service accepts the call, and dies.
vi.mock("./dbus.ts", () => ({
  async openBus() {
    const listeners: ((signal: BusSignal) => void)[] = [];
    function tellOwner(from: string, to: string) {
      const values = ["org.freedesktop.portal.Desktop", from, to];
      for (const listener of listeners) listener({ path: "/", member: "NameOwnerChanged", values });
    }
    return {
      gone: new Promise(() => {}),
      listen: (_: string, listener: (typeof listeners)[number]) => listeners.push(listener),
      // The call returns first and the signal follows; an empty new owner means that nobody holds
      // the name any more.
      call: () => void setImmediate(tellOwner, ":1.7", ""),
      close() {},
    };
  },
}));

test("a dialog that dies with the desktop's service is not waited for", () =>
  expect(askPortal("OpenFile", "", "Word", [])).rejects.toThrow("The dialog has died."));
