import { spawn } from "node:child_process";
import { once } from "node:events";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { openBus } from "./dbus.ts";

const FILE_MANAGER = {
  to: "org.freedesktop.FileManager1",
  path: "/org/freedesktop/FileManager1",
  interface: "org.freedesktop.FileManager1",
};

async function askFileManager(path: string) {
  const bus = await openBus();
  const values = [[pathToFileURL(path).href], ""];
  await bus.call({ ...FILE_MANAGER, member: "ShowItems", types: "ass", values }).finally(bus.close);
}

function programFor(path: string): [program: string, args: string[]] {
  if (process.platform === "darwin") return ["/usr/bin/open", ["-R", path]];
  // This program has its own way of quoting. No file name holds a quotation mark there.
  if (process.platform === "win32") return ["explorer.exe", [`/select,"${path.replaceAll('"', "")}"`]];
  // Not every file manager can select a file; each one shows a folder.
  return ["xdg-open", [dirname(path)]];
}

/** Shows a file, selected, in the system's file manager. Rejects when there is none. */
export async function showInFolder(path: string) {
  if (process.platform === "linux") {
    const shown = await askFileManager(path).then(
      () => true,
      () => false,
    );
    if (shown) return;
  }
  const [program, args] = programFor(path);
  const child = spawn(program, args, { detached: true, stdio: "ignore", windowsVerbatimArguments: true });
  await once(child, "spawn");
  child.unref();
}
