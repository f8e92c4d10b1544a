/** The system's own dialogs for opening and saving a file. */
import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { extname, join, normalize, parse } from "node:path";
import type { BusValue } from "./dbus.ts";
import { askPortal } from "./portal.ts";
import { run, runAppleScript, runPowerShell } from "./run.ts";

/** One kind of file, such as "Word" with "docx". Extensions have no dot. */
export interface FileKind {
  filterName: string;
  extensions: string[];
}

/** This system has nothing to show a dialog with. */
export class DialogUnavailable extends Error {
  override name = "DialogUnavailable";
}

/** Another dialog still waits for its answer. */
export class DialogOpen extends Error {
  override name = "DialogOpen";
}

/** What a save dialog offers first. Without a folder it starts in the documents folder. */
interface SaveAt {
  folder?: string;
  name: string;
}

/** The folder that the desktop's settings name, else "Documents". */
export function documentsFolder(home = homedir(), config = process.env.XDG_CONFIG_HOME || join(home, ".config")) {
  let folder = join(home, "Documents");
  try {
    const [, value] = /^XDG_DOCUMENTS_DIR="(.*)"$/m.exec(readFileSync(join(config, "user-dirs.dirs"), "utf8")) ?? [];
    if (value) folder = normalize(value.replace(/\\(.)/g, "$1").replace(/^\$HOME/, home));
  } catch {
    // Only Linux desktops have this file.
  }
  return existsSync(folder) ? folder : home;
}

const APPLE_OPEN = `
on run argv
  tell me to activate
  try
    return POSIX path of (choose file of type argv)
  on error number -128
    return ""
  end try
end run`;

const APPLE_SAVE = `
on run argv
  tell me to activate
  try
    return POSIX path of (choose file name default location (POSIX file (item 1 of argv)) default name (item 2 of argv))
  on error number -128
    return ""
  end try
end run`;

const WINDOWS_OPEN = `
$dialog = New-Object Windows.Forms.OpenFileDialog -Property @{ Filter = $data.filter }
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer $dialog.FileName }`;

const WINDOWS_SAVE = `
$folder = if ($data.folder) { $data.folder } else { [Environment]::GetFolderPath('MyDocuments') }
$dialog = New-Object Windows.Forms.SaveFileDialog -Property @{ Filter = $data.filter; InitialDirectory = $folder; FileName = $data.name }
if ($dialog.ShowDialog($owner) -eq 'OK') { Answer $dialog.FileName }`;

/** Patterns for systems that tell capitals apart: a file from Windows may well be called "DE.DOCX". */
const patterns = (extensions: string[]) => extensions.flatMap((one) => [`*.${one}`, `*.${one.toUpperCase()}`]);

async function askZenity({ filterName, extensions }: FileKind, at?: Required<SaveAt>) {
  const filter = `--file-filter=${filterName.replaceAll("|", " ")} | ${patterns(extensions).join(" ")}`;
  const saving = at ? ["--save", "--confirm-overwrite", `--filename=${join(at.folder, at.name)}`] : [];
  const { code, output, complaints } = await run("zenity", [
    "--file-selection",
    `--title=${filterName}`,
    filter,
    ...saving,
  ]);
  // 1 is a cancelled dialog, or none at all.
  if (code > 1 || /open display/i.test(complaints)) throw new Error(complaints.trim());
  return output.replace(/\n$/, "");
}

function askDesktop({ filterName, extensions }: FileKind, at?: Required<SaveAt>, parent = "") {
  const globs: BusValue = patterns(extensions).map((glob) => [0, glob]);
  const filters: [string, [string, BusValue]] = ["filters", ["a(sa(us))", [[filterName, globs]]]];
  if (!at) return askPortal("OpenFile", parent, filterName, [filters]);
  const folder: BusValue = [...Buffer.from(`${at.folder}\0`)];
  return askPortal("SaveFile", parent, filterName, [
    filters,
    ["current_name", ["s", at.name]],
    ["current_folder", ["ay", folder]],
  ]);
}

/** The window in which the user has just asked for the dialog, as the desktop names it. Only X11 tells. */
async function activeWindow() {
  const told = await run("xprop", ["-root", "_NET_ACTIVE_WINDOW"]).catch(() => undefined);
  const id = /# 0x([1-9a-f][0-9a-f]*)/.exec(told?.output ?? "")?.[1];
  return id && `x11:${id}`;
}

/** Only the desktop's own dialog can be kept in front of a window. Either of the two may be missing. */
async function askLinux(kind: FileKind, at?: Required<SaveAt>) {
  const parent = await activeWindow();
  if (parent) return askDesktop(kind, at, parent).catch(() => askZenity(kind, at));
  return askZenity(kind, at).catch(() => askDesktop(kind, at));
}

/** Opens a dialog for saving when it is told where to start, else for opening. */
async function askSystem(kind: FileKind, start?: SaveAt): Promise<string | null> {
  const at = start && { folder: documentsFolder(), ...start };
  if (process.platform === "linux") {
    if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) throw new Error("There is no display.");
    return (await askLinux(kind, at)) || null;
  }
  const filter = `${kind.filterName.replaceAll("|", " ")}|${kind.extensions.map((one) => `*.${one}`).join(";")}`;
  const { code, output, complaints } = await (process.platform === "darwin"
    ? runAppleScript(at ? APPLE_SAVE : APPLE_OPEN, at ? [at.folder, at.name] : kind.extensions)
    : runPowerShell(at ? WINDOWS_SAVE : WINDOWS_OPEN, { filter, ...start }));
  if (code !== 0) throw new Error(complaints.trim());
  return output.replace(/\n$/, "") || null;
}

let isOpen = false;

/** One at a time: a dialog is another program's window, and the window behind it still takes clicks. */
async function ask(kind: FileKind, start?: SaveAt) {
  if (isOpen) throw new DialogOpen();
  isOpen = true;
  try {
    return await askSystem(kind, start);
  } catch (error) {
    // The program that shows it may be missing, or forbidden on this computer.
    throw new DialogUnavailable((error as Error).message);
  } finally {
    isOpen = false;
  }
}

/** The one existing file that was chosen, or null. */
export const showOpenDialog = (kind: FileKind) => ask(kind);

/**
 * Where to save, or null. Starts in the documents folder. The path has one of the extensions, and when such a file
 * exists, the user has agreed to replace it.
 */
export async function showSaveDialog({ defaultName, ...kind }: FileKind & { defaultName: string }) {
  for (let at: SaveAt = { name: defaultName }; ; ) {
    const path = await ask(kind, at);
    if (path === null) return null;
    if (kind.extensions.some((one) => extname(path).toLowerCase() === `.${one.toLowerCase()}`)) return path;
    const { dir, base } = parse(path);
    at = { folder: dir, name: `${base}.${kind.extensions[0]}` };
    // The dialog asked about another name than the one that would be written: it asks again.
    if (!existsSync(join(dir, at.name))) return join(dir, at.name);
  }
}
