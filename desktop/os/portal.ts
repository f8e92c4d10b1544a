/** The file dialogs that a Linux desktop offers to every program, over its message bus. */
import { randomBytes } from "node:crypto";
import { fileURLToPath } from "node:url";
import { type BusValue, openBus } from "./dbus.ts";

const PORTAL = { to: "org.freedesktop.portal.Desktop", path: "/org/freedesktop/portal/desktop" };
const REQUEST = "org.freedesktop.portal.Request";

/**
 * The chosen path, or null when the user cancelled. Rejects when the desktop has no such dialogs. The dialog stays in front
 * of the window `parent`, if one is named.
 */
export async function askPortal(
  member: "OpenFile" | "SaveFile",
  parent: string,
  title: string,
  options: [name: string, value: [type: string, value: BusValue]][],
): Promise<string | null> {
  const bus = await openBus();
  try {
    const token = `t${randomBytes(8).toString("hex")}`;
    const answered = Promise.withResolvers<readonly BusValue[]>();
    await bus.listen(REQUEST, ({ path, member, values }) => {
      if (member === "Response" && path.endsWith(`/${token}`)) answered.resolve(values);
    });
    // A desktop service that dies with its dialog never answers, and no other dialog could be opened after it.
    const died = Promise.withResolvers<never>();
    died.promise.catch(() => {});
    await bus.listen("org.freedesktop.DBus", ({ member, values: [name, , owner] }) => {
      if (member === "NameOwnerChanged" && name === PORTAL.to && !owner) died.reject(new Error("The dialog has died."));
    });
    const values = [parent, title, [["handle_token", ["s", token]], ...options]];
    await bus.call({ ...PORTAL, interface: "org.freedesktop.portal.FileChooser", member, types: "ssa{sv}", values });
    const [response, results] = await Promise.race([answered.promise, died.promise, bus.gone]);
    const uris = new Map(results as [string, BusValue][]).get("uris") as string[] | undefined;
    return response === 0 && uris?.[0] ? fileURLToPath(uris[0]) : null;
  } finally {
    bus.close();
  }
}
