/*
 * Turns the decoded path of an address into a file below one folder and answers with its bytes, a
 * type chosen by extension and the given headers.
 */
import { readFile } from "node:fs/promises";
import { extname, join, resolve, sep } from "node:path";
import type { Serve } from "./requests.ts";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".woff2": "font/woff2",
  ".woff": "font/woff",
  ".ttf": "font/ttf",
  ".wasm": "application/wasm",
};

/** Answers with the files of one folder, by the path of the address. Nothing above the folder can be reached. */
export function serveFolder(folder: string, headers: [string, string][] = []): Serve {
  // The trailing separator keeps siblings out: `/a/site-old/x` does not start with `/a/site/`.
  const root = join(resolve(folder), sep);
  return async (url) => {
    // Decoding can bring back a step upwards: `/..%2Fx` becomes `/../x`, which `join` resolves to
    // outside the root.
    const path = join(root, decodeURIComponent(new URL(url).pathname));
    if (!path.startsWith(root)) return undefined;
    const body = await readFile(path).catch(() => undefined);
    // An empty file is still a truthy Buffer and gets 200; a folder fails to read and gets 404.
    if (!body) return { status: 404, headers, body: "" };
    const type = TYPES[extname(path).toLowerCase()] ?? "application/octet-stream";
    return { status: 200, headers: [["content-type", type], ["x-content-type-options", "nosniff"], ...headers], body };
  };
}
